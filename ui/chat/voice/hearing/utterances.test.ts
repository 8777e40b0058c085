import { expect, test } from 'vitest';
import { BargeInGate, isJunkTranscript, UtteranceDetector } from './utterances.ts';

/** Each # is 50 ms of speech, each dot 50 ms of quiet. */
function listen(sound: string, flags = {}): string[] {
  const told: string[] = [];
  const detector = new UtteranceDetector(1000, {
    onPause: () => told.push('pause'),
    onUtterance: ({ length }, paused) => told.push(`${length} ms${paused ? ', heard early' : ''}`),
  });
  const gate = new BargeInGate(1000, detector, (barging) => barging && told.push('barge'));
  for (const frame of sound) {
    const samples = new Float32Array(50).fill(frame === '#' ? 0.2 : 0.001);
    gate.frame(samples, { held: false, muted: false, interruptible: true, ...flags });
  }
  gate.finished();
  return told;
}

const QUIET = '.'.repeat(15);

test.each([
  ['clicks', `#.#.#.#.#.#.${QUIET}`, {}, []],
  ['a cough', `####${QUIET}`, {}, []],
  ['words, with what came just before', `${QUIET}######${QUIET}`, {}, ['pause', '1300 ms, heard early']],
  ['words that never end', `######.......${'#'.repeat(487)}`, {}, ['pause', '25000 ms']],
  ['words while muted', `########${QUIET}`, { muted: true }, []],
  ['a short word over the vorl', `######${QUIET}`, { held: true }, []],
  ['words over the vorl', `########${QUIET}`, { held: true }, ['barge', 'pause', '1150 ms, heard early']],
  ['words over a vorl that may finish', `########${QUIET}`, { held: true, interruptible: false }, []],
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
  expect(transcripts.filter((text) => !isJunkTranscript(text))).toEqual(['Hi', 'you too', '七']);
});
