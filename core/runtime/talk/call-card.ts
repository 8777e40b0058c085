import type { Message } from '../../foundation/records.ts';
import type { Store } from '../../foundation/store.ts';

/** The card of the voice call that a channel belongs to. It stands before the call's words, near the chat's end. */
export function callCardOf(store: Store, vorlId: string, channel: string): Message | null {
  if (!channel.startsWith('call:')) return null;
  const callId = channel.slice('call:'.length);
  for (let limit = 50; ; limit *= 4) {
    const newest = store.listMessages(vorlId, { limit });
    const card = newest.find(({ kind, data }) => kind === 'call' && data.callId === callId);
    if (card || newest.length < limit) return card ?? null;
  }
}
