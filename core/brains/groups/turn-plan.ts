// Who speaks in a group, and when a round of answers is over.

import type { GroupReplyMode, TurnHistoryEntry } from '../../foundation/vocabulary/group-names.ts';

export interface PlanInput {
  members: { id: string; active: boolean }[];
  /** Whom the owner's message names, in that order. */
  addressed: string[];
  everyone: boolean;
  replyMode: GroupReplyMode;
  /** The place of the member that begins when nobody is named; it may run past the last. */
  rotation: number;
  lastSpeaker: string | null;
}

/** A member that another one spoke to, and where in the history. */
export interface FollowUp {
  vorlId: string;
  at: number;
}

/** The members that answer an owner message, in their order. */
export function planTurns(input: PlanInput): string[] {
  const { members, addressed, everyone, replyMode, rotation, lastSpeaker } = input;
  const active = members.filter((member) => member.active).map(({ id }) => id);
  const named = [...new Set(addressed)].filter((id) => members.some((member) => member.id === id));
  if (!everyone && named.length > 0) return named.filter((id) => active.includes(id));
  if (!everyone && replyMode === 'mentions') {
    return lastSpeaker && active.includes(lastSpeaker) ? [lastSpeaker] : active.slice(0, 1);
  }
  const first = members.length > 0 ? rotation % members.length : 0;
  const inTurn = [...members.slice(first), ...members.slice(0, first)];
  return inTurn.filter((member) => member.active).map(({ id }) => id);
}

/** The most turns of one round, so that vorls that like each other's company come to an end. */
export function turnCap(members: number): number {
  return Math.min(2 * Math.max(1, members), 8);
}

/** The active members that were spoken to and have had no turn since; at most as many as there is room for. */
export function followUps(history: TurnHistoryEntry[], active: string[], room: number): FollowUp[] {
  const found = new Map<string, FollowUp>();
  for (const [at, { to }] of history.entries()) {
    for (const vorlId of to) {
      const lastTurn = history.findLastIndex(({ by }) => by === vorlId);
      if (lastTurn < at && active.includes(vorlId) && !found.has(vorlId)) found.set(vorlId, { vorlId, at });
    }
  }
  return [...found.values()].slice(0, Math.max(0, room));
}
