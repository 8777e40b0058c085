// Starts Kelvo on a computer. What was compiled is kept for the next start, which takes half the time then.

import { enableCompileCache } from 'node:module';
import { fileURLToPath } from 'node:url';

enableCompileCache(fileURLToPath(new URL('../build/compiled', import.meta.url)));
await import('./run.ts');
