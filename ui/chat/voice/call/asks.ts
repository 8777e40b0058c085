// What a project asks the owner while they are on a call.

import type { Message } from '../../../../core/foundation/vocabulary/records.ts';

type Ask = Message<'approval' | 'question'>;

/** The open questions since a moment, oldest first. */
export const openAsks = (messages: Message[], since: string): Ask[] =>
  messages.filter(isOpenAsk).filter(({ createdAt }) => Date.parse(createdAt) >= Date.parse(since));

const isOpenAsk = (message: Message): message is Ask =>
  (message.kind === 'approval' && message.data.status === 'pending') ||
  (message.kind === 'question' && message.data.status === 'open');

/** How the vorl tells of one. */
export const wordsOfAsk = ({ kind, text }: Message): string =>
  kind === 'question'
    ? `A project of mine has a question for you. ${text}`
    : 'I need your OK for something. Have a look at the screen.';
