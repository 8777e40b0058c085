// Turns what a brain wrote into the file that its name promises.

import { z } from 'zod';
import { utf8ToBytes } from '../../foundation/crypto.ts';
import { decodeText } from '../../foundation/text/decode-text.ts';
import { endingOf, splitExtension } from '../../foundation/text/file-names.ts';
import { attributesOf, tokenizeHtml } from '../../foundation/text/html/html-tokens.ts';
import { decodeEntities } from '../../foundation/text/text.ts';
import { carriesPrivate } from '../../tools/private-words.ts';
import type { ToolContext } from '../../tools/tool.ts';
import { isActiveContent, runsWhenOpened, typeByName, UNKNOWN_TYPE } from '../file-types.ts';
import { ZipReader, ZipTooBig } from '../workbooks/zip-reader.ts';
import { repairCalendar, repairContacts } from './calendars-and-contacts.ts';

export const fileContent = z.string().max(200_000).describe('All that goes in the file; Markdown for a PDF');

export interface MadeFile {
  bytes: Uint8Array;
  /** What the brain should know of it, with a blank in front; or "". */
  remark: string;
}

const leadsAway = (address = 'An address in that file'): string =>
  `${address} could tell its site something private. Leave it out, or link to the site's front page.`;
const BUILT_ADDRESS =
  'A formula there puts an address together from other cells. Write each address out in full, or leave the formula out.';
const HOLDS_SCRIPT =
  'That file would run a script once it is opened. Make it without, or as one .html page that you give as content.';
const TOO_MUCH_PACKED = 'There is too much in that file to look through it. Make several smaller ones.';

/**
 * Stands first in a page, and keeps what is in it there: nothing runs, and nothing is loaded. A frame that lets scripts run
 * wouldn't do: they could still ask for the address of a site that is named after what they tell.
 */
const SEAL = `<!doctype html><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; media-src data:; font-src data:; form-action 'none'; base-uri 'none'">
`;
/** What a sealed page lacks, scripts aside */
const LOADS = /<(?:form|link)\b|<[^<>]*\ssrc(?:set)?\s*=\s*(?!\s*["']?data:)/i;
const JAVASCRIPT = [...'javascript:'].join('[\\t\\r\\n]*');
/** A script, or what could bring one in */
const RUNS = new RegExp(
  `<(?:[\\w-]+:)?(?:script|iframe|object|embed)|[\\s"'/]on\\w+\\s*=|${JAVASCRIPT}|<!(?:ENTITY|ATTLIST)|<\\?xml-stylesheet`,
  'i',
);

/** In a table up to the end of its line, in a workbook whole */
const FORMULA = /(?:^|[,;:\t]) *[=+@-][^\n<]*|" *[=+@-][^"<]*(?:""[^"<]*)*|<(?:\w{1,9}:)?f[ >][^<]*/gm;
/** What loads or opens an address in a table, as programs call it in several languages */
const FETCHING = `WEBSERVICE|WEBDIENST|SERVICEWEB|SERVICIOWEB|SERVIÇOWEB|SERVIZIO\\.WEB|IMPORT(?:XML|DATA|HTML|FEED|RANGE)|IMAGE[NM]?|BILD|IMMAGINE|AFBEELDING|H[IY]PERLINK|HIPERV[IÍ]NCULO|HIPERLIGAÇÃO|LIEN_HYPERTEXTE|COLLEG\\.IPERTESTUALE`;
/** With its address, if that is written out there: `IMAGE("https://…")` */
const FETCHES = new RegExp(`(?:${FETCHING})\\s*\\((?:\\s*"{1,3}[^"]*"{1,3}\\s*[,;)])?`, 'gi');

/** Each of the first is looked at by itself, to name the one that is to blame. */
const MOST_NAMED = 50;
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

/** Said of such a file on the card that asks for it */
export const REACHES_OUT = 'which can tell any site what is in it once you open it';

/** Whether a file runs something or loads more once it is opened: it could tell any site what is in it. */
export function reachesOut(name: string, text: string): boolean {
  const type = typeByName(name);
  const isPage = type === 'text/html';
  return /(?:html|xml)$/.test(type) && (RUNS.test(asRead(text)) || (isPage && LOADS.test(text)));
}

/** A file that nobody looked at before: it tells no site what is in it, or is refused. */
export async function sealed(name: string, made: MadeFile, context: ToolContext): Promise<MadeFile> {
  const type = typeByName(name);
  const isPage = type === 'text/html';
  const written = decodeText(made.bytes);
  // Calendars break their lines anywhere.
  const text = (written ?? (await textsPackedIn(made.bytes))).replace(/\r\n[ \t]/g, '');
  if (!isPage && reachesOut(name, text)) throw new Error(HOLDS_SCRIPT);
  const fetches = /csv|tab-|sheet|excel|octet/.test(type) ? fetchesIn(text) : [];
  if (fetches.some((call) => call.endsWith('('))) throw new Error(BUILT_ADDRESS);
  const links = [...addressesFetched(type, text), ...fetches.flatMap(addressesIn)];
  const leadAway = (some: string[]) => carriesPrivate(context.services.store, { links: some }, context);
  if (leadAway(links))
    throw new Error(leadsAway(links.slice(0, MOST_NAMED).find((link) => leadAway([link]))));
  return isPage ? { ...made, bytes: utf8ToBytes(SEAL + text) } : made;
}

/** Office documents are archives, and can have their pictures elsewhere. */
async function textsPackedIn(bytes: Uint8Array): Promise<string> {
  const archive = new ZipReader(Uint8Array.from(bytes), MOST_UNPACKED_BYTES);
  const texts: (string | null)[] = [];
  for (const name of archive.names) {
    const text = await archive.text(name).catch((error) => {
      if (error instanceof ZipTooBig) throw new Error(TOO_MUCH_PACKED);
      return null;
    });
    const isPage = /html|svg/.test(typeByName(name));
    if (runsWhenOpened(name) || (isPage && RUNS.test(asRead(text ?? ''))))
      throw new Error(`In that file, ${name} would run when they open it. Leave it out.`);
    texts.push(text);
  }
  return texts.join('\n');
}

/** What a program may ask for by itself when it shows such a file, as for a contact's picture. */
export function addressesFetched(type: string, text: string): string[] {
  if (/^text\/(?:plain|csv|tab)/.test(type)) return [];
  const plain = asRead(text).replaceAll('\\', '');
  // Whoever reads Markdown sees its links, but for those in brackets or a tag, or listed at its end.
  const places = type === 'text/markdown' ? (plain.match(/<[^>]*|\]\([^)]*|\]:\s*\S*/g) ?? []) : [plain];
  return [...places.flatMap(addressesIn), ...(isActiveContent(type) ? addressesInTags(text) : [])];
}

/** Without pictures, whose letters can look like an address. */
const asRead = (text: string): string => decodeEntities(text).replace(/;base64,[a-z\d+/=]*/gi, '');

/** In a tag, blanks and line breaks may belong to an address. */
const addressesInTags = (html: string): string[] =>
  tokenizeHtml(html)
    .flatMap((token) => (token.type === 'open' ? [...attributesOf(token).values()] : []))
    .map((value) => value.replace(/[\t\r\n]/g, '').replaceAll('\\', '/'))
    .flatMap((value) => value.match(/^[^,]{0,99}?((?:https?:|\/\/).*)/i)?.[1] ?? [])
    .map((address) => address.replace(/^\/\//, 'https://'));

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
