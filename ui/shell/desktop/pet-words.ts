// Which messages a pet says aloud, and in which words.

import { collapseSpaces, cutAtWord } from '../../../core/foundation/text/text.ts';
import { isCallChannel } from '../../../core/foundation/vocabulary/channels.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { isArrival } from '../../client/chat-list/chat-rows.ts';
import { chatPreview } from '../../client/messages/previews.ts';

/** Older ones come from another device, and are no news. */
const PET_MESSAGE_MAX_AGE_MS = 90_000;
const LONGEST_BUBBLE = 72;

export const petShowsMessage = (message: Message, now: number): boolean =>
  isArrival(message) &&
  message.kind !== 'call' &&
  !isCallChannel(message.channel) &&
  now - Date.parse(message.createdAt) <= PET_MESSAGE_MAX_AGE_MS;

/** One short line without code or marks, cut between two words where it can be. */
export function bubbleText(message: Message): string {
  const text = message.kind === 'approval' ? message.text : message.text.replace(/```[\s\S]*?```/g, ' ');
  const line = collapseSpaces(chatPreview({ ...message, text }));
  return line.length <= LONGEST_BUBBLE ? line : cutAtWord(line, LONGEST_BUBBLE);
}
