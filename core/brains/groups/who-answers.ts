// Whom an owner message in a group speaks to, and who will answer it.

import type { Store } from '../../foundation/storage/store.ts';
import { mentionsIn, nameList } from '../../foundation/vocabulary/group-names.ts';
import type { Quote } from '../../foundation/vocabulary/message-data.ts';
import type { Group } from '../../foundation/vocabulary/records.ts';
import type { Member } from './roster.ts';
import { planTurns } from './turn-plan.ts';

export interface Answering {
  /** The members that the owner speaks to. */
  addressed: string[];
  /** The members that will answer, in their order. */
  planned: string[];
}

/** Speaking to a member means to name it, or to reply to what it said. */
export function whoAnswers(
  store: Store,
  group: Group,
  roster: Member[],
  text: string,
  quote: Quote | null,
): Answering {
  const { ids, everyone } = mentionsIn(text, roster);
  const quoted = roster.filter(({ vorlId }) => vorlId === quote?.by).map(({ vorlId }) => vorlId);
  const addressed = [...new Set([...ids, ...quoted])];
  const planned = planTurns({
    members: roster.map(({ vorlId, vorl }) => ({ id: vorlId, active: vorl.status === 'active' })),
    addressed,
    everyone,
    replyMode: group.replyMode,
    rotation: rotationIn(store, group.id),
    lastSpeaker: store.lastGroupSpeaker(group.id),
  });
  return { addressed, planned };
}

/** Grows by one with each message, so that they take turns to begin. It begins anew with each month. */
function rotationIn(store: Store, groupId: string): number {
  const month = store.lastOwnerMessageAt(groupId)?.slice(0, '2026-01'.length);
  return store.countOwnerMessages(groupId, { since: month });
}

/** Says which of those that the owner speaks to can't answer now. */
export function whoIsPaused(roster: Member[], addressed: string[]): string | null {
  const paused = roster.filter(({ vorl }) => vorl.status !== 'active');
  if (paused.length === roster.length) return 'Everyone in this group is paused right now.';
  const asked = paused.filter(({ vorlId }) => addressed.includes(vorlId)).map(({ label }) => label);
  if (asked.length === 0) return null;
  return `${nameList(asked)} ${asked.length === 1 ? 'is' : 'are'} paused right now.`;
}
