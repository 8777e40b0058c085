/*
 * Decides from a file's type, name and size how it can be previewed, if at all.
 */
import type { AttachmentRef } from '../../../../core/foundation/vocabulary/message-data.ts';
import { isWorkbook } from '../../../../core/foundation/vocabulary/sheets.ts';

export type PreviewKind = 'sheet' | 'csv' | 'markdown' | 'text';

const LARGEST_TEXT_BYTES = 1_000_000;

/** Tried in this order. */
const TEXT_KINDS: [kind: PreviewKind, type: RegExp, name: RegExp][] = [
  ['csv', /^text\/(?:csv|tab-separated-values)$/, /\.[ct]sv$/i],
  ['markdown', /^text\/markdown$/, /\.(?:md|markdown)$/i],
  ['text', /^(?:text\/plain|application\/json)$/, /\.(?:txt|log|json|text)$/i],
];

/** Null for a file that can only be downloaded. */
export function previewKind(file: AttachmentRef): PreviewKind | null {
  if (isWorkbook(file)) return 'sheet';
  // Workbooks have already returned, so this limit doesn't touch them. Exactly 1,000,000 bytes
  // still passes.
  if (file.bytes > LARGEST_TEXT_BYTES) return null;
  // Either the type or the name is enough: notes.md sent as text/plain matches the markdown entry
  // before the text one is tried.
  return TEXT_KINDS.find(([, type, name]) => type.test(file.type) || name.test(file.name))?.[0] ?? null;
}
