// `npm run bench` runs every script in tests/bench, one after another; `npm run bench storage` only the one.
import { readdirSync } from 'node:fs';
import { handOver } from './child.js';

const [only] = process.argv.slice(2);
const benches = readdirSync('tests/bench').filter((file) => !only || file === `${only}.ts`);
if (benches.length === 0) {
  console.error(`There's no bench "${only}" in tests/bench.`);
  process.exitCode = 1;
}
for (const file of benches) {
  console.log(`\n${file}`);
  process.exitCode = (await handOver(process.execPath, [`tests/bench/${file}`])) || process.exitCode;
}
