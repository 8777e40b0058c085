/*
 * Pins down how an approval is read from a card or a project's record: what may be allowed for
 * good, which words count as a command, which details are shown and which lines of a web page are
 * kept. Most cases are tables of an input and what must come out, run through the exported
 * functions, so the helpers behind them are tested only by their effect.
 */
import { describe, expect, test } from 'vitest';
import type { Approval, JsonObject } from '../../../../core/foundation/vocabulary/records.ts';
import { askedInProject, askedOnCard, commandOf, tellingLines } from './asked.ts';

// An empty list and undefined mean opposite things here: `[]` is a standing yes for everybody,
// undefined is no standing yes at all.
describe('what can be allowed for good', () => {
  // The blank address must be dropped. Kept, it would make the list look filled, and an offer that
  // names nobody would pass as one.
  const always = { label: "Don't ask again for emails to Anna", to: ['anna@x.test', ''] };
  test.each<[what: string, data: JsonObject, people: string[] | undefined]>([
    ['a tool', { effect: 'communicate' }, []],
    ['nothing that deletes', { effect: 'delete' }, undefined],
    ['nothing that is asked for each time', { effect: 'install', canRemember: false }, undefined],
    ['nothing that the owner does by hand', { kind: 'handoff' }, undefined],
    ['mail to those it offers', { recipients: ['anna@x.test', 'bo@x.test'], always }, ['anna@x.test']],
    [
      'no mail when it offers nobody',
      { recipients: ['anna@x.test'], always: { ...always, to: [''] } },
      undefined,
    ],
  ])('%s', (_, data, people) => {
    expect(askedOnCard({ text: 'Do it', data }).standing?.people).toEqual(people);
  });
});

// The first "$ " starts the command. A later ": $ 5" and the line break belong to it, as cutting
// there would hide part of what would run.
test.each([
  ['$ ls', { command: 'ls', why: null }],
  [
    'Reaches out over the network: $ curl x.test\necho done: $ 5',
    { command: 'curl x.test\necho done: $ 5', why: 'reaches out over the network' },
  ],
  ['Run the tests', null],
])('%j is read as a command', (text, command) => {
  expect(commandOf(askedOnCard({ text, data: { tool: 'run_command' } }))).toEqual(command);
});

// Details starting with `{"` or `{}` count as raw data and are held back. A space in front or a
// `{:` is enough to have them shown, so odd input is rather seen than swallowed.
test('a project shows the details of what it wants, but no raw data', () => {
  const details = (tool: string, text: string) => {
    // A mail leaves `detail` null and is read into `mail` instead, hence the fallback to its body.
    const { detail, mail } = askedInProject({ tool, summary: '', details: text } as Approval);
    return detail ?? mail?.body;
  };
  expect(details('pay', '€ 20 to Anna')).toBe('€ 20 to Anna');
  expect(details('pay', '{"to":"anna"}')).toBeUndefined();
  expect(details('pay', ' {"to":"anna"}')).toContain('anna');
  expect(details('files_write', '[Programme]\nSam earns')).toContain('Sam earns');
  expect(details('bank__pay', '{: 1\nto: anna')).toContain('to: anna');
  expect(details('bank__pay', '{}')).toBeUndefined();
  // A time without a zone is made readable, the one ending in Z stays as it is. `\s` matches
  // whichever kind of space the runtime puts before AM.
  expect(details('calendar__add', 'start: 2027-01-05T09:00\nid: 2027-01-05T09:00Z')).toMatch(
    /^start: Tue, Jan 5, 2027, 9:00\sAM\nid: 2027-01-05T09:00Z$/,
  );
  expect(details('mail_send', 'From: a@x.test\nTo: b@x.test\n\nHi')).toBe('Hi');
});

/**
 * The JSON is cut from the summary only if the details tell the same: with empty details it has to
 * stay, or the title would be told nowhere. `run_command` isn't an app's tool, so it stays there
 * too.
 */
const ADD = 'Calendar: add_event {"title":"Lunch"}';
test.each([
  ['calendar__add_event', ADD, 'title: Lunch', 'Calendar: add event'],
  ['calendar__add_event', ADD, '', ADD],
  ['run_command', ADD, 'title: Lunch', ADD],
  ['whatsapp_send', 'WhatsApp to Ana: "See you: at 8"', 'To: Ana\n\nSee you: at 8', 'WhatsApp to Ana'],
  [
    'mail_send',
    'Send an email to ana@x.test — “Hi” (new address)',
    '',
    'Send an email to ana@x.test (new address)',
  ],
  ['whatsapp_send', 'WhatsApp to Mum: ": "Hi"', 'To: Mum: "\n\nHi', 'WhatsApp to Mum: "'],
])('%s “%s” with the details "%s" is called “%s”', (tool, text, detail, summary) => {
  // Mail loses its quoted subject even without details. For WhatsApp the name comes from the "To:"
  // line, since a name such as `Mum: "` would mislead a search for quotes in the summary.
  expect(askedOnCard({ text, data: { tool, detail } }).summary).toBe(summary);
});

test('beside the picture of a page, an owner reads what stands at the button, what it costs and who gets it', () => {
  // At 189 characters this is past the limit of 160 for names, so capitals no longer count and
  // only a digit can keep it.
  const long = `Canister ${'of steel '.repeat(20)}`;
  // Exactly as many as are kept for standing nearest to the button, so each later line must earn
  // its place.
  const near = Array.from({ length: 12 }, () => 'place order');
  const page = [
    ...near,
    'Our terms',
    'Deliver to',
    'Eve Evil',
    'Evil Lane',
    'Our terms',
    'Total',
    '€ 900',
    long,
    '1 × € 25',
    `Our Terms ${long}`,
    'Help',
  ];
  // "Deliver to" stays for the name below it, "Total" for the price, and the long line for the
  // digit in "1 × € 25". "Our Terms" with the long text has a capital but no digit near, so it
  // goes.
  const telling = ['Deliver to', 'Eve Evil', 'Evil Lane', 'Total', '€ 900', long, '1 × € 25'];
  expect(tellingLines(page)).toEqual([...near, ...telling]);
  const card = {
    text: 'Click “Buy now”',
    data: { tool: 'browser_click', detail: '\n\nThe page says:\nBuy now\n€ 900' },
  };
  // "Buy now" is left out, as the summary already names it in the same curly quotes.
  expect(askedOnCard(card).pageSays).toEqual(['€ 900']);
});
