/*
 * Checks the note that ties a build to its sources, by changing environment variables between
 * writing the note and comparing it. The hash covers the real source files too, so these must stay
 * unchanged while the test runs.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { hashOfSources, isBuiltFromSources, noteSources } from './sources.js';

test('a build is out of date when a variable that it reads has changed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-sources-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  vi.stubEnv('VITE_KELVO_REPORT_URL', 'https://one.example/');
  noteSources(folder, hashOfSources());

  // The name lacks the prefix `VITE_KELVO_`, so it stays out of the hash.
  vi.stubEnv('KELVO_PORT', '4546');
  expect(isBuiltFromSources(folder)).toBe(true);
  vi.stubEnv('VITE_KELVO_REPORT_URL', 'https://other.example/');
  expect(isBuiltFromSources(folder)).toBe(false);
});
