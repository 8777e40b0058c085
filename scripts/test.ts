// `npm test`: everything that must hold before a change is good. `npm test core/tools` runs that folder's tests alone.
import { startVitest } from 'vitest/node';
import { check, quickChecks, report } from './checks.ts';

const only = process.argv.slice(2);
if (only.length > 0) await runTests(only);
else await checkAll();

async function checkAll() {
  const page = check('page', 'scripts/build.ts', 'page');
  const others = [...quickChecks(), check('phone', 'scripts/build.ts', 'phone')];
  await page;
  const tests = await runTests();

  console.log();
  report(await Promise.all([...others, page]));
  console.log(`${tests.passed} passed, ${tests.failed} failed, ${tests.skipped} skipped`);
}

/** Vitest tells of each test and sets our exit code. What breaks outside of any test counts as a failed one. */
async function runTests(only: string[] = []) {
  const vitest = await startVitest('test', only, { watch: false });
  const files = vitest.state.getTestModules();
  const results = files.flatMap((file) => [...file.children.allTests()].map((test) => test.result().state));
  const parts = files.flatMap((file) => [file, ...file.children.allSuites()]);
  const broken = [...parts.flatMap((part) => part.errors()), ...vitest.state.getUnhandledErrors()];
  await vitest.close();
  const count = (state: string) => results.filter((result) => result === state).length;
  return { passed: count('passed'), failed: count('failed') + broken.length, skipped: count('skipped') };
}
