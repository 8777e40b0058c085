// `npm run build` builds the page and the phone's app; `npm run build page` only the one.
import { bundle } from './bundle.ts';

const [only, option] = process.argv.slice(2);
const quiet = option === '--quiet';
try {
  if (only !== 'phone') await bundle('page', { quiet });
  if (only !== 'page') await bundle('phone', { quiet });
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
