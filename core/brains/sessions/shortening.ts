// Measuring a transcript, and making it shorter without leaving an entry out.

import { truncateMiddle } from '../../foundation/text/text.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { isMemoryBrief } from '../memory/memory-brief.ts';

export function transcriptSize(entries: TranscriptEntry[]): number {
  return entries.reduce((size, entry) => size + entrySize(entry), 0);
}

/** In characters; pictures don't count. */
export function entrySize(entry: TranscriptEntry): number {
  if (entry.role === 'tool_results')
    return entry.results.reduce((size, { content }) => size + content.length, 0);
  return entry.text.length + (entry.role === 'assistant' ? JSON.stringify(entry.toolCalls).length : 0);
}

/**
 * For one call to a brain, no shorter than needed: first what tools answered is shortened, then what the owner
 * pasted, and the oldest before the newest.
 */
export function shortenedToFit(transcript: TranscriptEntry[], room: number): TranscriptEntry[] {
  let excess = transcriptSize(transcript) - room;
  if (excess <= 0) return transcript;
  const shorten = (text: string) => {
    const short = truncateMiddle(text, Math.max(500, text.length - excess));
    excess -= text.length - short.length;
    return short;
  };
  return transcript
    .map((entry) => (entry.role === 'tool_results' ? shortened(entry, shorten) : entry))
    .map((entry) => (entry.role === 'user' && !isMemoryBrief(entry) ? shortened(entry, shorten) : entry));
}

/** For keeping: a page that was read or a text that was pasted would push out all that was said about it. */
export function inShort(entry: TranscriptEntry, room: number): TranscriptEntry {
  const longest = Math.round(entry.role === 'tool_results' ? room / 8 : room / 2);
  return shortened(entry, (text) => truncateMiddle(text, longest));
}

function shortened(entry: TranscriptEntry, shorten: (text: string) => string): TranscriptEntry {
  if (entry.role === 'tool_results') {
    const results = entry.results.map((result) => ({ ...result, content: shorten(result.content) }));
    return { ...entry, results };
  }
  const text = shorten(entry.text);
  if (text === entry.text) return entry;
  // The provider's own form of a reply still has the long text, so it goes.
  return entry.role === 'assistant'
    ? { role: 'assistant', text, toolCalls: entry.toolCalls }
    : { ...entry, text };
}
