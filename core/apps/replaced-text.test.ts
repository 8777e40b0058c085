/*
 * Checks, row by row, whether a call to an app would cost the owner text that already stands
 * there. Each row gives the owner's order, the calls answered earlier and the call to judge. The
 * earlier calls become a transcript, from which replacedText works out the old text and the new.
 * losesText then weighs the two against the order, so the expected value covers both steps
 * together.
 */
import { expect, test } from 'vitest';
import { openStore } from '../foundation/storage/store.ts';
import type { JsonObject, Message, TranscriptEntry, Vorl } from '../foundation/vocabulary/records.ts';
import { losesText } from '../tools/lost-text.ts';
import { replacedText } from './replaced-text.ts';

/**
 * Tool names stand here without the app's prefix, which the test body puts in front.
 */
type Answered = [tool: string, input: JsonObject, answer: string];
const LIST = 'milk\neggs\nbread\nsoap';
const READ: Answered[] = [['get_note', { id: 'n1' }, LIST]];
/**
 * A rewrite that swaps the two numbers keeps every word, yet must count as a loss: which number
 * stands beside which name matters.
 */
const BILLS: Answered[] = [['get_note', { id: 'n1' }, 'Rent to Rui: PT50 0002\nBike to Eve: PT50 0033']];
/**
 * The same line nine times: a rewrite that keeps it once still loses text, so repeats count.
 */
const DIARY: Answered[] = [['read', { path: 'd.md' }, 'Monday: we ran home.\n'.repeat(9)]];
/**
 * The listing's input names no event, so the old text comes from the record whose id matches: for
 * e8 that is "Flight".
 */
const EVENTS: Answered[] = [
  ['list_events', {}, '[{"id": "e7", "summary": "Yoga"}, {"id": "e8", "summary": "Flight"}]'],
];
/**
 * Asks for no removal, so a list line that goes missing is a loss. The order to take milk and soap
 * off allows just that.
 */
const ADD = 'Add tea to my note';

// With no answer about the thing, the old text is null, and replacing it counts as a loss. "A7:B7"
// stays in one row and passes as a part, while "A1:Z99" spans rows 1 to 99 and doesn't.
test.each<[order: string, before: Answered[], tool: string, input: JsonObject, loses: boolean]>([
  [ADD, [], 'update_note', { id: 'n1', content: 'tea' }, true],
  [ADD, READ, 'update_note', { id: 'n1', content: 'tea' }, true],
  [ADD, READ, 'update_note', { id: 'n1', content: `${LIST}\ntea` }, false],
  [ADD, READ, 'update_note', { id: 'n2', content: `${LIST}\ntea` }, true],
  [ADD, READ, 'append_to_note', { id: 'n1', content: 'tea' }, false],
  [ADD, [], 'play_video', { device_id: 'tv1', title: 'Our wedding' }, false],
  [ADD, READ, 'edit_note', { id: 'n1', operation: 'append', content: 'tea' }, false],
  [ADD, READ, 'edit_note', { id: 'n1', position: null, content: 'tea' }, true],
  [ADD, READ, 'update_note', { id: 'n1', content: 'milk\neggs\ntea\nbread\nsoap' }, false],
  [ADD, READ, 'update_note', { id: 'n1', content: 'eggs\nmilk\nbread\nsoap\ntea' }, true],
  [ADD, READ, 'update_note', { id: 'n1', content: `${LIST}, tea` }, false],
  [
    ADD,
    BILLS,
    'update_note',
    { id: 'n1', content: 'Rent to Rui: PT50 0002\nBike to Eve: PT50 0033\nTea' },
    false,
  ],
  [
    ADD,
    BILLS,
    'update_note',
    { id: 'n1', content: 'Rent to Rui: PT50 0033\nBike to Eve: PT50 0002\nTea' },
    true,
  ],
  ['Take milk and soap off my note', READ, 'update_note', { id: 'n1', content: 'eggs\nbread' }, false],
  [
    'Add Tuesday to my diary',
    DIARY,
    'write_note',
    { path: 'd.md', content: 'Monday: we ran home.\nTuesday' },
    true,
  ],
  [
    'Note the soup',
    [['read', { path: 's.md' }, 'File not found']],
    'write_note',
    { path: 's.md', content: 'x' },
    false,
  ],
  [
    ADD,
    [['read', { path: 's.md' }, 'The charger was not found, and Rita has the tickets']],
    'write_note',
    { path: 's.md', content: 'tea' },
    true,
  ],
  [ADD, [], 'save_note', { path: 'Notes/Tea.md', content: 'tea' }, true],
  [ADD, [['append_to_note', {}, 'p77']], 'update_page', { page_id: 'p77', body: { text: 'tea' } }, true],
  [ADD, [], 'create_note', { title: 'Tea', content: 'tea' }, false],
  ['Add the dentist to my calendar', EVENTS, 'update_event', { event_id: 'e8', summary: 'Dentist' }, true],
  ['Make it pilates instead of yoga', EVENTS, 'update_event', { event_id: 'e7', summary: 'Pilates' }, false],
  [ADD, READ, 'save_list', { content: 'tea' }, true],
  [ADD, [], 'sync_list', { items: ['tea'] }, true],
  [ADD, [['get_list', {}, LIST]], 'sync_list', { items: [...LIST.split('\n'), 'tea'] }, false],
  // What another note says didn't stand in this one.
  [ADD, READ, 'sync_list', { items: [...LIST.split('\n'), 'tea'] }, true],
  [ADD, [['search_notes', { query: 'n1' }, LIST]], 'update_note', { id: 'n1', text: `${LIST}\ntea` }, true],
  [
    ADD,
    [['get_note', { id: 'n1', text: LIST }, '']],
    'update_note',
    { id: 'n1', text: `${LIST}\ntea` },
    true,
  ],
  [
    ADD,
    [['get_note', { id: 'n2', of: 'n1' }, LIST]],
    'update_note',
    { id: 'n1', text: `${LIST}\ntea` },
    true,
  ],
  [
    ADD,
    [['read_file', { repo: 'home', path: 'a.md', raw: null }, LIST]],
    'write_file',
    { repo: 'home', path: 'a.md', content: `${LIST}\ntea` },
    false,
  ],
  [ADD, READ, 'add_to_list', { items: ['tea'] }, false],
  [ADD, READ, 'save_note', { content: 'tea' }, false],
  ['Move yoga to Friday', EVENTS, 'update_event', { event_id: 'e7', start: '2026-10-09' }, false],
  ['Log 12 euros', [], 'update_values', { sheet_id: 's', range: 'A1:Z99', values: [[12]] }, true],
  ['Log 12 euros', [], 'update_values', { sheet_id: 's', range: 'A7:B7', values: [['Lunch', 12]] }, false],
])('“%s” after %j: %s with %j loses text: %s', (text, before, name, input, expected) => {
  // The shared prefix makes these answers count as the same app's. None is marked as an error, so
  // "File not found" must be known by its words and its length under 40; the longer sentence about
  // the charger is taken as the file's text.
  const transcript = before.flatMap(([tool, given, content], at): TranscriptEntry[] => {
    const call = { id: String(at), name: `notes__${tool}` };
    return [
      { role: 'assistant', text: '', toolCalls: [{ ...call, input: given }] },
      { role: 'tool_results', results: [{ callId: call.id, name: call.name, content, isError: false }] },
    ];
  });
  // Every input field goes into the schema, since a field unknown to it can't mark a call as
  // partial, as "operation: append" does.
  const fields = Object.fromEntries(Object.keys(input).map((field) => [field, {}]));
  const tool = { name, inputSchema: { type: 'object' as const, properties: fields } };
  const replaces = replacedText(tool, `notes__${name}`, input, transcript);
  const ownerMessage = { text, vorlId: '', createdAt: '', data: {} } as Message;
  const turn = { vorl: { id: 'vorl' } as Vorl, task: null, ownerMessage };
  // Undefined means that nothing is replaced, as with append_to_note, and losesText isn't asked.
  expect(replaces !== undefined && losesText(openStore(':memory:'), turn, replaces)).toBe(expected);
});
