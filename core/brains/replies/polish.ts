// Keeps a vorl's replies from sounding like a service.

import { capEmoji } from '../tone/emoji.ts';

/** Some brains write curly apostrophes. */
const anyOf = (pattern: string, flags = '') => new RegExp(pattern.replaceAll("'", "['’]"), flags);

/**
 * Whole sentences that say nothing. A yes or an offer is one only in front of what was asked for: elsewhere "Absolutely!"
 * is the answer.
 */
const OPENERS = anyOf(
  "^(?:(?:Great|Good|Excellent) question[.!]+\\s+|(?:(?:Certainly|Absolutely|Definitely|I(?:'d| would) be (?:happy|glad|delighted) to(?: help)?(?: you)?(?: with (?:that|this))?|I(?:'m| am) (?:happy|glad|here) to help(?: you)?(?: with (?:that|this))?)[.!]+\\s+)+(?=Here(?:'s| is| are)\\b))+",
);

const ANYTHING_ELSE =
  "(?:(?:any|some)thing(?: else| more)?|(?:any )?(?:more |further |other )?(?:help|questions))(?: (?:I can|you(?:'d like| need| want)(?: me)? to) (?:do|help)(?: you)?(?: with)?)?(?: for you)?(?: today)?";

const CLOSERS = [
  `(?:let me know if (?:you(?:'d| would)? (?:ever )?(?:need|have|want|like)|there(?:'s| is))|is there) ${ANYTHING_ELSE}`,
  `(?:(?:please )?(?:feel free|don't hesitate) to (?:ask|reach out|let me know)|I(?:'m| am) (?:always )?here to help(?: you)?)(?: if you (?:need|have|want) ${ANYTHING_ELSE})?`,
  '(?:how|what) (?:else )?can I (?:help|assist|do)(?: you)?(?: with)?(?: for you)?(?: today| further| more)?',
  '(?:I )?hope (?:that|this) helps',
];

/** Blanks and emoji. */
const AROUND = '[ \\p{Extended_Pictographic}\\p{Emoji_Modifier}\\p{RI}\\uFE0F\\u200D]';

/** Longer than any closer with what is around it. */
const LONGEST_CLOSER = 250;

/** A closer at the end, behind a whole sentence or in a paragraph of its own; not in a list or a verse, nor after a colon. */
const CLOSER = anyOf(
  `(?<=(?<!(?:^|\\n)\\s*\\d+)[.!?]${AROUND}+|[^:\\s]\\s*\\n\\s*\\n)(?:${CLOSERS.join('|')})[.!?]+${AROUND}*$`,
  'iu',
);

/** Without stock openers and closers, and with at most `mostEmoji` emoji. */
export function polishReply(reply: string, mostEmoji: number): string {
  const text = reply.trim();
  return capEmoji(withoutClosers(text.replace(OPENERS, '') || text), mostEmoji);
}

function withoutClosers(reply: string): string {
  let text = reply;
  while (true) {
    const end = text.slice(-LONGEST_CLOSER);
    const closer = CLOSER.exec(end);
    if (!closer) return text;
    text = text.slice(0, closer.index - end.length).trimEnd();
  }
}
