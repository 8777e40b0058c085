/*
 * Checks the temper and the shake rules with made-up times, so no test waits for a clock. Temper
 * cases poke a calm vorl in quick succession and look at it later; shake cases feed the tracker
 * one pointer position after another.
 */
import { expect, test } from 'vitest';
import { isShaken, startShake, trackShake } from './shake.ts';
import { calmTemper, pokeTemper, temperLook } from './temper.ts';

/** Pokes 100 ms apart, the last at time 0. */
function poked(times: number) {
  let state = calmTemper(-10_000);
  const reactions = Array.from({ length: times }, (_, nth) => {
    // The gap of 100 ms is shorter than the delay before cooling, so no heat is lost between
    // pokes.
    const poke = pokeTemper(state, (nth + 1 - times) * 100);
    state = poke.state;
    return poke.reaction;
  });
  return { state, reactions };
}

test('each poke makes it crosser, and the tenth is too much', () => {
  expect(poked(11).reactions.join(' ')).toBe(
    'boop squeak squeak squeak grumble grumble grumble growl growl shout none',
  );
});

// After ten pokes the stages change at 1400, 17,400, 21,200 and 25,700 ms. Five pokes give a heat
// of 0.5, which has cooled to 0.22 at 2900 ms and to 0.18 at 3100.
test.each([
  [10, 1399, 'warm', { mood: 'shouting', bubble: 'HEY!!', flush: 1, cross: true }],
  [10, 1400, 'warm', { facing: 'away', bubble: 'Hmph.', flush: 0.85, cross: true }],
  [10, 9400, 'warm', { sulking: true, bubble: undefined, flush: 0.425 }],
  [10, 17_400, 'concise', { mood: 'sorry', bubble: 'Sorry.', flush: 0, cross: false }],
  [10, 21_200, 'warm', { mood: 'loving' }],
  [10, 21_200, 'formal', { mood: undefined }],
  [10, 25_700, 'warm', { mood: undefined }],
  [3, 0, 'warm', { mood: 'annoyed', cross: false }],
  [5, 1700, 'warm', { mood: 'angry' }],
  [5, 2900, 'warm', { mood: 'annoyed', cross: true }],
  [5, 3100, 'warm', { mood: undefined, cross: false }],
] as const)('%i pokes, %i ms later, %s', (pokes, later, tone, look) => {
  expect(temperLook(poked(pokes).state, later, tone)).toMatchObject(look);
});

// The straight drag goes 40 pixels in 50 ms, or 0.8 a millisecond, which is too slow to count
// without turns.
test.each([
  ['to and fro', (step: number) => (step % 4 < 2 ? 0 : 80), true],
  ['straight on', (step: number) => step * 40, false],
])('a drag %s', (_, xAt, shakes) => {
  let tracker = startShake(0, 0, 0);
  for (let step = 1; step <= 16; step++) tracker = trackShake(tracker, xAt(step), 0, step * 50);
  expect(isShaken(tracker)).toBe(shakes);
});
