import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { root } from './child.js';

export interface Check {
  name: string;
  passed: boolean;
  output: string;
}

/** What is checked in seconds. */
export function quickChecks(): Promise<Check>[] {
  return [
    check('types', 'node_modules/typescript/bin/tsc'),
    check('format and lint', 'node_modules/@biomejs/biome/bin/biome', 'ci', '--colors=off'),
    check('floors', 'scripts/floors.ts'),
  ];
}

/** Passes when the script ends well. */
export async function check(name: string, script: string, ...args: string[]): Promise<Check> {
  const child = spawn(process.execPath, [join(root, script), ...args], { stdio: ['ignore', 'pipe', 'pipe'] });
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  const output = await Promise.all([text(child.stdout), text(child.stderr)]);
  return { name, passed: (await ended) === 0, output: output.join('').trim() };
}

/** Prints what failed last, where it is seen, and the page's sizes always. Sets the exit code. */
export function report(checks: Check[]): void {
  for (const { name, passed, output } of checks.sort((a, b) => Number(b.passed) - Number(a.passed))) {
    console.log(`${passed ? '✓' : '✗'} ${name}`);
    if (!passed || name === 'page') console.log(output);
    if (!passed) process.exitCode = 1;
  }
}
