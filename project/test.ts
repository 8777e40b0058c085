// `npm test`: everything that must hold before a change is good.
import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { startVitest } from 'vitest/node';

/**
 * Starts at once, as do the others below: `check` spawns its program when called, and the promise
 * is awaited later.
 */
const page = check('page', 'node', 'project/build.ts', 'page');
const others = [
  check('types', 'tsc'),
  check('format and lint', 'biome', 'ci', '--colors=off'),
  check('floors', 'node', 'project/floors.ts'),
  check('phone', 'node', 'project/build.ts', 'phone'),
];
// The tests begin only when the page's build has ended, whether it passed or not.
await page;
const tests = await runTests();

console.log();
const checks = await Promise.all([...others, page]);
// Those that passed come first, so failures and their output stand at the end, close to the
// totals.
for (const { name, passed, output } of checks.sort((a, b) => Number(b.passed) - Number(a.passed))) {
  console.log(`${passed ? '✓' : '✗'} ${name}`);
  if (!passed || name === 'page') console.log(output);
  // Set only on failure, so a code that vitest has set isn't wiped out.
  if (!passed) process.exitCode = 1;
}
console.log(`${tests.passed} passed, ${tests.failed} failed, ${tests.skipped} skipped`);

async function check(name: string, program: string, ...args: string[]) {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'] });
  // Listens before the output is read, so the end can't be missed. A program ended by a signal
  // gives null, which doesn't count as passed.
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  // Both streams are read side by side; a full pipe that nobody reads would stall the program.
  const output = await Promise.all([text(child.stdout), text(child.stderr)]);
  return { name, passed: (await ended) === 0, output: output.join('').trim() };
}

/** Runs the tests; vitest tells of each and sets our exit code. What breaks outside of any test counts as a failed one. */
async function runTests() {
  const vitest = await startVitest('test', [], { watch: false });
  const files = vitest.state.getTestModules();
  const results = files.flatMap((file) => [...file.children.allTests()].map((test) => test.result().state));
  // Errors outside of tests have no result of their own, so they are gathered here and added to
  // the failed ones: 2 failed tests and 1 broken file make 3.
  const broken = [...files.flatMap((file) => file.errors()), ...vitest.state.getUnhandledErrors()];
  await vitest.close();
  const count = (state: string) => results.filter((result) => result === state).length;
  return { passed: count('passed'), failed: count('failed') + broken.length, skipped: count('skipped') };
}
