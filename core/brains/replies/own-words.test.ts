/*
 * Checks that ownWords strips from a reply what a brain copied from its notes, its own name as a
 * label, and descriptions of silence, while real answers stay whole. The main table runs against
 * one shared transcript with the owner waiting. The two smaller ones cover an owner who asks about
 * the frame itself, and replies that nobody waits for.
 */
import { expect, test } from 'vitest';
import { attachedLine, replyingTo, voiceMark } from '../../foundation/vocabulary/frames.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { answerThisNote } from '../prompts/runtime-note.ts';
import { ownWords } from './own-words.ts';

/**
 * Built by the same function that writes the real note, so the cases follow its wording when that
 * changes.
 */
const answerThis = answerThisNote(['How long do potatoes boil?']);
/**
 * The note comes after the owner's message, as withoutFrame looks from a few entries before the
 * last user entry to the end. Its "- Likes tea" line is a list item, which counts as knowledge and
 * may be repeated.
 */
const transcript: TranscriptEntry[] = [
  { role: 'user', text: 'How long do potatoes boil?' },
  {
    role: 'note',
    text: `Now: Monday · channel: web\nOpen projects: none\n- Likes tea [note_1]\nHow Sam writes here: short messages. Do so too.\n\n${answerThis}`,
  },
];

// The guide about tea shares its first 40 characters with the note's line on how Sam writes, and
// isTold compares no more than that. A reply left ending in a colon, such as "Here's your list:",
// becomes empty because what it announced is gone. "Pip: Who ate it?" keeps its label since a
// second speaker follows.
test.each([
  ['20 minutes.', '20 minutes.'],
  [`${answerThis}\n20 minutes.`, '20 minutes.'],
  [`${answerThis} 20 minutes.`, '20 minutes.'],
  ['20 minutes.\n\n[Kelvo runtime note]\nNow answer this (make a note):', '20 minutes.'],
  ['Now: Tuesday at 9 · channel: web\nOpen projects: none\n20 minutes.', '20 minutes.'],
  ['20 minutes.\n\nBrain: on their computer, private; what we told you stays there.', '20 minutes.'],
  ['You said:\n- Likes tea [note_1]', 'You said:\n- Likes tea'],
  ['20 minutes.\nHow Sam writes here: short messages.', '20 minutes.'],
  ['20 minutes. you were about to reply "". That\'s empty. Write your reply again.', '20 minutes.'],
  ['Pip: 20 minutes.', '20 minutes.'],
  ['**Pip:** Thanks, Pip! 20 minutes.', 'Thanks! 20 minutes.'],
  ['20 minutes.\n(Kelvo runtime note — not from your owner)', '20 minutes.'],
  ['20 minutes.\n[Brain: on their computer, private]', '20 minutes.'],
  ['20 minutes at 1:25 PM UTC · channel: web', '20 minutes at 1:25 PM UTC'],
  ['How Sam writes here: short messages. Do so in the guide about tea.\n20 minutes.', '20 minutes.'],
  [
    '20 minutes. How Sam writes in this chat:\nshort messages.\nWrite back so:\n\nEnjoy!',
    '20 minutes. \n\nEnjoy!',
  ],
  ['20 minutes. Now: Sunday at 9 · channel: group chat "Us" with Sam', '20 minutes.'],
  ['[Attached: packlist.pdf, PDF, 14.6 KB, id att_…]', ''],
  [`Here's your list:\n${attachedLine('a.pdf', 'PDF', '2 kB', 'att_1')}`, ''],
  [`${voiceMark('0:12')} 20 minutes.`, '20 minutes.'],
  ['[Voice message, Ready to help]', ''],
  ['Alarm rtn_0my5xnz76000080a44bb3 set.', 'Alarm set.'],
  [`${replyingTo('your', 'How long?')}\n20 minutes.`, '20 minutes.'],
  ['Hi, Pip here.', 'Hi, Pip here.'],
  ['Pip: Who ate it?\nMo: Not me.', 'Pip: Who ate it?\nMo: Not me.'],
  ['"Less, but better."', '"Less, but better."'],
  ['(No reply needed.)', ''],
  ['""', ''],
  ['Nothing.', 'Nothing.'],
])('%j says %j', (reply, words) => {
  // With a two-word name, the cases that say just "Pip" show that the first name alone is
  // recognised too.
  expect(ownWords(reply, { vorlName: 'Pip Star', transcript, toOwner: true })).toBe(words);
});

// What the owner asked is handed to withoutFrames, so words they ask about may be answered with.
test.each([
  ['What does "Open projects: none" mean?', 'Open projects: none'],
  ['Is your brain private?', 'Brain: on their computer, private; what they tell you stays there.'],
  ['What is a [Attached: …] line?', 'One such as [Attached: a.pdf, PDF, 2 kB, id att_1] names a file.'],
])('an owner who asks %j reads the true answer', (text, reply) => {
  // The note holds the reply word for word, so the reply survives only if that line is not counted
  // as told.
  const asking: TranscriptEntry[] = [
    { role: 'user', text },
    { role: 'note', text: reply },
  ];
  expect(ownWords(reply, { vorlName: 'Pip', transcript: asking, toOwner: true })).toBe(reply);
});

// "No reply needed" and "pass()" are silence just because toOwner is false; the asterisks make the
// third one silence in either case.
test.each(['No reply needed', 'pass()', '*stays quiet*'])('%j is silence where nobody waits', (reply) => {
  expect(ownWords(reply, { vorlName: 'Pip', transcript, toOwner: false })).toBe('');
});
