// What a document has an office program start or fetch by itself, besides the addresses that stand in it.

import { wordSet } from '../../foundation/text/text.ts';
import { walkXml } from '../workbooks/xml-events.ts';
import type { ZipReader } from '../workbooks/zip-reader.ts';

/** Tells what the other parts are, whatever they are called. */
const LISTS_PARTS = /\.rels$/i;
/** Any other part could be a program, a template or a query that loads what it needs. */
const PLAIN_PARTS =
  wordSet(`officeDocument core-properties extended-properties custom-properties thumbnail settings webSettings theme styles
  stylesWithEffects fontTable font numbering header footer footnotes endnotes comments commentsExtended people customXml
  customXmlProps image hyperlink worksheet sharedStrings calcChain sheetMetadata drawing vmlDrawing chart chartStyle
  chartColorStyle chartUserShapes table slide slideLayout slideMaster notesSlide notesMaster presProps viewProps tableStyles
  printerSettings`);
/** Two readers could take it for two things. */
const UNCLEAR_PART = /:(?:Type|Target)\s*=|xmlns:[^"'>]*=\s*(?:"[^"]*[\s>]|'[^']*[\s>])/i;
/** The letters of a word, or what no text has */
const HIDES_WORDS = /&(?!(?:amp|quot|apos|lt|gt);)|\0/;
const MACROS = /^(?:Basic|Scripts)\//i;

/** A click on any other could start a program, or open a file. */
const PLAIN_LINK = /^(?:https?:\/\/|mailto:[^?]*$|tel:|#)/i;
/** What is no link is loaded from there by itself, or has Windows sign in to a neighbour's computer. */
const ELSEWHERE = /^(?!data:|#).*:|^[\\/]{2}/is;

/** `{ INCLUDEPICTURE "https://…" }`, which can stand there in pieces */
const FIELD = /<\w+:instrText[^<>]*>[^<]*|\sw:instr=["'][^"']*/g;
const FETCHING_FIELD = /DDE|INCLUDE|QUOTE|DATABASE|AUTOTEXT|HYPERLINK/i;
/** Word asks a database for the names on its letters. */
const MERGES = /<(?:\w+:)?mailMerge[\s/>]/;

export async function startsMore(archive: ZipReader): Promise<boolean> {
  for (const name of archive.names) {
    const text = (await archive.text(name).catch(() => null)) ?? '\0';
    const fields = (text.match(FIELD) ?? []).map((field) => field.replace(/^.*[>"']/s, '')).join('');
    if (MACROS.test(name) || FETCHING_FIELD.test(fields) || MERGES.test(text)) return true;
    const listsParts = LISTS_PARTS.test(name);
    if (listsParts && (HIDES_WORDS.test(text) || UNCLEAR_PART.test(text))) return true;
    if ((listsParts || text.includes('href')) && !(await isPlain(text))) return true;
  }
  return false;
}

async function isPlain(xml: string): Promise<boolean> {
  let isAll = true;
  const open = (name: string, attribute: (name: string) => string) => {
    const isPart = name === 'Relationship';
    const kind = isPart ? attribute('Type').replace(/.*\//, '') : '';
    const address = attribute(isPart ? 'Target' : 'href').trim();
    const isOdd = name === 'a' || kind === 'hyperlink' ? !PLAIN_LINK.test(address) : ELSEWHERE.test(address);
    if ((isPart && !PLAIN_PARTS.has(kind)) || (isOdd && address)) isAll = false;
  };
  await walkXml(xml, { open });
  return isAll;
}
