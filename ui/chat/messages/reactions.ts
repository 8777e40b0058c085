import type { GroupLabel } from '../../../core/foundation/group-names.ts';
import { isRecord } from '../../../core/foundation/json.ts';
import type { Vorl } from '../../../core/foundation/records.ts';
import { nonBlankText } from './values.ts';

export interface ReactionEntry {
  /** A vorl's id, or "owner". */
  by: string;
  who: string;
  emoji: string;
  /** The member's own. */
  color: string | null;
}

/** Who reacted to a message of a group: its members, then those who left, then the owner. */
export function reactionList(
  reactions: unknown,
  members: readonly Pick<Vorl, 'id' | 'look'>[],
  labels: readonly GroupLabel[],
): ReactionEntry[] {
  if (!isRecord(reactions)) return [];
  const ids = members.map(({ id }) => id);
  const left = Object.keys(reactions).filter((key) => !['owner', 'vorl', ...ids].includes(key));
  return [...ids, ...left, 'owner'].flatMap((by) => {
    const emoji = nonBlankText(reactions[by]);
    if (!emoji) return [];
    const label = labels.find(({ vorlId }) => vorlId === by)?.label;
    const color = members.find(({ id }) => id === by)?.look.color ?? null;
    return [{ by, who: by === 'owner' ? 'You' : (label ?? 'Someone'), emoji, color }];
  });
}
