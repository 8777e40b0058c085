// What a document has an office program start or fetch by itself, besides the addresses that stand in it.

import { decodeEntities, wordSet } from '../../foundation/text/text.ts';
import { walkXml } from '../workbooks/xml-events.ts';
import { ZipReader } from '../workbooks/zip-reader.ts';

/** Tells what the other parts are, whatever they are called. */
const LISTS_PARTS = /\.rels$/i;
/** Any other part could be a program, a template or a query that loads what it needs. */
const PLAIN_PARTS =
  wordSet(`officeDocument core-properties extended-properties custom-properties thumbnail settings webSettings theme styles
  stylesWithEffects fontTable font numbering header footer footnotes endnotes comments commentsExtended people customXml
  customXmlProps image hyperlink worksheet sharedStrings calcChain sheetMetadata drawing vmlDrawing chart chartStyle
  chartColorStyle chartUserShapes table slide slideLayout slideMaster notesSlide notesMaster presProps viewProps tableStyles
  printerSettings package`);
const PICTURES_AND_THE_LIKE = wordSet('font image printerSettings thumbnail');
/** A workbook behind a chart */
const CHART_DATA = /\/embeddings\/[^/]*\.xlsx$/i;
const MOST_IN_CHART = 5_000_000;
/** All others are XML, as it is looked through here: programs read it in other alphabets, too. */
export const IS_XML = /\.(?:xml|rels|vml)$/i;
const PLAIN_XML = /^(?:$|\s*<(?!\0|\?xml[^>]*encoding\s*=\s*["'](?!utf-8["'])))/i;
/** Two readers could take it for two things. */
const UNCLEAR_PART = /:(?:Type|Target)\s*=|xmlns:[^"'>]*=\s*(?:"[^"]*[\s>]|'[^']*[\s>])/i;
/** The letters of a word, or what no text has */
const HIDES_WORDS = /&(?!(?:amp|quot|apos|lt|gt);)|\0/;
/** What a click may open: no program or file on this computer or a neighbour's, and no letter that is written already */
const LINK = '(?:https?://|mailto:[^?\\s"\']*["\']|tel:|#)';
const IS_LINK = new RegExp(`^${LINK}`, 'i');
/** Where "w:" stands in a pattern, a document may call its own prefix as it likes, or have none. */
const withAnyPrefix = ({ source, flags }: RegExp): RegExp =>
  new RegExp(source.replaceAll('w:', '(?:[^\\s<>/:=]+:)?'), flags);
/** What has a program fetch or start something as soon as the document opens, or at a click */
const STARTS = [
  new RegExp(`<w:a\\s(?:[^<]*\\s)?w:href\\s*=\\s*["'](?!${LINK})`, 'i'),
  // A picture, or whatever else is no link
  /<(?!w:a\s)[^<]*\sw:href\s*=\s*["']\s*(?!data:)(?:\w*(?::|&#)|[\\/](?:[\\/]|&#))/i,
  // From one slide to another
  /\saction\s*=\s*["'](?!["']|ppaction:\/\/(?:hlinks(?:how|ld)jump|media)\b)/i,
  // Its text could hold any of the others.
  /<!\[CDATA\[/,
  // Word asks a database for the names on its letters.
  /<w:mailMerge[\s/>]/,
  /<[^\s<>/]{0,20}dde-?(?:link|source|connection)\b/i,
].map(withAnyPrefix);
const MACROS = /^(?:Basic|Scripts)\//i;

/** `{ PAGE }` can stand there in pieces. The marks for where a field begins and ends part it from others. */
const FIELD = withAnyPrefix(/<w:(?:fldChar|instrText[^<>]*>([^<]*))|\sw:instr\s*=\s*(?:"([^"]*)|'([^']*))/g);
/** Others fetch something, or could put that together. */
const PLAIN_FIELD =
  /^\s*(?:(?:author|createdate|date|filename|form(?:text|checkbox)|index|mergefield|noteref|numpages|page|pageref|ref|savedate|section|sectionpages|seq|styleref|symbol|tc|time|title|toc|xe|hyperlink\s+\\l)\b|=|$)/i;

export async function startsMore(archive: ZipReader): Promise<boolean> {
  for (const name of archive.names) {
    if (CHART_DATA.test(name)) {
      const part = (await archive.bytes(name).catch(() => null)) ?? [];
      const workbook = new ZipReader(Uint8Array.from(part), MOST_IN_CHART);
      if (workbook.names.length === 0 || (await startsMore(workbook))) return true;
      continue;
    }
    const text = (await archive.text(name).catch(() => null)) ?? '\0';
    if (IS_XML.test(name) && !PLAIN_XML.test(text)) return true;
    if (MACROS.test(name) || !hasPlainFields(text) || STARTS.some((each) => each.test(text))) return true;
    if (!LISTS_PARTS.test(name)) continue;
    if (HIDES_WORDS.test(text) || UNCLEAR_PART.test(text) || !(await hasPlainParts(text))) return true;
  }
  return false;
}

const hasPlainFields = (text: string): boolean =>
  Array.from(
    text.matchAll(FIELD),
    ([, piece, one, other = one]) => piece?.replace(/\s/g, ' ') ?? `\n${other ?? ''}\n`,
  )
    .join('')
    .split('\n')
    .every((field) => PLAIN_FIELD.test(decodeEntities(field)));

async function hasPlainParts(list: string): Promise<boolean> {
  let isPlain = true;
  const open = (name: string, attribute: (name: string) => string) => {
    if (name !== 'Relationship') return;
    const kind = attribute('Type').replace(/.*\//, '');
    const target = attribute('Target');
    const isPart =
      /^(?!\/\/)[^:\\]*$/.test(target) &&
      (IS_XML.test(target) || PICTURES_AND_THE_LIKE.has(kind) || CHART_DATA.test(target));
    if (kind === 'hyperlink' ? !IS_LINK.test(`${target}"`) : !isPart || !PLAIN_PARTS.has(kind))
      isPlain = false;
  };
  await walkXml(list, { open });
  return isPlain;
}
