// Turns what a brain wrote into the file that its name promises.

import { z } from 'zod';
import { utf8ToBytes } from '../../foundation/crypto.ts';
import { decodeText } from '../../foundation/text/decode-text.ts';
import { endingOf, splitExtension } from '../../foundation/text/file-names.ts';
import type { ToolContext } from '../../tools/tool.ts';
import { carriesPrivate, OWN_FILES } from '../../tools/what-was-read.ts';
import { isActiveContent, typeByName, UNKNOWN_TYPE } from '../file-types.ts';
import { repairCalendar, repairContacts } from './calendars-and-contacts.ts';

export const fileContent = z.string().max(200_000).describe('All that goes in the file; Markdown for a PDF');

export interface MadeFile {
  bytes: Uint8Array;
  /** What the brain should know of it, with a blank in front; or "". */
  remark: string;
}

const TELLS_WHEN_OPENED =
  'Opened in a browser, such a file can tell any site what is in it, and it holds a code or a passage out of something ' +
  'private. Leave that out, make it without scripts and forms, or make a PDF.';

/** What lets a page send on the words in it. */
const SENDS_ON = /<(?:\w+:)?(?:script|form|iframe|object|embed)\b|[\s"'/]on\w+\s*=|javascript:/i;

const REPAIRS = new Map([
  ['ics', repairCalendar],
  ['vcf', repairContacts],
]);

/** Refuses a name like "plan.docx": no program would open words saved under it. */
export async function textFile(name: string, content: string): Promise<MadeFile> {
  const ending = endingOf(name);
  if (ending === 'pdf') return pdfFile(name, content);
  const type = typeByName(name);
  if (type !== UNKNOWN_TYPE && !/^text\/|[/+](?:json|xml|rtf)$/.test(type)) {
    throw new Error(`You can't make a .${ending} file. Make a .pdf, .csv, .md or .txt instead.`);
  }
  return { bytes: utf8ToBytes(REPAIRS.get(ending)?.(content) ?? content), remark: '' };
}

/** Refuses a page with scripts that holds what was read in private. */
export function refuseTelling(name: string, { bytes }: MadeFile, context: ToolContext): void {
  const type = typeByName(name);
  if (!isActiveContent(type)) return;
  const { store } = context.services;
  const text = decodeText(bytes) ?? '';
  // The owner's own files may become a web site.
  const anywhere = { ...context, page: 'https://anywhere.invalid/', to: [OWN_FILES] };
  const sendsOn = type.endsWith('javascript') || SENDS_ON.test(text);
  if (carriesPrivate(store, { text }, context) || (sendsOn && carriesPrivate(store, { text }, anywhere)))
    throw new Error(TELLS_WHEN_OPENED);
}

async function pdfFile(name: string, markdown: string): Promise<MadeFile> {
  if (!markdown.trim()) throw new Error('A PDF needs something to say.');
  const { writePdf } = await import('./pdf-writer.ts');
  const { bytes, lacking } = await writePdf(splitExtension(name).stem, markdown);
  const shown = lacking.slice(0, 30).join(' ');
  return { bytes, remark: shown && ` The PDF's font lacks these characters, which show as boxes: ${shown}` };
}
