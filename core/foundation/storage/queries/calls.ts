import { callIdOf } from '../../vocabulary/cards/call-card.ts';
import { callChannel, isCallChannel } from '../../vocabulary/channels.ts';
import type { Message } from '../../vocabulary/records.ts';
import type { messageQueries } from './messages.ts';

/** More than anybody says on one call. */
const MOST_WORDS = 10_000;

export function callQueries(messages: ReturnType<typeof messageQueries>) {
  return {
    /** The card of the voice call that a channel belongs to. Nearly always it is the newest. */
    callCard(vorlId: string, channel: string): Message<'call'> | null {
      if (!isCallChannel(channel)) return null;
      const isCard = (card: Message<'call'>) => callChannel(callIdOf(card)) === channel;
      const newest = messages.findMessages(vorlId, { kind: 'call', limit: 1 });
      return newest.find(isCard) ?? messages.findMessages(vorlId, { kind: 'call' }).find(isCard) ?? null;
    },

    /** What both said on the call, oldest first. */
    wordsOnCall(card: Message<'call'>): Message[] {
      const channel = callChannel(callIdOf(card));
      return messages
        .listMessagesAfter(card.vorlId, null, { notBefore: card.createdAt, limit: MOST_WORDS })
        .filter((message) => message.channel === channel);
    },
  };
}
