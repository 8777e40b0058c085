// Turns what a brain wrote into the file that its name promises.

import { z } from 'zod';
import { utf8ToBytes } from '../../foundation/crypto.ts';
import { decodeText } from '../../foundation/text/decode-text.ts';
import { endingOf, splitExtension } from '../../foundation/text/file-names.ts';
import { decodeEntities } from '../../foundation/text/text.ts';
import { carriesPrivate } from '../../tools/private-words.ts';
import type { ToolContext } from '../../tools/tool.ts';
import { OWN_FILES } from '../../tools/what-was-read.ts';
import { isActiveContent, runsWhenOpened, typeByName, UNKNOWN_TYPE } from '../file-types.ts';
import { ZipReader, ZipTooBig } from '../workbooks/zip-reader.ts';
import { repairCalendar, repairContacts } from './calendars-and-contacts.ts';

export const fileContent = z.string().max(200_000).describe('All that goes in the file; Markdown for a PDF');

export interface MadeFile {
  bytes: Uint8Array;
  /** What the brain should know of it, with a blank in front; or "". */
  remark: string;
}

const TELLS_WHEN_OPENED =
  'Once it is opened, such a file can tell any site what is in it, and it holds a code or a passage out of something ' +
  'private. Leave that out, make it without scripts, forms, pictures, links and formulas, or make a PDF.';
const BUILT_ADDRESS =
  'A formula there puts an address together from other cells. Write each address out in full, or leave the formula out.';
const TOO_MUCH_PACKED = 'There is too much in that file to look through it. Make several smaller ones.';

/** What lets a page send on the words in it: it runs, or loads something from an address that could hold them. */
const SENDS_ON = [
  /<(?:\w+:)?(?:script|form|iframe|object|embed)\b|javascript:|http-equiv|@import|\\[\da-f]/i,
  /[\s"'/](?:on\w+|srcset|poster|background)\s*=|(?:src\s*=|url\s*\()\s*["']?(?!data:)/i,
  /<(?!(?:\w+:)?a\s)[^<>]*[\s"'/]href\s*=/i,
];

/** In a table up to the end of its line, in a workbook whole */
const FORMULA = /(?:^|[,;:\t]) *[=+@-][^\n<]*|" *[=+@-][^"<]*(?:""[^"<]*)*|<(?:\w{1,9}:)?f[ >][^<]*/gm;
/** With its address, if that is written out there: `IMAGE("https://…")` */
const FETCHES =
  /(?:WEBSERVICE|IMPORT(?:XML|DATA|HTML|FEED|RANGE)|IMAGE|HYPERLINK)\s*\((?:\s*"{1,3}[^"]*"{1,3}\s*[,;)])?/gi;

const MOST_UNPACKED_BYTES = 30_000_000;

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

/** Refuses what would tell others something private as soon as it is opened. */
export async function refuseTelling(name: string, { bytes }: MadeFile, context: ToolContext): Promise<void> {
  const type = typeByName(name);
  // Calendars break their lines anywhere.
  const text = (decodeText(bytes) ?? (await textsPackedIn(bytes))).replace(/\r\n[ \t]/g, '');
  const fetches = /csv|tab-|sheet|excel|octet/.test(type) ? fetchesIn(text) : [];
  if (fetches.some((call) => call.endsWith('('))) throw new Error(BUILT_ADDRESS);
  const sendsOn =
    type.endsWith('javascript') || (isActiveContent(type) && SENDS_ON.some((way) => way.test(text)));
  // The owner's own files may become a web site.
  const anywhere = { ...context, page: 'https://anywhere.invalid/', to: [OWN_FILES] };
  const { store } = context.services;
  const links = [...addressesFetched(type, text), ...fetches.flatMap(addressesIn)];
  if (carriesPrivate(store, { links }, context) || (sendsOn && carriesPrivate(store, { text }, anywhere)))
    throw new Error(TELLS_WHEN_OPENED);
}

/** Office documents are archives, and can have their pictures elsewhere. */
async function textsPackedIn(bytes: Uint8Array): Promise<string> {
  const archive = new ZipReader(Uint8Array.from(bytes), MOST_UNPACKED_BYTES);
  const texts: (string | null)[] = [];
  for (const name of archive.names) {
    if (runsWhenOpened(name))
      throw new Error(`In that file, ${name} would run when they open it. Leave it out.`);
    const text = archive.text(name).catch((error) => {
      if (error instanceof ZipTooBig) throw new Error(TOO_MUCH_PACKED);
      return null;
    });
    texts.push(await text);
  }
  return texts.join('\n');
}

/** What a program may ask for by itself when it shows such a file, as for a contact's picture. */
export function addressesFetched(type: string, text: string): string[] {
  if (/^text\/(?:plain|csv|tab)/.test(type)) return [];
  const plain = decodeEntities(text).replaceAll('\\', '');
  // Whoever reads Markdown sees its links, but for those in brackets or a tag, or listed at its end.
  const places = type === 'text/markdown' ? (plain.match(/<[^>]*|\]\([^)]*|\]:\s*\S*/g) ?? []) : [plain];
  return places.flatMap(addressesIn);
}

const addressesIn = (text: string): string[] =>
  (text.match(/(?:https?:)?\/\/[^\s"'<>]+/gi) ?? []).map((address) => address.replace(/^\/\//, 'https://'));

const fetchesIn = (table: string): string[] =>
  decodeEntities((table.match(FORMULA) ?? []).join('\n')).match(FETCHES) ?? [];

async function pdfFile(name: string, markdown: string): Promise<MadeFile> {
  if (!markdown.trim()) throw new Error('A PDF needs something to say.');
  const { writePdf } = await import('./pdf-writer.ts');
  const { bytes, lacking } = await writePdf(splitExtension(name).stem, markdown);
  const shown = lacking.slice(0, 30).join(' ');
  return { bytes, remark: shown && ` The PDF's font lacks these characters, which show as boxes: ${shown}` };
}
