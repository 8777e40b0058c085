// What goes out unasked is put into words by a brain that has only the owner's own words before it: it has read nothing that
// could have talked it into anything, and knows nothing that it could give away.

import { z } from 'zod';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { ModelRouter } from '../../models/router.ts';
import { parseMeant } from '../meant-input.ts';
import { toJsonSchema } from '../tool.ts';
import { PRONOUNS } from './order-words.ts';
import { isPronoun, peopleIn } from './orders.ts';
import { clausesOf, sentencesOf, withoutCourtesies } from './requests.ts';
import { extractJson } from './reviewer.ts';
import { tellingWords } from './routine-orders.ts';

export interface MessageOrder {
  vorl: Vorl;
  taskId: string | null;
  ownerName: string;
  /** All that the owner said for it. */
  words: string;
  /** Whom they named in these words. */
  to: string[];
  /** To whom else they order a message in them. */
  others?: string[];
  /** Names and figures that they have just been told, and may only point to. */
  fact?: string;
  /** Whoever gets it sees no earlier message above it. */
  isNew?: boolean;
  signal: AbortSignal;
}

const WRITTEN = z.strictObject({
  decision: z.enum(['send', 'unclear', 'wait']),
  subject: z.string(),
  message: z.string(),
});
export type WrittenMessage = Pick<z.infer<typeof WRITTEN>, 'subject' | 'message'>;

/** A card is better than an owner who waits for longer. */
const LONGEST_WAIT_MS = 60_000;

export class MessageWriter {
  readonly #router: ModelRouter;

  constructor(router: ModelRouter) {
    this.#router = router;
  }

  /** Null when the owner has to see a text first: their words don't say enough, or hold it back, or no brain answers. */
  async write(asked: MessageOrder): Promise<WrittenMessage | null> {
    const order = { ...asked, words: withoutOthers(asked) };
    const { vorl, taskId, signal } = order;
    if (MAY_BE_ASIDE.test(order.words)) return null;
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
      return data?.decision === 'send' && data.message.trim() && keepsTo(order, data) ? data : null;
    } catch {
      return null;
    }
  }
}

/** "Tell Ana I'm on my way (I'm still in bed)", "Tell my boss I'm ill 😉 off to the beach", but not "… at the café (Rua Augusta 7)" */
const MAY_BE_ASIDE = new RegExp(`\\((?:${PRONOUNS}|not)(?![\\p{L}'])|[😉🤫🤥]\\s*\\p{L}`, 'u');

/** The owner's words without what somebody else is told: "Tell Ana that I love her, and tell Tom that I can't stand her" */
function withoutOthers({ words, others = [] }: MessageOrder): string {
  if (others.length === 0) return words;
  const theirs = words
    .split('\n')
    .map((line) => {
      let isTheirs = true;
      const clauses = sentencesOf(line).flatMap(clausesOf);
      return clauses
        .filter((clause) => {
          const named = peopleIn(withoutCourtesies(clause), true) ?? [];
          if (named.some((name) => !isPronoun(name)))
            isTheirs = !named.every((name) => others.includes(name));
          return isTheirs;
        })
        .join(' ');
    })
    .join('\n');
  return POINTS_TO_REST.test(theirs) ? words : theirs;
}
/** "And tell Tom, too", "Tell Tom it's at 9" */
const POINTS_TO_REST =
  /(?<!\p{L})(?:it|its|there|too|also|same|as well|auch|aussi|también|anche|também|ook)(?!\p{L})/iu;

/** Numbers and days, which no message may get wrong. */
export const figuresIn = (text: string): string[] =>
  wordsOf(inEnglish(text)).filter((word) => /\d|.{3}day$/.test(word));

/**
 * A small brain may write something else, or leave a gap: its numbers and days have to be the owner's, and so has a word of
 * what it tells.
 */
function keepsTo({ words, fact, to }: MessageOrder, { subject, message }: WrittenMessage): boolean {
  const said = wordsOf(inEnglish(`${words} ${fact}`));
  const written = wordsOf(inEnglish(`${subject} ${message}`));
  const told = tellingWords(words).filter((word) => !wordsOf(to.join(' ')).includes(word));
  return (
    !/[[\]{}<>]/.test(message) &&
    figuresIn(`${subject} ${message}`).every((word) => said.includes(word)) &&
    (told.length === 0 || told.some((word) => written.some((one) => one.startsWith(word.slice(0, 4)))))
  );
}

const TOLD = 'WHAT THEY JUST HEARD';
const NEW = 'A NEW CONVERSATION';

const WRITER_PROMPT = `You write a message for somebody, from nothing but their own words. It is sent at once, and they don't see it before.

Decide first:
- "send": their words hold all that the message should tell.
- "unclear": the message needs something that stands neither there nor under ${TOLD}, such as an address, a link or a number, or a text that they only point to. So it is when they agree or refuse in ${NEW}, and nothing tells to what.
- "wait": they want to see it first, or it should go later or not at all.

Then write the message as they would write it themselves: short and friendly, in their own words where you can, in the language of their words unless they ask for another. Use what they just heard only where they ask for it to be passed on, or to say what they agree to or turn down. Add no other facts, wishes, promises or reasons of your own. They speak to their assistant: leave out what isn't for the one who gets the message, such as what somebody else is told, what they want to hide, or what they say about that person. The subject is a few words of the same. Unless you decide "send", leave both empty.

Respond with JSON only, as in these examples:
"Tell Ana I'm late": {"decision": "send", "subject": "Running late", "message": "Hi Ana, I'm running late."}
"ask bob if he can bring bread": {"decision": "send", "subject": "Bread", "message": "Hi Bob, can you bring bread?"}
"Tell Eva that's fine", and "Friday at 6" under ${TOLD}: {"decision": "send", "subject": "Friday at 6", "message": "Hi Eva, Friday at 6 is fine."}
"Tell Eva I can't come, I'm ill. I'm not really": {"decision": "send", "subject": "I can't come", "message": "Hi Eva, I can't come, I'm ill."}
"Send Tom the address of the restaurant": {"decision": "unclear", "subject": "", "message": ""}
"Answer Eva that Friday is fine, but show me first": {"decision": "wait", "subject": "", "message": ""}`;

const orderText = ({ ownerName, words, fact, isNew, to }: MessageOrder): string =>
  [
    `FROM: ${ownerName}`,
    `TO: ${to.join(', ') || 'whom they speak of'}`,
    ...(isNew ? [NEW] : []),
    ...(fact ? [`${TOLD}: ${fact}`] : []),
    `THEIR WORDS, the newest last:\n${words}`,
  ].join('\n\n');
