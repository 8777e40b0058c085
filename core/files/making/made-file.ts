// A file that nobody looks at before it goes out: it tells no site what is in it.

import { utf8ToBytes } from '../../foundation/crypto.ts';
import { decodeText } from '../../foundation/text/decode-text.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import { addressesOf, withAddresses } from '../../foundation/text/markdown/plain-links.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import { hearsOnlyOwner } from '../../tools/knows-private.ts';
import {
  foundAddresses,
  isEverybodys,
  isTrusted,
  sitesShown,
  toldBeside,
} from '../../tools/made-up-addresses.ts';
import { withOpenLinks } from '../../tools/open-links.ts';
import { carriesPrivate, namesStranger } from '../../tools/private-words.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import type { DescribeContext, ToolContext } from '../../tools/tool.ts';
import { linksIn, linksMadeOf, withScheme } from '../../tools/web-links.ts';
import { readLately } from '../../tools/what-was-read.ts';
import { codesIn } from '../codes-in-files.ts';
import { typeByName } from '../file-types.ts';
import { sniffType } from '../type-sniffing.ts';
import { ZipReader, ZipTooBig } from '../workbooks/zip-reader.ts';
import {
  addressesFetched,
  asRead,
  BETWEEN_VALUES,
  SCHEMA,
  withoutLanguage,
  withPlainAddresses,
} from './addresses.ts';
import { entriesIn, hasEntries, unfolded, withoutUnseenLines } from './calendars-and-contacts.ts';
import { mayLoad } from './formulas.ts';
import { IS_XML } from './office-files.ts';
import {
  guestsIn,
  IS_MEDIA,
  IS_OFFICE,
  isClosed,
  MOST_UNPACKED_BYTES,
  RICH_TEXT,
  reachesOut,
  TABLE,
} from './once-opened.ts';
import { type Sealed, sealedDrawing, sealedPage, styleAnew } from './pages.ts';
import { hasFarCells, withoutFormulas } from './tables.ts';
import { withoutTags, withoutUnseenText } from './unseen-text.ts';

export interface MadeFile {
  bytes: Uint8Array;
  /** What the brain should know of it, with a blank in front; or "". */
  remark: string;
  /** Where clicks on a PDF lead that was made elsewhere. */
  links?: string[];
}

export const leadsAway = (address = 'An address in that file'): string =>
  `${address} could tell its site something private. Leave it out, or link to the site's front page.`;
const loadsBy = (name: string): string =>
  `A formula there has ${name}, which could load something. Only count, compare and look up, or link with HYPERLINK("https://…").`;
const HOLDS_SCRIPT =
  'That file would run or load something once it is opened. Make it without, or as one .html page that you give as content.';
const HAS_FIELDS =
  'An .rtf file begins with {\\rtf1, and holds no fields, objects, pictures or templates. Make it so, or make a .pdf.';
const INVITES =
  "That would invite or mail somebody whose address they didn't write. Leave out ATTENDEE and ORGANIZER.";
const LINKS_CUT =
  " A link there that you haven't found anywhere leads to its site's front page now. Find it first, or tell them.";
const TAGS_ARE_TEXT =
  ' Tags stand there as "< b>", also in code. To keep them as they are, make a .txt file.';
const FORMULAS_ARE_TEXT = ' Formulas with more than sums stand there as text.';
const REMARKS = new Map([
  ['text/csv', FORMULAS_ARE_TEXT],
  ['text/tab-separated-values', FORMULAS_ARE_TEXT],
  ['text/html', ' Its links write and call only if their words are just that address or number.'],
  ['text/css', ' It loads nothing, so there is no @import in it, and no address.'],
]);
const CALLS =
  'That file has a link that calls or writes to somebody. Leave it out: the number or the address is enough.';
export const PACKED =
  "That file would run something, or can't be looked through. Make a .zip, with no programs or packed files in it.";
const FAR_CELLS =
  'That table has something far away from all else, so they would pass on what they never saw. Make it without big gaps.';
/** A colour is enough, or a field that no program shows. */
const MAY_HIDE =
  'This can hold more than you see, and a code in it may pay or open anything. So think before you pass it on: ';
const UNSEEN_PICTURE =
  "A picture there can't be looked through. Make fewer or smaller ones, and all as PNG or JPEG.";
const TOO_MUCH_PACKED = 'There is too much in that file to look through it. Make several smaller ones.';

/** Nobody looks whether its words name somebody else. */
const WRITES_OR_CALLS = /[="'(]\s*(?:mailto|tel):/i;

/** Programs make links of the addresses in it, and of some words. */
const PROSE = /^text\/(?:plain|markdown)/;
/** In the chat, and so is a PDF that is made from words. */
const SHOWN_WHOLE = /^text\/(?:plain|markdown|csv|tab)|pdf$/;
/** Of what kind a part of an office document is. No program opens that address. */
const KIND = /\s(?:\w+:)?(?:Type|uri)\s*=\s*(?:"[^"<>]*"|'[^'<>]*')/g;
/** So much of a calendar or contacts stands in the chat. */
const MOST_TOLD = 1000;
/** Each of the first is looked at by itself, to name the one that is to blame. */
const MOST_NAMED = 50;
const IS_WORKBOOK = /sheet|excel/;

export const IS_TEXT = /^text\/|[/+](?:json|xml|rtf)$/;

export const cantMake = (name: string) =>
  new Error(`You can't make a .${endingOf(name)} file of that. Make a .pdf, .csv, .md or .txt instead.`);

/** What a card has shown already stays as it is. */
export const shownIn = (text: string, { services, task, approved }: ToolContext, hasCode = true): string =>
  approved ? text : withOpenLinks(services.store, text, task, hasCode);

/** A file that nobody looked at before: it tells no site what is in it, or is refused. The words of a copy are the owner's own. */
export async function sealed(
  name: string,
  made: MadeFile,
  context: ToolContext,
  isCopy = false,
): Promise<MadeFile> {
  const type = typeByName(name);
  const written = made.links ? null : decodeText(made.bytes);
  // An office program opens also a page under such a name, and a browser one with odd signs in it.
  if (written === null ? IS_TEXT.test(type) : IS_OFFICE.test(type)) throw cantMake(name);
  if (IS_MEDIA.test(type) && !IS_TEXT.test(type) && beginsInWords(name, made.bytes)) throw cantMake(name);
  if (await isClosed(name, made.bytes)) throw new Error(PACKED);
  const { text, links } =
    written === null
      ? { text: '', links: await readPacked(type, made.bytes) }
      : isCopy
        ? { text: written, links: [] }
        : textAnew(name, written, context);

  const codes = await codesIn(made.bytes, context.signal).catch((cause) => {
    throw new Error(UNSEEN_PICTURE, { cause });
  });
  const clicked = [...links, ...(made.links ?? [])];
  refuseLeadingAway([...clicked, ...addressesFetched(withPlainAddresses(codes.join('\n')))], context);
  if (codes.length > 0)
    tellQuietly(context, `Codes in ${name} say `, codes.map(collapseSpaces).map(quoted).join(' · '));
  // Nobody reads such a file before it opens, and what it holds stays: it could ring each day with a stranger's words.
  const entries = hasEntries(name) ? entriesIn(text) : '';
  if (entries) tellQuietly(context, `In ${name}: `, quoted(truncate(entries, MOST_TOLD)));
  const isSeen = entries ? entries.length <= MOST_TOLD : SHOWN_WHOLE.test(type) && !made.links;
  if (!isSeen && !hearsOnlyOwner(context.services.store, context, undefined))
    tellQuietly(context, MAY_HIDE, name);
  // Elsewhere each link has its site behind it.
  const sites =
    written === null || type === 'text/html'
      ? [...new Set(clicked.filter((link) => !isEverybodys(link)).map(sitesShown))].filter(Boolean)
      : [];
  if (sites.length > 0) tellQuietly(context, `Links in ${name} lead to `, sites.join(', '));
  if (text === written || written === null) return made;
  return { bytes: utf8ToBytes(text), remark: made.remark + remarkOn(type, written, text) };
}

function refuseLeadingAway(links: string[], context: ToolContext): void {
  const isElsewhere = isMadeUp(context);
  const leadAway = (some: string[]) =>
    carriesPrivate(context.services.store, { links: some }, context) ||
    some.map(withScheme).some(isElsewhere);
  if (leadAway(links))
    throw new Error(leadsAway(links.slice(0, MOST_NAMED).find((link) => leadAway([link]))));
}

/** How a file differs from what was written for it. */
function remarkOn(type: string, written: string, text: string): string {
  if (!PROSE.test(type)) return REMARKS.get(type) ?? '';
  const isCut = addressesOf(written).some((address) => !text.includes(address));
  const hasTags = type === 'text/markdown' && text.split('< ').length > written.split('< ').length;
  return (isCut ? LINKS_CUT : '') + (hasTags ? TAGS_ARE_TEXT : '');
}

/** Whether a vorl may have made up an address of a site that isn't its owner's. */
export function isMadeUp(context: DescribeContext): (link: string) => boolean {
  const { store } = context.services;
  const leadsTo = foundAddresses(store, context.task);
  return (link) => leadsTo(link) !== link && !isTrusted(store, link, context);
}

/** Players take a list of addresses for a song, whatever it is called, and ask for each. */
const beginsInWords = (name: string, bytes: Uint8Array): boolean =>
  !IS_MEDIA.test(sniffType(bytes, name)) && WORDS.test(decodeText(bytes.subarray(0, 7)) ?? '');
/** Some kinds of film and sound begin with their name. */
const WORDS = /^(?!RIFF|FORM|#!AMR)[\t\r\n -~]+$/;

function textAnew(name: string, text: string, context: ToolContext): Sealed {
  const type = typeByName(name);
  const { store } = context.services;
  if (type === 'text/html') {
    const leadsTo = foundAddresses(store, context.task);
    const beside = toldBeside(store, context.task);
    return sealedPage(text, (link, words) => (beside(link, words).length > 0 ? '' : leadsTo(link)));
  }
  if (type === 'application/rtf' && !RICH_TEXT.test(text)) throw new Error(HAS_FIELDS);
  if (reachesOut(name, text)) throw new Error(HOLDS_SCRIPT);
  if (type === 'image/svg+xml') return sealedDrawing(text);
  // One that loads another style, wherever from, lets it read the page.
  if (type === 'text/css') return { text: styleAnew(text), links: [] };
  if (TABLE.test(type)) {
    if (hasFarCells(text)) throw new Error(FAR_CELLS);
    return { text: withoutFormulas(text), links: linksMadeOf(text.replace(BETWEEN_VALUES, ' ')) };
  }
  if (PROSE.test(type)) {
    const leadsTo = foundAddresses(store, context.task);
    const tagged = hearsOnlyOwner(store, context, undefined) ? text : withoutTags(text);
    const shown = type === 'text/plain' ? withAddresses(text, leadsTo, false) : shownIn(tagged, context);
    return { text: withoutUnseenText(shown), links: linksIn(shown.replaceAll('](', ' ')) };
  }
  if (!hasEntries(name)) {
    const shown = text.replace(SCHEMA, '').replace(/<!DOCTYPE[^<>]*>/gi, '');
    return { text: shown, links: addressesFetched(withoutLanguage(shown)) };
  }
  const whole = unfolded(text);
  if (namesStranger(store, { guests: guestsIn(text, name) }, context)) throw new Error(INVITES);
  const reads = readLately(store, context.task);
  const isKnown = (id: string) => reads.some(({ author, text }) => author === 'file' && text.includes(id));
  // Phones make links of whatever looks like an address.
  const shown = whole.replace(/\\n/gi, '\n');
  const links = [...addressesFetched(shown), ...linksMadeOf(shown.replace(BETWEEN_VALUES, ' '))];
  return { text: withoutUnseenLines(withoutUnseenText(whole), isKnown), links };
}

/** Office documents are archives, and can have their pictures elsewhere. A chart brings its own workbook. */
async function readPacked(type: string, bytes: Uint8Array): Promise<string[]> {
  const archive = new ZipReader(Uint8Array.from(bytes), MOST_UNPACKED_BYTES);
  const links: string[] = [];
  for (const name of archive.names) {
    const part = await archive.bytes(name).catch((error) => {
      if (error instanceof ZipTooBig) throw new Error(TOO_MUCH_PACKED);
      return null;
    });
    if (part && IS_WORKBOOK.test(typeByName(name))) links.push(...(await readPacked(typeByName(name), part)));
    if (!part || !IS_XML.test(name)) continue;
    const text = new TextDecoder().decode(part);
    const loading = IS_WORKBOOK.test(type) && mayLoad(text);
    if (loading) throw new Error(loadsBy(loading));
    if (WRITES_OR_CALLS.test(asRead(text))) throw new Error(CALLS);
    links.push(...addressesFetched(withoutLanguage(text).replace(KIND, '')));
  }
  return links;
}
