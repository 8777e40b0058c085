/*
 * Plays drawn sounds through the gate into the detector and compares what the detector tells with
 * a list. A sound is written as a string, one sign per frame, and each sign becomes samples of a
 * known loudness. Events come back as words with lengths in milliseconds, so an expected value can
 * be counted in frames. The last test checks the transcript filter by itself.
 */
import { expect, test } from 'vitest';
import { BargeInGate, type ListeningFlags } from './barge-in.ts';
import { isJunkTranscript, UtteranceDetector } from './utterances.ts';

const RATE = 8000;
const FRAME_MS = 50;

/** How loud each sign is. A vowel sounds like a voice, the others like a cough; a sign lasts 50 ms. */
const LEVELS: Record<string, number> = { '.': 0.001, '-': 0.02, A: 0.2, a: 0.04, s: 0.2 };
let seed = 1;
function noise(): number {
  // The product stays below 2^53, so the remainder is exact and the noise is the same in each full
  // run.
  seed = (seed * 48271) % 2147483647;
  return seed / 1073741823.5 - 1;
}
/** Its melody falls, as that of speech does. */
const vowel = (sample: number) => Math.SQRT2 * Math.sin((sample * 2 * Math.PI * (160 - sample / 10)) / RATE);
/**
 * The factors √2 and √3 bring the sine and the noise to an rms of about 1, so the level is the
 * loudness the detector measures. Over its 400 samples the vowel glides from 160 down to 80 hertz.
 */
const soundOf = (sign: string) =>
  Float32Array.from(
    { length: (RATE * FRAME_MS) / 1000 },
    (_, sample) => (LEVELS[sign] ?? 0) * (/a/i.test(sign) ? vowel(sample) : Math.sqrt(3) * noise()),
  );

/** What is told of a sound. `unfinished`: the words so far call for more. */
function listen(
  sound: string,
  { unfinished = false, ...flags }: Partial<ListeningFlags & { unfinished: boolean }>,
) {
  const told: string[] = [];
  const detector = new UtteranceDetector(RATE, {
    onStart: () => told.push('start'),
    onNothing: () => told.push('nothing'),
    onPause: (_, finished) => unfinished || finished(),
    onUtterance: ({ length }, paused, silenceMs) =>
      told.push(`${(length / RATE) * 1000} ms${paused ? '' : ', heard late'}, after ${silenceMs} ms`),
  });
  const gate = new BargeInGate(RATE, detector);
  for (const sign of sound)
    gate.frame(soundOf(sign), { held: false, muted: false, interruptible: true, ...flags });
  return told;
}

/**
 * 750 ms, just the silence that ends words which sound finished.
 */
const QUIET = '.'.repeat(15);
/**
 * 1500 ms: longer than that, but within the 1900 ms that unfinished words are given.
 */
const THINKING = '.'.repeat(30);

// Lengths count frames of 50 ms. For the words with quiet before them, 7 frames of pre-roll (5
// quiet, s, A), 4 more vowels and 15 quiet frames make 26, or 1300 ms.
test.each([
  ['clicks', `s.s.s.s.s.s.${QUIET}`, {}, []],
  ['a cough', `ssss${QUIET}`, {}, ['start', 'nothing']],
  ['words, with what came just before', `${QUIET}sAAAAA${QUIET}`, {}, ['start', '1300 ms, after 750 ms']],
  ['words that never end', 'A'.repeat(500), {}, ['start', '25000 ms, heard late, after 0 ms']],
  ['words while muted', `AAAAAAAA${QUIET}`, { muted: true }, []],
  [
    'a pause to think',
    `AAAAAA${THINKING}AAAAAA${THINKING}........`,
    { unfinished: true },
    ['start', '4000 ms, after 1900 ms'],
  ],
  ['softer people behind the owner', `AAAAAAAA${'-'.repeat(40)}`, {}, ['start', '1150 ms, after 750 ms']],
  ['a word over the vorl', `${QUIET}ssAAAAss${QUIET}`, { held: true }, ['start', '1650 ms, after 750 ms']],
  [
    'a soft word over the vorl, soon after a loud one',
    `${QUIET}AAAA${QUIET}aaaa${QUIET}`,
    { held: true },
    ['start', '1550 ms, after 750 ms', 'start', '950 ms, after 750 ms'],
  ],
  ['coughs and keys over the vorl', `ssssssss..ssssssss..s..s..s..s..s${QUIET}`, { held: true }, []],
  ['a knock over the vorl', `AA${QUIET}`, { held: true }, []],
  ['words over a vorl that may finish', `AAAAAAAA${QUIET}`, { held: true, interruptible: false }, []],
])('%s', (_, sound, flags, expected) => {
  expect(listen(sound, flags)).toEqual(expected);
});

test('what models make of noise is junk', () => {
  const transcripts = [
    '[BLANK_AUDIO]',
    '(coughs)',
    ' You ',
    'Thanks for watching!',
    '...',
    '',
    'Hi',
    'you too',
    '七',
  ];
  // The word "you" is junk only when it is the whole text, and a Chinese character counts as a
  // letter.
  expect(transcripts.filter((text) => !isJunkTranscript(text))).toEqual(['Hi', 'you too', '七']);
});
