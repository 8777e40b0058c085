// A small brain copies: the notes that Kelvo put beside the owner's words, its own name in front of what it says, and
// what it was told to do in place of an answer. Kelvo knows its own frame, and takes it out.

import { escapeRegExp } from '../../foundation/text/text.ts';
import { withoutFrames } from '../../foundation/vocabulary/frames.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';

export interface Speaker {
  vorlName: string;
  transcript: TranscriptEntry[];
  /** Whether the owner waits for the answer; else it may be silence. */
  toOwner: boolean;
}

/** What the vorl says in a reply; "" when it says nothing. */
export function ownWords(reply: string, { vorlName, transcript, toOwner }: Speaker): string {
  const words = withoutOwnName(withoutFrame(reply, transcript), vorlName);
  return saysNothing(words, toOwner) ? '' : words;
}

/** A shorter line may stand in a note by chance. */
const SHORTEST_LINE = 12;
const LONGEST_BEGINNING = 40;

/** The reply without what it repeats of Kelvo's own words; "" when they were all that it announced. */
function withoutFrame(reply: string, transcript: TranscriptEntry[]): string {
  const turn = transcript.findLastIndex(({ role }) => role === 'user');
  const lately = transcript.slice(Math.max(0, turn - 4));
  const asked = lately.flatMap((entry) => (entry.role === 'user' ? [entry.text] : [])).join('\n');
  const told = lately
    .flatMap((entry) => (entry.role === 'note' ? entry.text.split('\n') : []))
    .map((line) => line.trim())
    // What stands in a list is knowledge, and may be told.
    .filter((line) => !line.startsWith('- ') && withoutFrames(line, '') === line);
  /** Such a line, its beginning, or one that begins as it does. */
  const isTold = (line: string) =>
    line.length >= SHORTEST_LINE && told.some((whole) => whole.startsWith(line.slice(0, LONGEST_BEGINNING)));
  const lines = withoutFrames(reply, asked).split('\n');
  const text = lines.filter((line) => !isTold(line.trim())).join('\n');
  if (text === reply) return reply;
  return text.trim().endsWith(':') ? '' : text.trim();
}

const PLAY = /\n(?:\*\*)?\p{Lu}[\p{L} ]{0,30}(?:\*\*)?: /u;

/** "Pip: Thanks, Pip!" is "Thanks!" when Pip says it, and not somebody in a play. */
function withoutOwnName(reply: string, vorlName: string): string {
  const first = vorlName.trim().split(/\s+/)[0] ?? '';
  const name = [vorlName.trim(), first]
    .filter((each) => each.length > 1)
    .map(escapeRegExp)
    .join('|');
  if (!name) return reply;
  const label = new RegExp(`^\\s*(?:\\*\\*)?(?:${name}|assistant)(?:\\*\\*)?:(?:\\*\\*)?\\s+`, 'i');
  const greeting = new RegExp(
    `^((?:hi|hey|hello|thanks|thank you|bye)),?\\s+(?:${name})(?=\\s*(?:[.,!?]|$))`,
    'i',
  );
  return (PLAY.test(reply) ? reply : reply.replace(label, '')).replace(greeting, '$1');
}

const SILENCE =
  '(?:no (?:reply|response|answer|message|comment)(?: (?:is )?(?:needed|required|necessary))?|empty(?: (?:reply|response|message))?|' +
  "nothing(?: (?:more |else )?to (?:add|say|report))?|silen(?:ce|t)|(?:stays?|staying|remains?) (?:quiet|silent)|says nothing|i(?:['’]ll| will)? pass|pass(?:es|ed|ing)?)";

const IN_BRACKETS = new RegExp(`^[([{*_]+\\s*${SILENCE}[^\\n()\\[\\]]{0,60}[)\\]}*_]+[.!]?$`, 'i');
const IN_WORDS = new RegExp(`^${SILENCE}(?:\\(\\))?[.!]?$`, 'i');

/** "(No reply needed.)": the brain describes its silence. In plain words it may also be an answer to the owner. */
export function saysNothing(reply: string, toOwner = false): boolean {
  const text = reply.trim();
  return text === '""' || IN_BRACKETS.test(text) || (!toOwner && IN_WORDS.test(text));
}
