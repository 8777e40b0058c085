// Keeps a vorl's replies from sounding like a service, and catches those that claim what isn't so.

import { truncate } from '../../foundation/text/text.ts';
import { capEmoji } from '../tone/emoji.ts';
import { ownClaims } from './own-claims.ts';

export interface ReplyCheckInput {
  /** How many messages the owner had written before this one. */
  heard: number;
  /** Whether the vorl has a project under way, or was asked for none. */
  working: boolean;
  /** Whether it could search the web, and did. */
  searching?: { possible: boolean; done: boolean };
}

/**
 * Whole sentences that say nothing. A yes or an offer is one only in front of what was asked for: elsewhere "Absolutely!"
 * is the answer.
 */
const OPENERS =
  /^(?:(?:Great|Good|Excellent) question[.!]+\s+|(?:(?:Certainly|Absolutely|Definitely|I(?:'d| would) be (?:happy|glad|delighted) to(?: help)?(?: you)?(?: with (?:that|this))?|I(?:'m| am) (?:happy|glad|here) to help(?: you)?(?: with (?:that|this))?)[.!]+\s+)+(?=Here(?:'s| is| are)\b))+/;

const ANYTHING_ELSE =
  "(?:(?:anything|something)(?: else| more)?|(?:any )?(?:more |further |other )?(?:help|questions))(?: (?:I can|you(?:'d like| need| want)(?: me)? to) (?:do|help)(?: you)?(?: with)?)?(?: for you)?(?: today)?";

const CLOSERS = [
  `let me know if (?:you(?:'d| would)? (?:ever )?(?:need|have|want|like) |there(?:'s| is) )${ANYTHING_ELSE}`,
  `is there ${ANYTHING_ELSE}`,
  `(?:please )?(?:feel free|don'?t hesitate) to (?:ask|reach out|let me know)(?: if you (?:need|have|want) ${ANYTHING_ELSE})?`,
  'how (?:else )?can I (?:help|assist)(?: you)?(?: today| further| more)?',
  'what (?:else )?can I (?:do|help)(?: you)?(?: with)?(?: for you)?(?: today)?',
  `I(?:'m| am) (?:always )?here to help(?: you)?(?: if you (?:need|have|want) ${ANYTHING_ELSE})?`,
  '(?:I )?hope (?:that|this) helps',
];

/** Blanks and emoji. */
const AROUND = '[ \\p{Extended_Pictographic}\\p{Emoji_Modifier}\\p{RI}\\uFE0F\\u200D]';

/** Longer than any closer with what is around it. */
const LONGEST_CLOSER = 250;

/** A closer at the end, behind a whole sentence or in a paragraph of its own; not in a list or a verse, nor after a colon. */
const CLOSER = new RegExp(
  `(?<=(?<!(?:^|\\n)\\s*\\d+)[.!?]${AROUND}+|[^:\\s]\\s*\\n\\s*\\n)(?:${CLOSERS.join('|')})[.!?]+${AROUND}*$`,
  'iu',
);

/** With somebody who writes for the first time. */
const SHARED_HISTORY =
  /\b(?:welcome back|(?:good|nice|great) to see you again|our (?:previous|last|earlier) (?:chat|conversation|session|talk))\b/i;

/** "A project plan" is no project. */
const WORK_CLAIM =
  /\bI(?:'ve| have)? (?:just )?(?:started|kicked off|begun|launched|set up|created) [^.!?:\n]{0,60}\b(?:project|task|research)\b(?= *(?:[.!;,]|$)| (?:for|to|on|about|that|which|and|now|in)\b)/i;

const SEARCH_CLAIM =
  /\b(?:I(?:'ve| have)? (?:just )?(?:searched|googled|looked (?:it|that|this|them) up(?! in (?:my|your|our)\b)|checked (?:online|the (?:web|internet|net|news)))|(?:searched|looked) (?:online|the (?:web|internet|net))|according to (?:my|a|the) (?:web )?search|(?:my|the) search (?:shows|found|says|results?))\b/i;

const SEARCH_ASK =
  /\b(?:search (?:for|online|up|it|that|the (?:web|internet|net))|look (?:(?:it|that|this|them) )?up|google|check (?:online|the (?:web|internet|net|news))|find out|on the (?:web|internet|net)|can you search)\b/i;

const CURRENT_INFO =
  /\b(?:weather|forecast|(?<!\b(?:bad|good|great|sad|some) )news|headlines?|scores?|(?:stock|share) price|exchange rate|release date|opening hours|trending|in stock|how much (?:is|are|does|do|did|would)|prices? (?:of|for)|cost of|who won|latest|newest|near me|nearby|open (?:now|today|tomorrow|late|on \w*day)|what time (?:does|is)[\p{L}\p{N}' ]{1,30}\b(?:open|close|start|kick off)|when (?:does|is|do|will)[\p{L}\p{N}' ]{1,34}\b(?:come out|release|launch|start|open|close|air|play))\b/iu;

/** Without stock openers and closers, and with at most `mostEmoji` emoji. */
export function polishReply(reply: string, mostEmoji: number): string {
  return capEmoji(withoutClosers(withoutOpeners(reply.trim())), mostEmoji);
}

/**
 * What the brain is told about a reply that claims what the vorl never did; null when it can go out. Whatever else may
 * be wrong with a reply, it is the brain's answer.
 */
export function replyProblem(reply: string, { heard, working, searching }: ReplyCheckInput): string | null {
  const text = plainApostrophes(ownClaims(reply.trim()));
  if (heard === 0 && SHARED_HISTORY.test(text))
    return "You've only just started talking. Don't refer to shared history, past chats or time together that you don't have.";
  if (!working && WORK_CLAIM.test(text))
    return "You said you started or are working on something, but you haven't started any project. Only say that after you really start one with start_task; otherwise just answer.";
  if (searching?.possible && !searching.done && SEARCH_CLAIM.test(text))
    return "You said you searched or looked something up, but you didn't run a search. Use search_web now, then answer from what it finds. Never say you looked something up unless you really did.";
  return null;
}

/** Sends a reply back to the brain with what is wrong with it. */
export function rewriteNote(reply: string, problem: string): string {
  const start = truncate(reply.trim(), 400);
  return `Kelvo runtime note: you were about to reply "${start}". ${problem} Write your reply again.`;
}

/** Whether the owner asks for something that a brain can't know by heart. */
export function needsCurrentInfo(text: string): boolean {
  const asked = plainApostrophes(text.trim());
  return asked.length >= 8 && (SEARCH_ASK.test(asked) || CURRENT_INFO.test(asked));
}

function withoutOpeners(reply: string): string {
  const opener = OPENERS.exec(plainApostrophes(reply))?.[0] ?? '';
  return reply.slice(opener.length) || reply;
}

function withoutClosers(reply: string): string {
  let text = reply;
  while (true) {
    const end = plainApostrophes(text.slice(-LONGEST_CLOSER));
    const closer = CLOSER.exec(end);
    if (!closer) return text;
    text = text.slice(0, closer.index - end.length).trimEnd();
  }
}

/** Some brains write curly apostrophes; the patterns here know only the plain one. */
function plainApostrophes(text: string): string {
  return text.replaceAll('’', "'");
}
