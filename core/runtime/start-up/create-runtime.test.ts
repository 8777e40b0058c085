/*
 * Checks how settings turn into a runtime: which providers are picked, what the demo brain
 * answers, and what the data folder keeps between two starts. The tests that touch the disk take a
 * new temporary folder and go through one helper, which runs on demo settings so that no model
 * server is needed.
 */
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { silentLogger } from '../../foundation/logger.ts';
import type { TurnRequest } from '../../models/model.ts';
import { type Environment, loadConfig } from './config.ts';
import { createRuntime } from './create-runtime.ts';
import { createProviders, demoProvider } from './providers.ts';

const newFolder = () => mkdtempSync(join(tmpdir(), 'kelvo-data-'));

/**
 * The test's own settings are spread last, so they win over the demo provider and the folder.
 */
const start = (dataDir: string, environment: Environment = {}) =>
  createRuntime({
    config: loadConfig({ KELVO_MODEL_PROVIDER: 'demo', KELVO_DATA_DIR: dataDir, ...environment }),
  });

// The second row names no provider: the brain is then Ollama, and the Anthropic key goes to the
// boost. In the last row that key serves the brain itself, so the boost is null and its id reads
// as undefined.
test.each([
  [{ KELVO_MODEL_PROVIDER: 'demo' }, 'demo', undefined],
  [{ ANTHROPIC_API_KEY: 'key' }, 'ollama', 'anthropic'],
  [{ KELVO_MODEL_PROVIDER: 'openai-compatible' }, 'openai-compatible', undefined],
  [{ KELVO_MODEL_PROVIDER: 'anthropic', ANTHROPIC_API_KEY: 'key' }, 'anthropic', undefined],
])('%j gives the brain %s and the boost %s', async (environment, brain, boost) => {
  const providers = await createProviders(loadConfig(environment), silentLogger);
  expect([providers.local.id, providers.boost?.id]).toEqual([brain, boost]);
});

test('the demo brain says how to get a real one, and approves nothing by itself', async () => {
  const request: TurnRequest = { system: '', tools: [], transcript: [{ role: 'user', text: 'Hello?' }] };
  const reply = await demoProvider().runTurn(request);
  expect(reply.text).toMatch(/ollama pull .*\(You said: “Hello\?”\)$/s);
  // An empty schema is still truthy, so this request gets the verdict instead of the chat reply.
  const review = await demoProvider().runTurn({ ...request, jsonSchema: {} });
  expect(JSON.parse(review.text).verdict).toBe('ask');
});

test('the budget that the owner chose outlives a restart', async () => {
  const dataDir = newFolder();
  const environment = { KELVO_MONTHLY_BUDGET_USD: '5' };
  const first = await start(dataDir, environment);
  expect(first.router.monthlyBudgetUsd).toBe(5);
  first.store.setKv('settings.monthlyBudgetUsd', '12.5');
  // Closed first, because the second start opens the same database file.
  first.store.close();

  const second = await start(dataDir, environment);
  // The setting is still 5, so 12.5 can only come from what was saved as text in the store.
  expect(second.router.monthlyBudgetUsd).toBe(12.5);
  second.store.close();
});

test('a damaged key stops the start before anything is written', async () => {
  const dataDir = newFolder();
  writeFileSync(join(dataDir, 'vault.key'), 'damaged');
  await expect(start(dataDir)).rejects.toThrow(/vault\.key is invalid/);
  // The key is loaded before the store is opened, so no database file may stand beside it.
  expect(readdirSync(dataDir)).toEqual(['vault.key']);
});
