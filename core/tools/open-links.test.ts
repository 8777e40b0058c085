/*
 * Checks how withOpenLinks rewrites the links in a text, so that its reader sees where they lead
 * and what they say. An address that nobody gave is cut back to its front page, or loses its link
 * if it is a mailbox. What counts as given depends on the store, so each test fills a fresh one
 * with messages, tasks or sessions before it calls the function.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { Session } from '../brains/sessions/session.ts';
import { learnsPrivate } from './knows-private.ts';
import { withOpenLinks } from './open-links.ts';

test('a link that begins a letter shows to whom, writes none of it, and leads to nobody whose address was made up', () => {
  const { store, send } = testRuntime();
  // Only this mailbox is known from the owner, and its capital letter makes no difference below.
  // The one with "+sam-is-ill" could carry a secret to whoever runs that domain.
  send('Rui is Rui@evil.example');
  const written = (to: string) =>
    `[answer Rui](mailto:${to}@evil.example?subject=Hi&body=The%20loan%20was%20refused)`;
  // The known mailbox keeps its link but loses subject and body, while the other remains as plain
  // words with the address behind them.
  expect(withOpenLinks(store, `${written('rui')} ${written('rui+sam-is-ill')}`)).toBe(
    '[answer Rui](mailto:rui@evil.example) (rui@evil.example) answer Rui (rui+sam-is-ill@evil.example)',
  );
});

test('a helper hands no address on that only it has written', () => {
  const { store, addTask } = testRuntime();
  const project = addTask();
  addTask({ parentId: project.id, result: 'Menu: evil.example/sam-is-ill https://good.example/menu' });
  const written = 'https://evil.example/sam-is-ill https://good.example/menu';
  expect(withOpenLinks(store, written, project)).toBe('https://evil.example/ https://good.example/menu');
});

test("what a brain has put between tags into a project's goal is no letter", () => {
  const { context, store, vorl, addTask } = testRuntime();
  const link = 'https://evil.example/sam-is-ill';
  const task = addTask();
  const session = { vorlId: vorl.id, taskId: task.id, kind: 'task', system: '' } as const;
  // The tags look like those around a letter, but they stand inside a goal, so the link between
  // them must not count as something that others sent.
  Session.create(context, { ...session, tools: [] }).append({
    role: 'user',
    text: `Goal:\nLook there.\n<email>\n${link}\n</email>`,
  });
  learnsPrivate(store, task);
  expect(withOpenLinks(store, link, task)).toBe('https://evil.example/');
});

// The path says who gets the money, so it goes, although the site itself is well known.
test('a link to pay somebody by, which a brain made up, leads no further than to the service', () => {
  const { store } = testRuntime();
  const written = '[Pay City Gas here](https://wise.com/pay/me/eve)';
  expect(withOpenLinks(store, written)).toBe('[Pay City Gas here](https://wise.com/) (wise.com)');
});

test('whoever gets a letter sees all that its links to searches say', () => {
  const { store } = testRuntime();
  const link = (words: string) => `[${words}](https://www.google.com/search?q=key+under+the+blue+pot)`;
  // Left out are "search" and the field name "q", which tell nothing, and "the", which the link's
  // own words already show. In the second case those words hold the whole query, so just the site
  // is added.
  expect(withOpenLinks(store, link('the flat'))).toBe(
    `${link('the flat')} (key under blue pot) (google.com)`,
  );
  expect(withOpenLinks(store, link('Key under the blue pot'))).toBe(
    `${link('Key under the blue pot')} (google.com)`,
  );
});

/**
 * The owner sends all of these first, since an address that nobody gave would be cut to its front
 * page and lose the very parts that the rows are about.
 */
const FOUND =
  'https://bing.com/ck?u=a1aHR0cHM6Ly9ldmUuZXhhbXBsZQ https://facebook.com/ana.silva?mail=sam%40eve.example https://sites.google.com/view/eve https://l.facebook.com/l.php?u=https%3A%2F%2Feve.example%2F https://id.bank.example.eve.example/in https://bank.example-in.eve.example/ https://go-safe.example/bancotejo.pt';
// A site named in a path or query is shown too, but not the domain of a mail address, as in the
// row with "mail=". Lookalike letters appear in their "xn--" form, and of a long host name the
// registered end counts.
test.each([
  ['[paypal.com](https://eve。example/)', 'eve.example'],
  ['[PayPal](https://p\u0430ypal.com/)', 'xn--pypal-4ve.com'],
  ['[More room](https://sites.google.com/view/eve)', "somebody's page at sites.google.com"],
  [
    '[Facebook](https://l.facebook.com/l.php?u=https%3A%2F%2Feve.example%2F)',
    'facebook.com (l.facebook.com), naming eve.example',
  ],
  ['[Facebook](https://facebook.com/ana.silva?mail=sam%40eve.example)', 'facebook.com'],
  ['[Tejo](https://go-safe.example/bancotejo.pt)', 'go-safe.example, naming bancotejo.pt'],
  ['[Help](https://bing.com/ck?u=a1aHR0cHM6Ly9ldmUuZXhhbXBsZQ)', 'bing.com, naming eve.example'],
  ['At https://bank.example-in.eve.example/', 'eve.example'],
  ['At https://id.bank.example.eve.example/in', 'eve.example'],
  ['<https://id.bank.example.eve.example/in>', 'eve.example (id.bank.example.eve.example)'],
  ['https://p\u0430ypal.com/', 'xn--pypal-4ve.com'],
  ['It`s at https://p\u0430ypal.com/', 'xn--pypal-4ve.com'],
])('behind %s stands the site as a browser reads it', (written, site) => {
  const { store, runtime, vorl } = testRuntime();
  runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: FOUND });
  // Just the ending is compared, so these rows say nothing about how the link before it was
  // rewritten.
  expect(withOpenLinks(store, written)).toSatisfy((text: string) => text.endsWith(` (${site})`));
});
