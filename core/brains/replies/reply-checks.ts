// Keeps a vorl's replies from sounding like a service, and catches those that claim what isn't so.

import { capitalized, escapeRegExp, truncate, wordsOf } from '../../foundation/text/text.ts';
import { overlap } from '../memory/text-search.ts';
import { capEmoji } from '../tone/emoji.ts';

export interface ReplyCheckInput {
  vorlName: string;
  /** How many messages the owner had written before this one. */
  heard: number;
  /** What was last said to the owner here. */
  said: string[];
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

const SHARED_HISTORY =
  /\b(?:welcome back|(?:good|nice|great) to see you again|as (?:we|I) (?:discussed|mentioned|talked about)|like (?:last time|before)|(?:over|through) the years|as always|remember when|we(?:'ve| have) been (?:together|working|talking)|since we (?:first )?met|our (?:previous|last|earlier) (?:chat|conversation|session|talk)|(?:meeting|seeing) you again)\b/i;

const WORK_CLAIM =
  /\b(?:I(?:'ve| have)? (?:just )?(?:started|kicked off|begun|launched|set up|created)|I(?:'m| am) (?:now )?(?:starting|working on|kicking off|setting up)|let me (?:start|kick off|set up|begin))\b[^.!?\n]{0,60}\b(?:project|task|research)\b/i;

const SEARCH_CLAIM =
  /\b(?:I(?:'ve| have)? (?:just )?(?:searched|googled|looked (?:it|that|this|them) up|checked (?:online|the (?:web|internet|net|news)))|(?:searched|looked) (?:online|the (?:web|internet|net))|according to (?:my|a|the) (?:web )?search|(?:my|the) search (?:shows|found|says|results?))\b/i;

const SEARCH_ASK =
  /\b(?:search (?:for|online|up|it|that|the (?:web|internet|net))|look (?:(?:it|that|this|them) )?up|google|check (?:online|the (?:web|internet|net|news))|find out|on the (?:web|internet|net)|can you search)\b/i;

const CURRENT_INFO =
  /\b(?:weather|forecast|news|headlines?|scores?|(?:stock|share) price|exchange rate|release date|opening hours|trending|in stock|how much (?:is|are|does|do|did|would)|prices? (?:of|for)|cost of|who won|latest|newest|near me|nearby|open (?:now|today|tomorrow|late|on \w*day)|what time (?:does|is)[\p{L}\p{N}' ]{1,30}\b(?:open|close|start|kick off)|when (?:does|is|do|will)[\p{L}\p{N}' ]{1,34}\b(?:come out|release|launch|start|open|close|air|play))\b/iu;

const NOT_YET =
  /(?:(?:has|have|wo)n'?t|not)(?: \w+)? (?:happened|taken place|been played|been held|occurred|come out|been released)|in the future|too early|still (?:years|months|weeks) (?:away|ahead)|hasn'?t been decided/i;

/** Without stock openers and closers, and with at most `mostEmoji` emoji. */
export function polishReply(reply: string, mostEmoji: number): string {
  const spaced = reply.trim().replace(/\n{3,}/g, '\n\n');
  return capEmoji(withoutClosers(withoutOpeners(spaced)), mostEmoji);
}

/** What the brain is told about a reply that can't go out like this; null when it can. */
export function replyProblem(reply: string, input: ReplyCheckInput): string | null {
  const text = plainApostrophes(reply.trim());
  if (!text) return null;
  if (text.length > 24 && input.said.slice(-8).some((said) => textSimilarity(said, text) >= 0.8))
    return "You've already said almost exactly that in this chat. Say something new, or just answer what they wrote last.";
  if (/\b(?:my|your)\s+owner\b/i.test(text))
    return 'Don\'t call them "the owner" or "your owner". Talk to them directly, with "you" or their name.';
  if (/^Now: .*channel: /m.test(text) || /channel: (?:web|slack|call)/i.test(text))
    return "That's the note the app added for you, not something to say. Just reply to them.";
  if (input.heard < 4 && SHARED_HISTORY.test(text))
    return "You've only just started talking. Don't refer to shared history, past chats or time together that you don't have.";
  if (greetsWith(input.vorlName, text))
    return `${input.vorlName} is your own name. Don't address them by it; they're the one you're talking to.`;
  if (!input.working && WORK_CLAIM.test(text))
    return "You said you started or are working on something, but you haven't started any project. Only say that after you really start one with start_task; otherwise just answer.";
  if (input.searching?.possible && !input.searching.done && SEARCH_CLAIM.test(text))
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

/** Whether a reply says that what was asked about hasn't happened yet: a search would find nothing either. */
export function notYetHappened(reply: string): boolean {
  return NOT_YET.test(plainApostrophes(reply));
}

/** How many of their words two texts share, from 0 to 1. */
function textSimilarity(a: string, b: string): number {
  return overlap(wordsOf(a), wordsOf(b));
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

function greetsWith(vorlName: string, text: string): boolean {
  const firstName = vorlName.trim().split(/\s+/)[0] ?? '';
  if (firstName.length < 2) return false;
  const name = `${escapeRegExp(firstName)}(?![\\p{L}\\p{N}])`;
  const greeting = '(?:hi|hey|hello|dear|welcome(?: back)?|thanks|thank you|bye)[,!]?\\s+(?:to )?';
  const welcome = "(?:you'?re (?:very )?)?welcome[^.!?\\n]{0,24},\\s*";
  return new RegExp(`\\b(?:${greeting}|${welcome})${name}`, 'iu').test(text);
}

/** Some brains write curly apostrophes; the patterns here know only the plain one. */
function plainApostrophes(text: string): string {
  return text.replaceAll('’', "'");
}
