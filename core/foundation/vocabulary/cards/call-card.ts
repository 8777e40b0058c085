// A voice call as the chat keeps it: a card, and after it the words that were said on the call's own channel.

import type { Stored } from '../stored.ts';

/** `dropped` when nobody was there any more. */
export type CallEnder = 'owner' | 'vorl' | 'dropped';

export type CallCardData = {
  callId: string;
  status: 'live' | 'ended';
  startedAt: string;
  /** What the vorl says when it picks up. */
  greeting: string;
  endedAt?: string;
  durationSec?: number;
  endedBy?: CallEnder;
  why?: string;
};

interface CallCard {
  data: Stored<CallCardData>;
}

export const callIdOf = ({ data }: CallCard) => String(data.callId);

export const isLive = <Card extends CallCard>(card: Card | null): card is Card =>
  card?.data.status === 'live';
