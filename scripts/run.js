// Runs one of Kelvo's scripts with Kelvo's own Node, after bringing in what is missing. `npm start` and its like begin
// here with whatever Node the machine has: this file and those it imports keep to what old versions know.
import { join } from 'node:path';
import { handOver, root } from './child.js';
import { installPackages } from './install.js';
import { isBuiltFromSources } from './sources.js';

const [script = '', ...args] = process.argv.slice(2);
const isStart = script === 'server/main.ts';
try {
  const node = await installPackages({ withTools: !isStart });
  const lacksPage = isStart && !isBuiltFromSources(join(root, 'build/page'));
  const failed = lacksPage && (await handOver(node, ['scripts/build.ts', 'page', '--quiet']));
  process.exitCode = failed || (await handOver(node, [script, ...args]));
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
