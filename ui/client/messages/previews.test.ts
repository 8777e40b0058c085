import { expect, test } from 'vitest';
import type { MessageKind } from '../../../core/foundation/vocabulary/message-kinds.ts';
import { chatPreview, messageGist } from './previews.ts';

const files = (...names: string[]) => ({ files: names.map((name) => ({ path: `Documents/${name}` })) });
const digest = { looked: 1, flagged: 0, skipped: 1 };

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

const relay = { kind: 'pass_on', from: { id: 'v1', name: 'Pip' }, to: { id: 'v2', name: 'Mo' } };

test.each<[MessageKind, object, string | null]>([
  ['text', {}, null],
  ['notice', {}, null],
  ['question', {}, 'Asked you something'],
  ['file', files('a.txt'), 'Sent you a file: a.txt'],
  ['file', files('a.txt', 'b.txt'), 'Sent you 2 files'],
  ['flag', { from: 'Ada', sourceKind: 'whatsapp' }, 'Flagged a WhatsApp message for you from Ada'],
  ['flag', { digest }, 'Looked through your messages'],
  ['cards', { layout: 'images', query: 'cats' }, 'Showed you pictures of “cats”'],
  ['cards', { layout: 'products' }, 'Sent some things to look at'],
  ['mail', { news: 'reply' }, 'Got a reply'],
  ['mail', { reply: true }, 'Sent a reply'],
  ['relay', { relay }, 'Passed a project to Mo'],
  ['relay', {}, 'Passed something between vorls'],
])('a %s message with %j is told as "%s"', (kind, data, gist) => {
  expect(messageGist({ kind, text: 'x', data: { ...data } })).toBe(gist);
});

test.each([
  ['vorl', 'text', '**Tram 28** leaves at `9`', 'Tram 28 leaves at 9'],
  ['owner', 'text', 'Is 2**8 a lot?', 'Is 2**8 a lot?'],
  ['vorl', 'approval', '$ rm **/*.log', 'Needs your OK: $ rm **/*.log'],
] as const)('marks in the %s’s %s', (role, kind, text, preview) => {
  expect(chatPreview({ role, kind, text, data: {} })).toBe(preview);
});
