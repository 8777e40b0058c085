// The addresses in a file, and which of them a program asks for by itself as soon as it shows that.

import { endingOf } from '../../foundation/text/file-names.ts';
import { decodeEntities } from '../../foundation/text/text.ts';
import { linksIn, withScheme } from '../../tools/web-links.ts';
import { hasEntries, unfolded } from './calendars-and-contacts.ts';
import { withPlainLetters } from './pages.ts';

/** Which language XML is in. No program opens that address, but some load the schema. */
const LANGUAGE = /\sxmlns(?::[\w-]+)?\s*=\s*(?:"[^"<>]*"|'[^'<>]*')/g;
export const SCHEMA = /\s(?:[\w-]+:)?(?:noNamespaceS|s)chemaLocation\s*=\s*(?:"[^"<>]*"|'[^'<>]*')/g;
/** Cells, or what a line of a calendar or a contact is called */
export const BETWEEN_VALUES = /[,;\t]|^[\w.-]+:/gm;

/** "https://www.tea.example" for "www.tea.example", as who shows a PDF understands it */
export const withPlainAddresses = (text: string): string =>
  text.replace(/(?<![\w@./-])www\./gi, 'https://www.');

/** What a program may ask for by itself when it shows such a file, as for a contact's picture. */
export function addressesFetched(text: string): string[] {
  // "\\\\evil.example\\songs" is a folder on that site.
  const plain = asRead(text)
    .replace(
      /(?<!\\)\\{2,}[^\s\\/]+\.[^\s<>"']*/g,
      (folder) => `//${folder.replace(/^\\+/, '').replace(/\\+/g, '/')}`,
    )
    .replaceAll('\\', '');
  return [...webAddressesIn(plain), ...addressesInValues(text)];
}

/** Without pictures, whose letters can look like an address. */
export const asRead = (text: string): string => decodeEntities(text).replace(/;base64,[a-z\d+/=]*/gi, '');

/** As values of a tag's attributes, where blanks and line breaks may belong to an address. */
const addressesInValues = (text: string): string[] =>
  Array.from(text.matchAll(/=(?=\s*(?:"([^"]*)|'([^']*)|([^\s>]{0,300})))/g), ([, one, other, bare]) =>
    decodeEntities(one ?? other ?? bare ?? '')
      .replace(/[\t\r\n]/g, '')
      .replaceAll('\\', '/')
      .trim(),
  )
    .filter((value) => /^(?:https?:|\/\/)/i.test(value))
    .map(inFull);

/** Not in "-//Kelvo//EN", which names who made a calendar. */
const webAddressesIn = (text: string): string[] =>
  (text.match(/(?:https?:|(?<![\w-]))\/\/[^\s"'<>]+/gi) ?? []).map(inFull);

/** "//evil.example/" */
const inFull = (address: string): string => withScheme(address.replace(/^\/\//, ''));

/** No program opens these addresses. */
export const withoutLanguage = (text: string): string => text.replace(SCHEMA, '').replace(LANGUAGE, '');

/** A picture of the web hears when it is seen. A style or a base hears much more, also from a site's front page. */
export function addressesLoaded(text: string, name: string): string[] {
  const ending = endingOf(name);
  if (/^(?:txt|csv|tsv|tab)$/.test(ending)) return [];
  const written = withoutLanguage(text);
  const plain = `${written}\n${asStyle(written)}`;
  if (ending === 'css') return addressesFetched(plain);
  const parts = hasEntries(name)
    ? unfolded(text)
        .split(/\r?\n/)
        .filter((line) => ENTRY_LOADS.test(line.split(':', 1).join()))
    : [...(plain.match(TAGS) ?? []), ...picturesIn(plain)];
  return addressesFetched(parts.join('\n'));
}
/** All but a link's, with what stands behind them; "<https://tea.example>" is a link, too. */
const TAGS = /<(?!\/|a[\s>]|https?:\/\/[^\s<>"'`=(]*>)[^<]*/gi;
const ENTRY_LOADS = /PHOTO|LOGO|SOUND|KEY|ATTACH|IMAGE/i;
/** "![Rose](https://roses.example/rose.png" */
const picturesIn = (markdown: string): string[] =>
  markdown
    .split('![')
    .slice(1)
    .flatMap((part) => /\]\([^)]*/.exec(part) ?? []);

/** Where a file takes on styles or drawings that lie beside it. They may be anybody's, and load more. */
export const filesLoaded = (text: string): string[] =>
  (asStyle(asRead(text)).match(TAKES_ON) ?? []).filter(
    (part) => !/href\s*=\s*["']?#/i.test(part) && addressesFetched(part).length === 0,
  );
const TAKES_ON = /@import[^;{}<]{0,200}|<(?:[\w-]+:)?(?:link|use|base)\s[^<>]{0,500}/gi;

/** As a browser reads what stands in a style: "@im<!-- -->port" */
const asStyle = (text: string): string =>
  withPlainLetters(
    text
      .replace(/<!\[CDATA\[|\]\]>/g, '')
      .split('<!--')
      .map((part, at) => (at === 0 ? part : part.replace(/^.*?-->/s, '')))
      .join(''),
  );

/** All that somebody could click on, also an address that goes on in the next line */
export function linksWritten(text: string, name: string): string[] {
  const plain = hasEntries(name) ? unfolded(text) : withoutLanguage(text);
  const parted = plain.replace(IS_PROSE.test(name) ? /\]\(/g : BETWEEN_VALUES, ' ');
  return [...linksIn(parted).map(withScheme), ...addressesInValues(plain)];
}
const IS_PROSE = /\.(?:md|markdown|txt|pdf)$/i;
