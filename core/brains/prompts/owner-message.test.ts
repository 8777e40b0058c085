/*
 * Checks how the owner's messages turn into text for the brain, and which pictures it is shown and
 * told about. The small builders make a message and a picture that pass by default, so each case
 * changes just what it is about. The size and number limits come from the real constants, so these
 * cases have to change along with them.
 */
import { expect, test } from 'vitest';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { imagesOf, ownerLine, ownerText, picturesNote } from './owner-message.ts';

function message(text: string, data: JsonObject = {}): Message {
  return {
    id: 'msg_1',
    vorlId: 'vorl_1',
    role: 'owner',
    kind: 'text',
    text,
    data,
    channel: 'web',
    taskId: null,
    createdAt: '2026-09-29T09:00:00.000Z',
  };
}

/**
 * 300,000 bytes is the largest size that is still shown, so one byte more in a case below tips it
 * over.
 */
const picture = (n: number, changes: JsonObject = {}) => ({
  id: `att_picture${n}`,
  name: `${n}.png`,
  type: 'image/png',
  bytes: 300_000,
  ...changes,
});

test('files and voice notes are written out', () => {
  const report = { id: 'att_report00', name: 'Q3 [final].pdf', type: 'application/pdf', bytes: 2_300_000 };
  const recording = { id: 'att_recording', name: 'voice.webm', type: 'audio/webm', bytes: 9000 };
  const voiceNote = { seconds: 65.4, transcript: 'hi', audio: recording.id };

  // Without files or a voice note the text stays untouched, spaces included; with either it is
  // trimmed.
  expect(ownerText(message(' as typed '))).toBe(' as typed ');
  // The pasted range leaves out its end: 8 to 10 covers the "H" at 8 and the "i" at 9.
  expect(ownerText(message('Sum up: Hi', { pasted: [[8, 10]] }))).toBe('Sum up: ❝Hi❞');
  // The recording is among the attachments but gets no line of its own, since its words are there
  // already. 65.4 seconds become 1:05.
  expect(ownerText(message('hi ', { voiceNote, attachments: [recording] }))).toBe('[Voice note, 1:05] hi');
  // Brackets are taken out of the name, because a "]" would end the line early, and an empty name
  // becomes "file".
  expect(ownerText(message('', { attachments: [report, { ...report, name: '' }] }))).toBe(
    '[Attached: Q3 final.pdf, PDF, 2.3 MB, id att_report00]\n[Attached: file, PDF, 2.3 MB, id att_report00]',
  );
});

test('an answer begins with what it answers', () => {
  const reply = (role: string) => ownerLine(message('yes', { replyTo: { id: 'msg_0', role, text: 'Tea?' } }));
  expect(reply('vorl')).toBe('(Replying to your message: "Tea?")\nyes');
  expect(reply('owner')).toBe('(Replying to their earlier message: "Tea?")\nyes');
});

test.each([
  ['small enough', {}, true],
  ['a byte too large', { bytes: 300_001 }, false],
  ['empty', { bytes: 0 }, false],
  ['a drawing', { type: 'image/svg+xml' }, false],
])('a picture that is %s', (_, changes, seen) => {
  const shown = imagesOf(message('look', { attachments: [picture(1, changes)] }));
  // A picture that can't be shown leaves no images key at all, not an empty list.
  expect(shown).toEqual(seen ? { images: [{ id: 'att_picture1', mime: 'image/png' }] } : {});
});

test('the brain is told which pictures it sees', () => {
  const messages = [
    message('', { attachments: [picture(1), picture(2)] }),
    message('', { attachments: [picture(3), picture(4), picture(5, { bytes: 900_000 })] }),
  ];
  // Picture 5 is too large, which leaves four that can be seen. The last three of them are shown,
  // counted over both messages, so 1.png is the one left out.
  const note = picturesNote(messages, true);
  expect(note).toContain('They sent pictures (2.png, 3.png, 4.png): they are shown to you');
  expect(note).toContain('not these: 1.png.');
  expect(note).toContain("They sent a picture you can't be shown (5.png)");
  // Without vision no picture counts as visible, so this one note covers them all.
  expect(picturesNote(messages.slice(0, 1), false)).toBe(
    "They sent pictures (1.png, 2.png). You can't look at pictures with the brain you're using right now, " +
      "so say so plainly (and ask what's in them if that matters) rather than guess.",
  );
  expect(picturesNote([message('hi')], true)).toBeNull();
});
