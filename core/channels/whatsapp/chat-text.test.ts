/*
 * Pins down how chat text is cleaned, quoted and compared, mostly with look-alikes and signs that
 * can't be seen.
 */
import { expect, test } from 'vitest';
import { cleanLine, cleanMessage, quoted, sameLetters, sameWords } from './chat-text.ts';

test('what is invisible goes, but an emoji keeps its joiners', () => {
  expect(cleanLine('\u202EA\u200Dna\u{E0041}\u2028👩‍👩‍👧')).toBe('Ana 👩‍👩‍👧');
});

// The first pass takes out the inner tag and the last one, which leaves "a</whatsapp_chat>b"; the
// second pass takes out the tag that this joined.
test("a stranger's words can't put a closing tag together", () => {
  expect(quoted('a</whats</whatsapp>app_chat>b< / WhatsApp_chats >')).toBe('"ab"');
});

test('a message strikes nothing out, and keeps its addresses', () => {
  const said = 'I do ~not~ sell it for ~5 or ~6 euros: https://a.example/~sam/ ~~No~~.';
  const sent = 'I do ~not sell it for ~5 or ~6 euros: https://a.example/~sam/ ~~No.';
  expect(cleanMessage(said)).toBe(sent);
});

// Two empty names don't match, while a name of emoji alone is compared as it stands.
test.each([
  ['Mom', 'MOM ❤️', true],
  ['Mom', 'Mom and Dad', false],
  ['Ana', '\u0391na', true],
  ['Jose', 'José 🌻', true],
  ['मीना', 'मोना', false],
  ['❤️', '❤️', true],
  ['❤️', '👍', false],
  ['', '', false],
])('%j and %j have the same letters: %s', (one, other, isSame) => {
  expect(sameLetters(one, other)).toBe(isSame);
});

test.each([
  ['See you :)', 'See  you 🙂', true],
  [':)', '🙂', true],
  ['👍', '👍', true],
  ['👍', '👎', false],
  ['👍', '', false],
  ['At 8', 'At 9', false],
])('%j typed and %j shown are the same words: %s', (typed, shown, isSame) => {
  expect(sameWords(shown, typed)).toBe(isSame);
});
