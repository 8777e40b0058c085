// `npm run dev`: the core, started again when its code changes, and the page with live reload.
import { createServer } from 'vite';
import { handOver } from './child.js';

const page = await createServer({ root: 'ui', configFile: 'ui/vite.config.ts' });
await page.listen();
const [address = ''] = page.resolvedUrls?.local ?? [];
process.exitCode = await handOver(process.execPath, ['--watch', 'server/main.ts', address]);
await page.close();
