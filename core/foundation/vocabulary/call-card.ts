// A voice call as the chat keeps it: a card, and after it the words that were said on the call's own channel.

import type { Store } from '../storage/store.ts';
import type { Message } from './records.ts';

/** `dropped` when nobody was there any more. */
export type CallEnder = 'owner' | 'vorl' | 'dropped';

/** More than anybody says on one call. */
const MOST_WORDS = 10_000;

export const callChannel = (callId: string) => `call:${callId}`;

export const callIdOf = (card: Message) => String(card.data.callId);

export const isLive = (card: Message | null): card is Message => card?.data.status === 'live';

/** The card of the voice call that a channel belongs to. Nearly always it is the newest. */
export function callCardOf(store: Store, vorlId: string, channel: string): Message | null {
  if (!channel.startsWith('call:')) return null;
  const isCard = (card: Message) => callChannel(callIdOf(card)) === channel;
  const newest = store.findMessages(vorlId, { kind: 'call', limit: 1 });
  return newest.find(isCard) ?? store.findMessages(vorlId, { kind: 'call' }).find(isCard) ?? null;
}

/** What both said on the call, oldest first. */
export function wordsOnCall(store: Store, card: Message): Message[] {
  const channel = callChannel(callIdOf(card));
  return store
    .listMessagesAfter(card.vorlId, null, { notBefore: card.createdAt, limit: MOST_WORDS })
    .filter((message) => message.channel === channel);
}
