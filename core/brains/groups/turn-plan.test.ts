/*
 * Checks the two pure functions that order a group's speakers: one picks who answers the owner,
 * the other who gets another turn because a member spoke to them. Both work on plain ids and
 * arrays, so no store is needed.
 */
import { describe, expect, test } from 'vitest';
import { followUps, planTurns } from './turn-plan.ts';

describe('an owner message is answered by', () => {
  // `paused` is searched as a substring, so no id may be contained in another.
  const plan = (change: Partial<Parameters<typeof planTurns>[0]>, paused = '') =>
    planTurns({
      members: ['Ana', 'Bo', 'Cy'].map((id) => ({ id, active: !paused.includes(id) })),
      addressed: [],
      everyone: false,
      replyMode: 'all',
      rotation: 0,
      lastSpeaker: null,
      ...change,
    }).join(' ');

  // Rotation 4 among three members begins at place 4 % 3 = 1, Bo. Paused members still count for
  // that place.
  test.each<[string, Parameters<typeof plan>, string]>([
    ['all, beginning with the next', [{ rotation: 4 }], 'Bo Cy Ana'],
    ['all who are active', [{ rotation: 1 }, 'Bo'], 'Cy Ana'],
    ['those it names, in that order', [{ addressed: ['Cy', 'Ana', 'Cy', 'Di'] }], 'Cy Ana'],
    ['nobody when it names a paused one', [{ addressed: ['Bo'] }, 'Bo'], ''],
    ['all when it is for everyone', [{ addressed: ['Bo'], everyone: true }], 'Ana Bo Cy'],
    ['the last speaker, if only asked ones answer', [{ replyMode: 'mentions', lastSpeaker: 'Cy' }], 'Cy'],
    [
      'the first active one when that one is paused',
      [{ replyMode: 'mentions', lastSpeaker: 'Ana' }, 'Ana'],
      'Bo',
    ],
    ['nobody when all are paused', [{}, 'Ana Bo Cy'], ''],
  ])('%s', (_, input, expected) => {
    expect(plan(...input)).toBe(expected);
  });
});

test('a member is asked again only by what was said to it since its last turn', () => {
  const turn = (by: string, ...to: string[]) => ({ by, said: true, to });
  // Ana's words to itself at 0 don't count, as its last turn is 0 too. Bo spoke at 1, so Cy's
  // words at 2 count, and Di's at 3 add no second entry.
  const history = [turn('Ana', 'Bo', 'Ana'), turn('Bo', 'Cy'), turn('Cy', 'Ana', 'Bo'), turn('Di', 'Bo')];
  expect(followUps(history, ['Ana', 'Bo', 'Cy'], 4)).toEqual([
    { vorlId: 'Ana', at: 2 },
    { vorlId: 'Bo', at: 2 },
  ]);
  expect(followUps(history, ['Bo'], 4)).toEqual([{ vorlId: 'Bo', at: 2 }]);
  expect(followUps(history, ['Ana', 'Bo'], 1)).toHaveLength(1);
  // Negative room is raised to 0; a bare `slice(0, -1)` would still return Ana.
  expect(followUps(history, ['Ana', 'Bo'], -1)).toEqual([]);
});
