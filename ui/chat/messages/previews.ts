// Any message in one line.

import {
  attachmentPreview,
  documentRef,
  filesLine,
  readFiles,
} from '../../../core/foundation/message-data.ts';
import type { Message } from '../../../core/foundation/records.ts';
import { collapseSpaces } from '../../../core/foundation/text.ts';
import { cleanSnippet, type FlagEntry, readFlags } from './flags.ts';
import { nonBlankText } from './values.ts';

/**
 * Three fields are enough, so a caller can pass a bare object instead of a whole record.
 */
type Previewed = Pick<Message, 'kind' | 'text' | 'data'>;

/** For the chat list, notifications and a pet's bubble. */
export function chatPreview(message: Previewed): string {
  const text = collapseSpaces(message.text);
  // The files' line wins over the text: "Here" with three files reads "Files: a.txt and 2 more".
  if (message.kind === 'file') return filesLine(readFiles(message)) ?? (text || 'File');
  if (message.kind === 'flag') return flagsLine(message);
  // Attachments are described only when there is no text, and if there are none either, the label
  // is used with an empty text.
  return (text ? null : attachmentPreview(message.data)) ?? labelled(message, text);
}

function labelled(message: Previewed, text: string): string {
  switch (message.kind) {
    case 'task':
      return `Started: ${text}`;
    case 'result': {
      const document = documentRef(message);
      // The document's title comes first, then the stored title, then the text itself.
      return document ? `Document: ${document.title}` : `Done: ${nonBlankText(message.data.title) ?? text}`;
    }
    case 'approval':
      return `Needs your OK: ${text}`;
    case 'question':
      return `Question: ${text}`;
    case 'suggestion':
      return `Idea: ${text}`;
    default:
      return text;
  }
}

function flagsLine(message: Previewed): string {
  const { digest, entries, text } = readFlags(message);
  if (digest) {
    const { looked, flagged, skipped } = digest;
    // A digest's own words replace the counts.
    if (text) return text;
    if (looked === 1) return `I looked at 1 message and ${flagged > 0 ? 'flagged' : 'skipped'} it.`;
    return `I looked at ${looked} messages: ${flagged} flagged, ${skipped} skipped`;
  }
  const [entry] = entries;
  if (!entry) return 'Flagged a message';
  // Two entries are only counted; a single one is described, as in "an email from Ada".
  return `Flagged: ${entries.length > 1 ? `${entries.length} messages` : flaggedThing(entry)}`;
}

const FLAGGED_THINGS = { email: 'an email', whatsapp: 'a WhatsApp message', other: 'a message' };

function flaggedThing({ kind, from }: FlagEntry): string {
  return FLAGGED_THINGS[kind] + (from ? ` from ${cleanSnippet(from, 40)}` : '');
}
