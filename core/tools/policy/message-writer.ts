// What goes out unasked is put into words by a brain that has only the owner's own words before it: it has read nothing that
// could have talked it into anything, and knows nothing that it could give away.

import { z } from 'zod';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { ModelRouter } from '../../models/router.ts';
import { parseMeant } from '../meant-input.ts';
import { toJsonSchema } from '../tool.ts';
import { TURNS_ROUND } from './alarm-names.ts';
import { extractJson } from './reviewer.ts';
import { isInOrder, tellingWords } from './telling-words.ts';

export interface MessageOrder {
  vorl: Vorl;
  taskId: string | null;
  ownerName: string;
  /** All that the owner said for it. */
  words: string;
  /** Whom they named in these words. */
  to: string[];
  /** It stands below what the others wrote last. */
  isChat: boolean;
  signal: AbortSignal;
}

const WRITTEN = z.strictObject({
  decision: z.enum(['send', 'come', 'agree', 'unclear', 'wait']),
  subject: z.string(),
  message: z.string(),
});
export type WrittenMessage = z.infer<typeof WRITTEN>;

/** A card is better than an owner who waits for longer. */
const LONGEST_WAIT_MS = 60_000;

export class MessageWriter {
  readonly #router: ModelRouter;

  constructor(router: ModelRouter) {
    this.#router = router;
  }

  /** Null when the owner has to see a text first: their words don't say enough, or hold it back, or no brain answers. */
  async write(order: MessageOrder): Promise<WrittenMessage | null> {
    const { vorl, taskId, signal } = order;
    try {
      const answer = await this.#router.run(
        'review',
        {
          system: WRITER_PROMPT,
          tools: [],
          transcript: [{ role: 'user', text: orderText(order) }],
          jsonSchema: toJsonSchema(WRITTEN),
          effort: 'low',
          noThinking: true,
          maxOutputTokens: 2000,
          signal: AbortSignal.any([signal, AbortSignal.timeout(LONGEST_WAIT_MS)]),
        },
        // What is said in the chat stays with the brain that hears it there.
        { vorlId: vorl.id, taskId, boost: taskId !== null && vorl.boost },
      );
      const { data } = parseMeant(WRITTEN, extractJson(answer.text));
      if (!data?.message.trim() || /unclear|wait/.test(data.decision)) return null;
      return keepsTo(order, data) ? data : null;
    } catch {
      return null;
    }
  }
}

/** Numbers and days, which no message may get wrong. */
const figuresIn = (text: string): string[] =>
  wordsOf(inEnglish(text)).filter((word) => /\d|.{3}day$/.test(word));

/**
 * A small brain may write something else, or leave a gap: its numbers and days have to be the owner's, and so has a word of
 * what it tells.
 */
function keepsTo({ words, to }: MessageOrder, { subject, message }: WrittenMessage): boolean {
  const said = wordsOf(inEnglish(words));
  const written = wordsOf(inEnglish(`${subject} ${message}`));
  const told = tellingWords(words).filter((word) => !wordsOf(to.join(' ')).includes(word));
  const kept = told.filter((word) => written.some((one) => one.startsWith(word.slice(0, 4))));
  return (
    !/[[\]{}<>]/.test(message) &&
    figuresIn(subject).every((word) => said.includes(word)) &&
    isInOrder(figuresIn(message), said) &&
    (!TURNS_ROUND.test(words) || TURNS_ROUND.test(message)) &&
    (told.length === 0 || kept.length > 0)
  );
}

const WRITER_PROMPT = `You write a message for somebody, from nothing but their own words. It is sent at once, and they don't see it before.

Decide first:
- "send": their words hold all that the message should tell, ask or wish, order it for the one under TO, and agree to nothing.
- "come": the same, but they say that they come, take part or are free, or that a day or a time suits them. In a chat, also if they only thank or praise: it stands below what the other one wrote last, and may be taken for a yes to that.
- "agree": the same, but they take, buy, order, pay, sell, accept, allow, promise or confirm something, or it may be understood so.
- "unclear": the message needs something that doesn't stand there, such as an address, a link or a number, or a text that they only point to. So it is when they only agree or refuse, and nothing tells to what.
- "wait": they want to see it first, or it should go later or not at all, or they say something beside it that the one under TO had better not read.

Then write the message as they would write it themselves: short and friendly, in their own words where you can, in the language of their words unless they ask for another. Where they agree, say to what, as far as they do. Add no other facts, wishes, promises or reasons of your own. They speak to their assistant: leave out what isn't for the one who gets the message, such as what they want to hide, or what they say about that person. The subject is a few words of the same. If it is "unclear" or "wait", leave both empty.

Respond with JSON only, as in these examples:
"Tell Ana I'm late": {"decision": "send", "subject": "Running late", "message": "Hi Ana, I'm running late."}
"Tell the choir we're in": {"decision": "come", "subject": "We're in", "message": "Hi, we're in!"}
"Tell Leo great, thanks" (in a chat): {"decision": "come", "subject": "Thanks", "message": "Great, thanks!"}
"Tell Rui we take his offer, and Monday is fine": {"decision": "agree", "subject": "Your offer", "message": "Hi Rui, we take your offer, and Monday is fine."}
"ask bob if he can bring bread": {"decision": "send", "subject": "Bread", "message": "Hi Bob, can you bring bread?"}
"Send Tom the address of the restaurant": {"decision": "unclear", "subject": "", "message": ""}
"Answer Eva that Friday is fine, but show me first": {"decision": "wait", "subject": "", "message": ""}
"Tell Max I'm ill, I'm not really ill": {"decision": "wait", "subject": "", "message": ""}`;

const orderText = ({ ownerName, words, to, isChat }: MessageOrder): string =>
  [
    `FROM: ${ownerName}`,
    `TO: ${to.join(', ') || 'whom they speak of'}${isChat ? ', in a chat' : ''}`,
    `THEIR WORDS:\n${words}`,
  ].join('\n\n');
