// Keeps a vorl's replies from sounding like a service, and catches those that claim what isn't so.

import { capitalized, truncate } from '../../foundation/text/text.ts';
import { capEmoji } from '../tone/emoji.ts';
import { ownClaims } from './own-claims.ts';

export interface ReplyCheckInput {
  /** How many messages the owner had written before this one. */
  heard: number;
  /** Whether the vorl has a project under way. */
  working: boolean;
  /** Whether it could search the web, and did. */
  searching?: { possible: boolean; done: boolean };
}

/** An offer to help counts as filler only when nothing follows it: "I'd be happy to book it" stays. */
const OPENERS =
  /^(?:\s*(?:certainly|absolutely|definitely|(?:great|good|excellent) question|as an AI(?: language model| assistant)?|(?:I(?:'d| would) be (?:happy|glad|delighted) to(?: help)?|I(?:'m| am) (?:happy|glad|here) to help)(?: you)?(?: with (?:that|this))?(?=\s*[,.!:;—–-]))\b[ \t,.!:;—–-]*)+/i;

const CLOSER =
  /^(?:let me know if (?:you(?:'d| would)? (?:need|have|want|like)|there(?:'s| is)|anything)\b.*|is there anything (?:else|more)\b.*|(?:please )?(?:feel free|don'?t hesitate) to (?:ask|reach out|let me know)\b.*|how (?:else )?can I (?:help|assist)(?: you)?(?: today| further| more)?|what (?:else )?can I (?:do|help)(?: with)?(?: for you)?(?: today)?|I(?:'m| am) (?:always )?here to help\b.*|(?:I )?hope (?:that|this) helps\b.*)[.!?]*$/is;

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
  const spaced = reply.trim().replace(/\n{3,}/g, '\n\n');
  return capEmoji(withoutClosers(withoutOpeners(spaced)), mostEmoji);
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
  const rest = reply.slice(opener.length).trim();
  // "Certainly not" says the opposite without its opener.
  if (!opener || !rest || /^(?:not?|never|nothing)\b/i.test(rest)) return reply;
  return capitalized(rest);
}

/** Drops closing sentences from the end, but never the only sentence. */
function withoutClosers(reply: string): string {
  const lines = reply.split('\n');
  while (true) {
    const sentences = sentencesOf(lines.pop() ?? '');
    const last = sentences.findLastIndex((sentence) => sentence.trim() !== '' && !isCloser(sentence));
    if (last < 0 && lines.length > 0) continue;
    return [...lines, sentences.slice(0, Math.max(last, 0) + 1).join('')].join('\n').trim();
  }
}

/** Each with the blanks and emoji after it. */
function sentencesOf(line: string): string[] {
  return line.match(/[^.!?]*[.!?]+[^\p{L}\p{N}]*|[^.!?]+$/gu) ?? [line];
}

/** Judged from its first letter to its last letter or stop, whatever signs stand around that. */
function isCloser(sentence: string): boolean {
  const bare = sentence.match(/[\p{L}\p{N}](?:.*[\p{L}\p{N}.!?])?/su)?.[0] ?? '';
  return CLOSER.test(plainApostrophes(bare));
}

/** Some brains write curly apostrophes; the patterns here know only the plain one. */
function plainApostrophes(text: string): string {
  return text.replaceAll('’', "'");
}
