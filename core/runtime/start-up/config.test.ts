/*
 * Checks what `loadConfig` makes of environment variables: the defaults when none are set, how
 * single values are read, the limits that follow from a model's context length, and which
 * providers are refused. The variables are passed in as plain objects, so no case depends on those
 * of the process that runs the tests.
 */
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { WEB_ADDRESSES } from '../../foundation/runtime-config.ts';
import { type Environment, loadConfig, type ServerConfig } from './config.ts';

test('a computer without any settings is private and local', () => {
  const config = loadConfig();
  // The context length is left out, because without a setting it is worked out from the computer
  // that runs this.
  expect(config).toMatchObject({
    dataDir: resolve('data'),
    host: '127.0.0.1',
    port: 4545,
    apiToken: null,
    allowedHosts: [],
    model: { provider: 'ollama', model: 'qwen3.5', baseURL: 'http://127.0.0.1:11434/v1', keepAlive: '1h' },
    boost: { apiKey: null },
    slack: null,
    computer: { kind: 'local', user: null },
    browser: { enabled: true, headless: true, sandbox: 'auto' },
    runtime: { dataDir: resolve('data'), allowPrivateNetwork: false },
  });
  // The key must be missing altogether, since these settings are laid over the runtime's defaults.
  expect(config.runtime).not.toHaveProperty('taskLimitMs');
});

// Each row has the variables, what to read from the config, and the value expected there. A blank
// port needs its own row, as `Number(' ')` is 0 and not NaN. In the last row only the first pair
// counts: `toString` is no own key of the known addresses, and the bare "bing" has no address. The
// first "=" ends the name, so the one in "?a=b" stays.
test.each<[Environment, (config: ServerConfig) => unknown, unknown]>([
  [{ KELVO_MODEL_PROVIDER: 'Anthropic' }, ({ model }) => model.model, 'claude-opus-5-5'],
  [{ KELVO_PORT: 'abc' }, ({ port }) => port, 4545],
  [{ KELVO_PORT: ' ' }, ({ port }) => port, 4545],
  [{ KELVO_ALLOWED_HOSTS: ' * ' }, ({ allowedHosts }) => allowedHosts, null],
  [{ KELVO_ALLOWED_HOSTS: 'Home, ,NAS.local' }, ({ allowedHosts }) => allowedHosts, ['home', 'nas.local']],
  [
    { KELVO_MODEL_PARALLEL: '2.7', KELVO_MODEL_RESERVED: '0' },
    ({ model }) => [model.parallel, model.reserved],
    [2, 1],
  ],
  [{ KELVO_KEEP_ALIVE: '-1' }, ({ model }) => model.keepAlive, -1],
  [{ KELVO_KEEP_ALIVE: '30m' }, ({ model }) => model.keepAlive, '30m'],
  [{ KELVO_KEEP_ALIVE: 'OLLAMA' }, ({ model }) => model.keepAlive, null],
  [{ KELVO_COMPUTER_USER: '1000' }, ({ computer }) => computer.user, { uid: 1000, gid: 1000 }],
  [{ KELVO_COMPUTER_USER: '1000:50' }, ({ computer }) => computer.user, { uid: 1000, gid: 50 }],
  [{ KELVO_COMPUTER_USER: 'me' }, ({ computer }) => computer.user, null],
  [{ KELVO_BROWSER: 'OFF' }, ({ browser }) => browser.enabled, false],
  [{ KELVO_BROWSER_SANDBOX: 'on' }, ({ browser }) => browser.sandbox, true],
  [{ KELVO_BROWSER_SANDBOX: 'off' }, ({ browser }) => browser.sandbox, false],
  [{ SLACK_BOT_TOKEN: 'a' }, ({ slack }) => slack, null],
  [{ KELVO_TASK_LIMIT_MINUTES: '5' }, ({ runtime }) => runtime.taskLimitMs, 300_000],
  [
    { KELVO_WEB_ADDRESSES: 'bing=http://search.test/?a=b  toString=http://x.test bing' },
    ({ runtime }) => runtime.webAddresses,
    { ...WEB_ADDRESSES, bing: 'http://search.test/?a=b' },
  ],
])('%o', (environment, read, value) => {
  expect(read(loadConfig(environment))).toEqual(value);
});

// 32,768 tokens times 1.4 is 45,875.2, rounded to 45,875 characters, and a quarter of them is 8192
// tokens of output. A size that was set replaces only the first of the two. From 65,536 tokens on,
// or with a provider that isn't local, neither is set.
test.each<[string, Environment, number | undefined, number | undefined]>([
  ['a short context', {}, 45_875, 8192],
  ['a size that was set', { KELVO_COMPACT_AT_CHARS: '60000' }, 60_000, 8192],
  ['a long context', { KELVO_CONTEXT_LENGTH: '65536' }, undefined, undefined],
  ['another provider', { KELVO_MODEL_PROVIDER: 'anthropic' }, undefined, undefined],
])('limits for %s', (_, changes, compactAtChars, maxOutputTokens) => {
  const { runtime } = loadConfig({ KELVO_CONTEXT_LENGTH: '32768', ...changes });
  expect([runtime.compactAtChars, runtime.maxOutputTokens]).toEqual([compactAtChars, maxOutputTokens]);
});

// An empty name is refused too, as only a variable that isn't set at all falls back to ollama.
test.each(['openai', ''])('refuses the provider "%s"', (name) => {
  expect(() => loadConfig({ KELVO_MODEL_PROVIDER: name })).toThrow(
    `KELVO_MODEL_PROVIDER must be ollama, openai-compatible, anthropic or demo (got "${name}").`,
  );
});
