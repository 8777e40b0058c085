// `npm run check`: types, format and floors, in seconds.
import { quickChecks, report } from './checks.ts';

report(await Promise.all(quickChecks()));
