/*
 * Checks what `draftsFromConfig` makes of a pasted configuration: the names, titles and servers of
 * the apps, which effects are kept, and the exact words of each refusal.
 */
import { expect, test } from 'vitest';
import { draftsFromConfig } from './manifests.ts';

test('each server of a map becomes an app', () => {
  // Covers the tidying: blanks around a command go, the numbers 7 and 1 become text, and "sse"
  // ends up as http. The title "Calendar" is passed over.
  const mcpServers = {
    '@acme/mcp-server-weather': { command: ' npx ', args: ['-y', 7] },
    'web-search': { type: 'sse', url: 'https://x.test', headers: { A: 1 }, title: 'Calendar' },
  };
  const [weather, search] = draftsFromConfig({ mcpServers });
  expect(weather?.servers).toEqual({
    weather: { type: 'stdio', command: 'npx', args: ['-y', '7'], env: {}, cwd: null },
  });
  expect(search).toMatchObject({
    title: 'Web Search of x.test',
    servers: { web_search: { type: 'http', headers: { A: '1' } } },
  });
});

test('a manifest can have a tool ask each time, but never make it freer than its name says', () => {
  // Only `get_rain` asks for more than its name does. "toString" is a name that every object
  // inherits, so it must not count as an effect.
  const effects = {
    get_rain: 'purchase',
    send_money: 'read',
    pay_bill: 'delete',
    get_ride: 'modify',
    b: 'toString',
  };
  const [app] = draftsFromConfig({ name: 'A', command: 'a', effects });
  expect(app?.effects).toEqual({ get_rain: 'purchase' });
});

// The start of each message is the label: the app's name, or the path of the entry in its map.
test.each([
  [{ servers: {} }, 'mcpServers must list at least one server.'],
  [{ mcp_servers: { a: 'npx' } }, 'mcpServers.a must be an object.'],
  [{ command: 'npx' }, 'Give the app a name.'],
  [{ name: 'A', url: 'ftp://x.test' }, 'A: only http(s) servers are supported.'],
  [{ name: 'A', type: 'http' }, 'A needs a valid url.'],
  [{ name: 'A', command: ' ' }, 'A needs a command or a url.'],
  [{ name: 'A', command: 'x', args: '-y' }, 'A.args must be a list.'],
  [{ name: 'A', command: 'x', env: [] }, 'A.env must be an object of strings.'],
])('%j is refused', (config, message) => {
  expect(() => draftsFromConfig(config)).toThrow(expect.objectContaining({ message, status: 400 }));
});
