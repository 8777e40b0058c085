// Measuring a transcript, and making it shorter without leaving an entry out.

import { truncateMiddle } from '../../foundation/text/text.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';

export function transcriptSize(entries: TranscriptEntry[]): number {
  return entries.reduce((size, entry) => size + entrySize(entry), 0);
}

/** In characters; pictures don't count. */
export function entrySize(entry: TranscriptEntry): number {
  if (entry.role === 'tool_results')
    return entry.results.reduce((size, { content }) => size + content.length, 0);
  return entry.text.length + (entry.role === 'assistant' ? JSON.stringify(entry.toolCalls).length : 0);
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
