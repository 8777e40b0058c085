import { isRecord } from '../../../core/foundation/text/json.ts';
import type { GroupLabel } from '../../../core/foundation/vocabulary/group-names.ts';
import { nonBlankText } from './values.ts';

export interface ReactionEntry {
  /** "owner", "vorl" in a vorl's own chat, or a vorl's id. */
  by: string;
  who: string;
  emoji: string;
}

/** Who reacted to a message: the members of its group in their order, then other vorls, then the owner. */
export function reactionList(
  reactions: unknown,
  members: readonly GroupLabel[],
  nameOf: (vorlId: string) => string,
): ReactionEntry[] {
  if (!isRecord(reactions)) return [];
  const memberIds = members.map(({ vorlId }) => vorlId);
  const others = Object.keys(reactions).filter((key) => key !== 'owner' && !memberIds.includes(key));
  return [...memberIds, ...others, 'owner'].flatMap((by) => {
    const emoji = nonBlankText(reactions[by]);
    return emoji ? [{ by, who: by === 'owner' ? 'You' : nameOf(by), emoji }] : [];
  });
}
