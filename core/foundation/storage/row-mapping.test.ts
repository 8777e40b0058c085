/*
 * Checks that rows with damaged, missing or unknown values still become usable records, and that a
 * place in a chat survives the trip to text and back. The rows hold only the one or two columns
 * under test, so the mappers' handling of absent columns is exercised in the same go. Nothing here
 * opens a database: plain objects stand in for rows.
 */
import { expect, test } from 'vitest';
import {
  chatCursor,
  documentFromRow,
  documentItemFromRow,
  feedbackFromRow,
  folderGrantFromRow,
  groupFromRow,
  messageFromRow,
  routineFromRow,
  sessionFromRow,
  vorlFromRow,
} from './row-mapping.ts';

// The mappers run while this table is being built, before the first test starts, so one that
// throws stops the whole file from loading instead of failing a single case.
test.each([
  [
    vorlFromRow({ proactive_json: '{"enabled":tr', look_json: null }),
    {
      proactive: { enabled: false, intervalMinutes: 180, quietHours: null },
      look: {},
      responsibilities: [],
    },
  ],
  [
    routineFromRow({ schedule_json: 'soon', created_at: '2026-01-01' }),
    { schedule: { kind: 'once', at: '2026-01-01' } },
  ],
  [
    documentFromRow({ sources_json: '[{"url":"a","title":"b"},{"url":"c"},null]' }),
    { sources: [{ url: 'a', title: 'b' }] },
  ],
  [documentFromRow({ sources_json: '{"url":"a"}' }), { sources: [] }],
  [messageFromRow({ data_json: 'null' }), { data: {} }],
  [documentItemFromRow({ characters: 3 }), { words: 1 }],
  [documentItemFromRow({ characters: 600 }), { words: 100 }],
  [feedbackFromRow({ rating: 0 }), { rating: -1 }],
  [feedbackFromRow({ rating: 5 }), { rating: 1 }],
  [folderGrantFromRow({ access: 'write' }), { access: 'read' }],
  [groupFromRow({ reply_mode: 'none' }, []), { replyMode: 'all' }],
])('a row with a damaged or unknown value still reads (%#)', (record, expected) => {
  // Fields that a case doesn't list are ignored, but a list must match in full: of the three
  // stored sources exactly one may be left.
  expect(record).toMatchObject(expected);
});

// The key itself must be absent. A null or an empty string in its place would fail here.
test('only what was said and read in groups names one', () => {
  expect(messageFromRow({ author_id: '' })).not.toHaveProperty('authorId');
  expect(sessionFromRow({ group_id: null })).not.toHaveProperty('groupId');
});

// The text is split at its first bar, so 'a|b' comes back whole as an id. Without a bar, or with
// nothing before it, there is no place to name.
test.each([
  [chatCursor.write({ createdAt: '2026-01-01', id: 'msg_1' }), { createdAt: '2026-01-01', id: 'msg_1' }],
  ['2026-01-01|a|b', { createdAt: '2026-01-01', id: 'a|b' }],
  ['|msg_1', null],
  ['msg_1', null],
  ['', null],
  [null, null],
])('the cursor %j names a place in a chat', (text, place) => {
  expect(chatCursor.read(text)).toEqual(place);
});
