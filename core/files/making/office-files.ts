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
const UNCLEAR_TYPE = /:Type\s*=|xmlns:[^"'>]*=\s*(?:"[^"]*[\s>]|'[^']*[\s>])/i;
/** The letters of a word, or what no text has */
const HIDES_WORDS = /&(?!(?:amp|quot|apos|lt|gt);)|\0/;
/** What has a program fetch or start something as soon as the document opens */
const STARTS = [
  // On this computer or a neighbour's, to whom it would sign in
  /(?:Target|href)\s*=\s*["']\s*(?:file:|macro:|vnd\.sun|[\\/]{2})/i,
  // A picture, or whatever else is no link
  /<(?!(?:\w+:)?a\s)[^<]*\s(?:\w+:)?href\s*=\s*["']\s*(?!data:)\w*(?::|&#)/i,
  // Word asks a database for the names on its letters.
  /<(?:\w+:)?mailMerge[\s/>]/,
];
const MACROS = /^(?:Basic|Scripts)\//i;

/** `{ INCLUDEPICTURE "https://…" }`, which can stand there in pieces */
const FIELD = /<\w+:instrText[^<>]*>[^<]*|\sw:instr=["'][^"']*/g;
const FETCHING_FIELD = /DDE|INCLUDE|QUOTE|DATABASE|AUTOTEXT/i;

export async function startsMore(archive: ZipReader): Promise<boolean> {
  for (const name of archive.names) {
    const text = (await archive.text(name).catch(() => null)) ?? '\0';
    const fields = (text.match(FIELD) ?? []).map((field) => field.replace(/^.*[>"']/s, '')).join('');
    if (MACROS.test(name) || FETCHING_FIELD.test(fields) || STARTS.some((each) => each.test(text)))
      return true;
    if (!LISTS_PARTS.test(name)) continue;
    if (HIDES_WORDS.test(text) || UNCLEAR_TYPE.test(text) || !(await hasPlainParts(text))) return true;
  }
  return false;
}

async function hasPlainParts(list: string): Promise<boolean> {
  let isPlain = true;
  const open = (name: string, attribute: (name: string) => string) => {
    const kind = attribute('Type').replace(/.*\//, '');
    const isFetched = kind !== 'hyperlink' && attribute('Target').includes(':');
    if (name === 'Relationship' && (isFetched || !PLAIN_PARTS.has(kind))) isPlain = false;
  };
  await walkXml(list, { open });
  return isPlain;
}
