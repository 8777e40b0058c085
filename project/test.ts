// `npm test`: everything that must hold before a change is good.
import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { startVitest } from 'vitest/node';

const page = check('page', 'node', 'project/build.ts', 'page');
const others = [
  check('types', 'tsc'),
  check('format and lint', 'biome', 'ci', '--colors=off'),
  check('phone', 'node', 'project/build.ts', 'phone'),
];
await page;
const tests = await runTests();

console.log();
for (const { name, passed, output } of await Promise.all([...others, page])) {
  console.log(`${passed ? '✓' : '✗'} ${name}`);
  if (!passed || name === 'page') console.log(output);
  if (!passed) process.exitCode = 1;
}
console.log(`${tests.passed} passed, ${tests.failed} failed, ${tests.skipped} skipped`);

async function check(name: string, program: string, ...args: string[]) {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'] });
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  const output = await Promise.all([text(child.stdout), text(child.stderr)]);
  return { name, passed: (await ended) === 0, output: output.join('').trim() };
}

/** Runs the tests; vitest tells of each and sets our exit code. A file that doesn't even load counts as a failed test. */
async function runTests() {
  const vitest = await startVitest('test', [], { watch: false });
  const files = vitest.state.getTestModules();
  const results = files.flatMap((file) => [...file.children.allTests()].map((test) => test.result().state));
  const brokenFiles = files.filter((file) => file.errors().length > 0).length;
  await vitest.close();
  const count = (state: string) => results.filter((result) => result === state).length;
  return { passed: count('passed'), failed: count('failed') + brokenFiles, skipped: count('skipped') };
}
