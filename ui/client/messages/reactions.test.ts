import { expect, test } from 'vitest';
import { groupLabels } from '../../../core/foundation/vocabulary/group-names.ts';
import { reactionList } from './reactions.ts';

test('reactions come from members, then those who left, then the owner', () => {
  const members = groupLabels([
    { id: 'v1', name: 'Mo' },
    { id: 'v2', name: 'Pip' },
  ]);
  const nameOf = (vorlId: string) => (vorlId === 'v2' ? 'Pip' : 'Someone');
  const reactions = { owner: '👍', gone: '😂', v2: '❤️' };
  expect(reactionList(reactions, members, nameOf)).toEqual([
    { by: 'v2', who: 'Pip', emoji: '❤️' },
    { by: 'gone', who: 'Someone', emoji: '😂' },
    { by: 'owner', who: 'You', emoji: '👍' },
  ]);
  expect(reactionList(null, [], nameOf)).toEqual([]);
});
