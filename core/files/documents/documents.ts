// The finished work that projects hand in.

import type { Store } from '../../foundation/storage/store.ts';
import { isRecord, writtenJson } from '../../foundation/text/json.ts';
import { hasStructure, openingWords, plainText } from '../../foundation/text/markdown/markdown-text.ts';
import { firstChars, truncate } from '../../foundation/text/text.ts';
import { wordCount } from '../../foundation/text/word-count.ts';
import type { DocumentRef } from '../../foundation/vocabulary/message-data.ts';
import type { Document, Task } from '../../foundation/vocabulary/records.ts';
import type { ToolName } from '../../tools/tool-names.ts';

export const HAND_IN = 'hand_in' satisfies ToolName;

/** In characters, but for the number of sources. */
export const DOCUMENT_LIMITS = {
  title: 120,
  summary: 600,
  body: 60_000,
  sources: 20,
  sourceTitle: 200,
} as const;

const SUMMARY_CHARS = 280;
const NOTE_CHARS = 600;
const SHORTENED_NOTE_CHARS = 400;

/** What a message carries of a document. */
export function documentRefOf({ id, title, summary, body }: Document): Required<DocumentRef> {
  return { id, title, summary, words: wordCount(body) };
}

/** Whether the project's result is a document, rather than a message or nothing. */
export function producesDocument(store: Store, task: Task): boolean {
  if (task.parentId || task.origin === 'vorl' || task.origin === 'proactive' || task.mode === 'background') {
    return false;
  }
  const routine = task.origin === 'routine' && task.originRef ? store.getRoutine(task.originRef) : null;
  return routine?.notify ?? true;
}

export function titleFrom(text: string, fallback: string): string {
  return truncate(plainText(text) || fallback, DOCUMENT_LIMITS.title);
}

export function summaryFrom(body: string): string {
  return shortened(openingWords(body), SUMMARY_CHARS);
}

/** The project's last words as a short message; the work itself is in the document. */
export function noteFrom(text: string): string {
  const note = text.trim();
  return isNote(note) ? note : shortened(openingWords(note), SHORTENED_NOTE_CHARS);
}

export const isNote = (text: string): boolean => text.length <= NOTE_CHARS && !hasStructure(text);

/** The work itself, where a brain wrote the whole document out as JSON that nobody asked for, with title and body. */
export function bodyIn(text: string, { goal, ownerRequest }: Task): string {
  if (/\bjson\b/i.test(`${goal} ${ownerRequest}`)) return text;
  const [, json = ''] = /^[^{]{0,200}(\{.*\})[^}]{0,200}$/s.exec(text) ?? [];
  const document = writtenJson(json);
  const isDocument = isRecord(document) && typeof document.title === 'string';
  return isDocument && typeof document.body === 'string' && document.body.trim() ? document.body : text;
}

/** The longest: a later one often only says that the work is done. */
export function bestDraft(drafts: string[]): string {
  return drafts.reduce((best, draft) => (draft.length > best.length ? draft : best), '');
}

/** Ends with a whole sentence, or else with a whole word, where one ends in the second half of the room. */
function shortened(text: string, room: number): string {
  if (text.length <= room) return text;
  const start = firstChars(text, room);
  const sentences = start.match(/^.*[.!?](?=\s)/s)?.[0] ?? '';
  if (sentences.length > room / 2) return sentences;
  const end = start.lastIndexOf(' ');
  return `${firstChars(start, end > room / 2 ? end : room - 1)}…`;
}
