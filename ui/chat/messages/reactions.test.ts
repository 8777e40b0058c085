/*
 * Checks the order, names and colours of a message's reactions against a small group.
 */
import { expect, test } from 'vitest';
import { DEFAULT_LOOK } from '../../../core/foundation/look.ts';
import { reactionList } from './reactions.ts';

test('reactions come from members, then those who left, then the owner', () => {
  const members = [
    { id: 'v1', look: DEFAULT_LOOK },
    { id: 'v2', look: DEFAULT_LOOK },
  ];
  const labels = [{ vorlId: 'v2', label: 'Pip', first: 'Pip' }];
  // The keys are deliberately out of order. `v1` has no reaction and `vorl` isn't a person's key,
  // so neither appears in the result.
  const reactions = { owner: '👍', gone: '😂', v2: '❤️', vorl: '👎' };
  expect(reactionList(reactions, members, labels)).toEqual([
    { by: 'v2', who: 'Pip', emoji: '❤️', color: DEFAULT_LOOK.color },
    { by: 'gone', who: 'Someone', emoji: '😂', color: null },
    { by: 'owner', who: 'You', emoji: '👍', color: null },
  ]);
  expect(reactionList(null, members, labels)).toEqual([]);
});
