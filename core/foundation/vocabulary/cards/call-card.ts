// A voice call as the chat keeps it: a card, and after it the words that were said on the call's own channel.

import type { Message } from '../records.ts';

/** `dropped` when nobody was there any more. */
export type CallEnder = 'owner' | 'vorl' | 'dropped';

export const callChannel = (callId: string) => `call:${callId}`;

export const callIdOf = (card: Message) => String(card.data.callId);

export const isLive = (card: Message | null): card is Message => card?.data.status === 'live';
