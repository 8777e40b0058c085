/*
 * Pins the one-line preview of a message for several kinds, including the fallbacks when text or
 * data is missing. Each row goes through `chatPreview` alone, with no other setup.
 */
import { expect, test } from 'vitest';
import type { MessageKind } from '../../../core/foundation/records.ts';
import { chatPreview } from './previews.ts';

/**
 * The paths have a folder, yet the expected line names only "a.txt": the preview has to drop the
 * folder.
 */
const files = (...names: string[]) => ({ files: names.map((name) => ({ path: `Documents/${name}` })) });
const digest = { looked: 1, flagged: 0, skipped: 1 };

// Kind, text, data and expected line; the title below uses them up in this order, so a new column
// would shift it.
test.each<[MessageKind, string, object, string]>([
  ['text', ' one\n two ', {}, 'one two'],
  ['text', '', { voiceNote: { seconds: 3 } }, 'Voice note'],
  ['file', 'Here', files('a.txt', 'b.txt', 'c.txt'), 'Files: a.txt and 2 more'],
  ['file', '', {}, 'File'],
  ['flag', '', { from: 'Ada', sourceKind: 'email' }, 'Flagged: an email from Ada'],
  ['flag', '', { items: [{ from: 'Ada' }, { from: 'Bo' }] }, 'Flagged: 2 messages'],
  ['flag', 'Quiet day', { digest }, 'Quiet day'],
  ['flag', '', { digest }, 'I looked at 1 message and skipped it.'],
  ['flag', '', {}, 'Flagged a message'],
  ['task', 'Find flights', {}, 'Started: Find flights'],
  ['result', 'Three fit.', { title: 'Find flights' }, 'Done: Find flights'],
  ['result', 'Three fit.', { document: { id: 'd1', title: 'Flights' } }, 'Document: Flights'],
  ['approval', 'Send it', {}, 'Needs your OK: Send it'],
])('a %s message "%s" with %j reads "%s" in the list', (kind, text, data, line) => {
  expect(chatPreview({ kind, text, data: { ...data } })).toBe(line);
});
