/*
 * Pins which local and hosted voice comes out for known and unknown ids.
 */
import { expect, test } from 'vitest';
import { openAIVoiceFor, voiceOf } from './voices.ts';

test('a vorl without a voice of its own always gets the same one', () => {
  expect(voiceOf({ id: 'ab', voice: 'bm_fable' })).toBe('bm_fable');
  // 97 × 31 + 98 = 3105, and 3105 mod 6 = 3
  expect(voiceOf({ id: 'ab', voice: 'robot' })).toBe('bf_emma');
});

// Ids outside the map go by their letters: 'bm_new' has 'm' second, so 'onyx', and 'b' first, so
// British.
test.each([
  ['af_sarah', { voice: 'marin', accent: 'American' }],
  ['bm_new', { voice: 'onyx', accent: 'British' }],
  ['constructor', { voice: 'coral', accent: 'American' }],
])('%s is spoken by a hosted voice', (id, hosted) => {
  expect(openAIVoiceFor(id)).toEqual(hosted);
});
