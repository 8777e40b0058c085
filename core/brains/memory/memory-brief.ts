// The memory brief: the first entry of a chat whose older part was left out, with what the vorl must still know.

import { shownText } from '../../foundation/text/markdown/shown-text.ts';
import { withoutPasted } from '../../foundation/text/pasted.ts';
import { collapseSpaces, firstChars, lastChars, truncate } from '../../foundation/text/text.ts';
import { withoutFrames } from '../../foundation/vocabulary/frames.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';

export interface ChatMemory {
  /** What stays true over weeks. */
  longTerm: string;
  /** What has been going on lately. */
  recent: string;
}

const EMPTY_MEMORY: ChatMemory = { longTerm: '', recent: '' };

const LONG_TERM_HEADING = 'What you know about them (long-term):';
export const NOTES_HEADING = 'What they like (your saved notes):';
const RECENT_HEADING = "What's been going on lately:";
/** Starts the cut lines inside the recent part. */
const CUT_HEADING = 'Earlier in this chat, in brief:';
/** Starts the summary of a compacted project. */
export const WORK_SUMMARY_HEADING = 'Summary of the work so far (earlier context was compacted):';
const SHORTENED_FOOTER =
  '(Older messages were shortened to keep replies quick. When one matters again, it comes back as a note.)';

/** Any of these ends a section when a brief is read back. */
const BRIEF_HEADINGS = [
  LONG_TERM_HEADING,
  NOTES_HEADING,
  RECENT_HEADING,
  WORK_SUMMARY_HEADING,
  SHORTENED_FOOTER,
];

export function memoryBrief(intro: string, { longTerm, recent }: ChatMemory, notes = ''): string {
  return [
    intro,
    longTerm && `${LONG_TERM_HEADING}\n${longTerm}`,
    notes && `${NOTES_HEADING}\n${notes}`,
    `${RECENT_HEADING}\n${recent || '(nothing yet)'}`,
    SHORTENED_FOOTER,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The memory that an entry carries, or null when it is no brief. */
export function memoryBriefOf(entry: TranscriptEntry | undefined): ChatMemory | null {
  if (entry?.role !== 'user') return null;
  const recent = sectionOf(entry.text, RECENT_HEADING);
  if (recent !== null) return { longTerm: sectionOf(entry.text, LONG_TERM_HEADING) ?? '', recent };
  const work = sectionOf(entry.text, WORK_SUMMARY_HEADING);
  return work === null ? null : { longTerm: '', recent: work };
}

export function isMemoryBrief(entry: TranscriptEntry): boolean {
  return memoryBriefOf(entry) !== null;
}

/** Whether the memory still holds lines that were only cut short, and that the memory keeper hasn't seen yet. */
export function isCutBrief(memory: ChatMemory | null): boolean {
  return memory?.recent.includes(CUT_HEADING) ?? false;
}

/** The memory as it stays until more is left out: the keeper was asked, and had nothing better to say. */
export function settled({ longTerm, recent }: ChatMemory): ChatMemory {
  return { longTerm, recent: recent.replaceAll(`${CUT_HEADING}\n`, '') };
}

export function isBriefHeading(line: string): boolean {
  return line === CUT_HEADING || BRIEF_HEADINGS.includes(line);
}

/** A new memory made without a brain: one short line for each message that is left out. */
export function cutBrief(memory: ChatMemory | null, cut: TranscriptEntry[], room: number): ChatMemory {
  const { longTerm, recent } = memory ?? EMPTY_MEMORY;
  const lines = cutLines(cut, Math.max(160, Math.round(room * 0.6))).join('\n');
  if (!lines) return { longTerm, recent: keepTail(recent, room) };

  const before = keepTail(recent, Math.max(0, room - lines.length - CUT_HEADING.length - 2));
  const heading = before.includes(CUT_HEADING) ? '' : CUT_HEADING;
  return { longTerm, recent: [before, heading, lines].filter(Boolean).join('\n') };
}

/** A tag, or what stands behind the site in an address: nobody reads that. */
const UNSEEN = /<!--.*?(?:-->|$)|<\/?[a-z][^>]*>|(?<=https?:\/\/[^\s/?#()<>]+)[/?#][^\s<>]*/gis;

/** What a vorl said as its owner saw it. Anything else could be a stranger's wish, and would stay for good. */
export const asSeen = (text: string): string => shownText(text).replace(UNSEEN, '').trim();

/** What an owner wrote themselves: others named the file that they send. */
export const ownersPart = (text: string): string => withoutFrames(withoutPasted(text), '').trim();

/** The newest messages that fit, one line each, oldest first. */
export function cutLines(entries: TranscriptEntry[], budget: number): string[] {
  const lines: string[] = [];
  let size = CUT_HEADING.length;
  for (const entry of entries.toReversed()) {
    if ((entry.role !== 'user' && entry.role !== 'assistant') || isMemoryBrief(entry)) continue;
    const said = entry.role === 'assistant' ? asSeen(entry.text) : ownersPart(entry.text);
    const text = truncate(collapseSpaces(said), 140);
    if (!text) continue;
    const line = `- ${entry.role === 'assistant' ? 'You: ' : entry.fromVorl ? '' : 'Them: '}${text}`;
    size += line.length + 1;
    if (size > budget) break;
    lines.unshift(line);
  }
  return lines;
}

/** The end of a text, from a new line on where one begins early enough. */
export function keepTail(text: string, room: number): string {
  if (text.length <= room) return text;
  if (room <= 1) return '';
  const tail = lastChars(text, room - 1);
  const lineEnd = tail.indexOf('\n');
  return `…${lineEnd < room * 0.4 ? tail.slice(lineEnd + 1) : tail}`;
}

/** The start of a text, up to the end of a sentence or line where one is near enough. */
export function cutAtSentence(text: string, room: number): string {
  const whole = text.trim();
  if (whole.length <= room) return whole;
  const start = firstChars(whole, room);
  const end = Math.max(...['\n', '. ', '! '].map((mark) => start.lastIndexOf(mark)));
  return `${(end > room * 0.6 ? start.slice(0, end + 1) : start).trimEnd()}…`;
}

/** What stands under a heading, up to the next one; null without the heading. */
function sectionOf(text: string, heading: string): string | null {
  // A letter may be quoted there that has the like.
  const at = text.indexOf(`\n\n${heading}\n`);
  if (at < 0) return null;
  const rest = text.slice(at + heading.length + 3);
  const ends = BRIEF_HEADINGS.map((other) => rest.indexOf(`\n\n${other}`)).filter((end) => end >= 0);
  return rest.slice(0, Math.min(rest.length, ...ends)).trim();
}
