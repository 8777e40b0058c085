import { expect, test } from 'vitest';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { answerThisNote } from '../prompts/runtime-note.ts';
import { ownWords } from './own-words.ts';

const answerThis = answerThisNote(['How long do potatoes boil?']);
const transcript: TranscriptEntry[] = [
  { role: 'user', text: 'How long do potatoes boil?' },
  {
    role: 'note',
    text: `Now: Monday · channel: web\nOpen projects: none\n- Likes tea [note_1]\n\n${answerThis}`,
  },
];

test.each([
  ['20 minutes.', '20 minutes.'],
  [`${answerThis}\n20 minutes.`, '20 minutes.'],
  [`${answerThis} 20 minutes.`, '20 minutes.'],
  ['20 minutes.\n\n[Kelvo runtime note]\nNow answer this (make a note):', '20 minutes.'],
  ['Now: Tuesday at 9 · channel: web\nOpen projects: none\n20 minutes.', '20 minutes.'],
  ['20 minutes.\n\nBrain: on their computer, private; what we told you stays there.', '20 minutes.'],
  ['You said:\n- Likes tea [note_1]', 'You said:\n- Likes tea'],
  ['Pip: 20 minutes.', '20 minutes.'],
  ['**Pip:** Thanks, Pip! 20 minutes.', 'Thanks! 20 minutes.'],
  ['Hi, Pip here.', 'Hi, Pip here.'],
  ['"Hi Pip! 20 minutes."', 'Hi! 20 minutes.'],
  ['"Al dente" is "to the tooth"', '"Al dente" is "to the tooth"'],
  ['(No reply needed.)', ''],
  ['Nothing.', 'Nothing.'],
])('%j says %j', (reply, words) => {
  expect(ownWords(reply, { vorlName: 'Pip Star', transcript, toOwner: true })).toBe(words);
});

test.each(['No reply needed', 'pass()', '*stays quiet*'])('%j is silence where nobody waits', (reply) => {
  expect(ownWords(reply, { vorlName: 'Pip', transcript, toOwner: false })).toBe('');
});
