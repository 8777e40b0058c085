// What a project asks the owner while they are on a call.

import type { Message } from '../../../../core/foundation/vocabulary/records.ts';

const OPEN_STATUS: Partial<Record<Message['kind'], string>> = { approval: 'pending', question: 'open' };

/** The open questions since a moment, oldest first. */
export const openAsks = (messages: Message[], since: string): Message[] =>
  messages.filter(
    ({ kind, data, createdAt }) =>
      kind in OPEN_STATUS && data.status === OPEN_STATUS[kind] && Date.parse(createdAt) >= Date.parse(since),
  );

/** How the vorl tells of one. */
export const wordsOfAsk = ({ kind, text }: Message): string =>
  kind === 'question'
    ? `A project of mine has a question for you. ${text}`
    : 'I need your OK for something. Have a look at the screen.';
