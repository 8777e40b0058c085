// Starts Kelvo on a computer. What was compiled is kept for the next start, which takes half the time then.

import { enableCompileCache } from 'node:module';
import { fileURLToPath } from 'node:url';
import { setFlagsFromString } from 'node:v8';

// Loading makes the room for young objects grow to 20 MB, which a server that mostly waits would keep.
setFlagsFromString('--semi-space-growth-factor=1');
enableCompileCache(fileURLToPath(new URL('../build/compiled', import.meta.url)));
await import('./run.ts');
