// Finds in a text what money, a call or a click could reach, however it is written.

import { DATES, PRICES } from '../foundation/text/codes.ts';
import { withPlainDigits } from '../foundation/text/digits-read.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { linksIn } from './web-links.ts';

/** An IBAN, a wallet or a random key of a payment service. What has fewer than 15 signs is a parcel's number. */
const ACCOUNT =
  /(?<![A-Z\d])(?=(?:[ .-]?[A-Z\d]){15})[A-Z]{2} ?\d\d(?:[ .-]?[A-Z\d]{2,4}){3,8}(?:[ .-]?\d)?(?![A-Z\d])|(?<![a-z])[a-z]{2}\d\d[a-z]{0,4}\d{11,30}(?![a-z\d])|(?<![A-Za-z\d])(?=[a-z]+\d|\d+[a-z])[A-Za-z\d]{4}(?: [A-Za-z\d]{4}){3,}(?: [A-Za-z\d]{1,3})?(?![A-Za-z\d])|(?<![\w/=.&%-])(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z\d]{25,}(?![\w/])|(?<![\w/=.&%-])[\dA-Fa-f]{8}(?:-[\dA-Fa-f]{4}){3}-[\dA-Fa-f]{12}(?![\w/])/g;
/** "Bankgiro 123-4567", "12345 on MobilePay": too short to be known by themselves */
const SERVICE = '(?<!\\p{L})(?:bankgiro|plusgiro|[bp]g|mobilepay|vipps|swish|till|pay ?bill)(?!\\p{L})';
const SHORT = '(?<!\\d[ -]?)\\d(?:[ -]?\\d){4,6}(?![ -]?\\d)';
const SHORT_ACCOUNT = new RegExp(
  `${SERVICE}[^\\d\\n]{0,20}${SHORT}|${SHORT}(?=[^\\d\\n]{1,15}${SERVICE})`,
  'giu',
);
/** "1914 – 1918", but "2010 2020" is a phone's number in Denmark. */
const YEARS = /(?<!\d[ .-]?)(?:1\d|20)\d\d ?[/‐-―-] ?(?:1\d|20)\d\d(?![ .-]?\d)/g;
/** "2026-10-12", "12.10.2026", "12 October 2026", "10.00 – 18.00" */
const MOMENTS =
  /(?<!\d)(?:19|20)\d\d([-/.])[01]?\d\1[0-3]?\d(?!-?\d)|(?<!\d)[0-3]?\d([-/.])[0-3]?\d\2(?:1[5-9]|20)\d\d(?!\d)|(?<!\d)\d\d?\.? (?:de )?\p{L}{3,10}\.?,? (?:de )?20\d\d(?!\d)|(?<!\d[ .-]?)[0-2]?\d\.[0-5]\d[ -]{1,3}[0-2]?\d\.[0-5]\d(?![ .-]?\d)/gu;
const BOOK = /(?<!\p{L})ISBN(?:-13)?:? ?97[89](?:[ -]?\d){10}(?![ -]?\d)/giu;
/** Nobody knows all forms of references and phone numbers. */
const NUMBER =
  /(?<![\p{L}\d_])(?:\+?\d(?:[ ()/.–-]{0,2}\d){7}(?:[ /.–-]?\d)*|0\d{2,4}(?:[:$]\d{2,4}){2,4}(?![:\d]))/gu;
/** An account or a number as "912, 345, 678", "912, then 345, then 678", or over the rows of a table */
const PARTED =
  /(?<![A-Z\d])(?:[A-Z]{2}(?=\d\d[^\p{L}\d]))?\d(?:(?:[^\p{L}\d]{0,20}|(?<=\d\d)\D{0,12}(?=\d\d))\d){7,}/gu;
const HANDLE = /(?<![\w.-])(?:[^\s@<>"'“”„«»(),;:=/[\]\\|*]{0,60}@[\w.-]{2,}\w|\$[a-z][\w-]+\w)/gi;
/** "1-800-GET-HELP", "0800 FLOWERS" */
const IN_LETTERS =
  /(?<![\p{L}\d-])(?:(?:\+?1[ -]?[89]\d\d|0[89]00|1[38]00)[ -]|[89]\d\d-)(?=[A-Z\d-]*[A-Z]{3})[A-Z\d-]{5,12}(?![\p{L}\d-])/gu;
/** Parts what stands before it from what stands behind it. */
export const GAP = 'x'.repeat(13);
/** So many signs at an end, and it is the same. */
const TELLING = 8;

export interface Payee {
  written: string;
  /** A number is of a phone or a payment, an address also a name at a payment service. */
  kind: 'account' | 'number' | 'address';
  /** Its digits, an account without its blanks, or an address as it is read. */
  sign: string;
}

export type Sought = Pick<Payee, 'kind' | 'sign'>;

export const endingOf = ({ kind, sign }: Sought): string => (kind === 'number' ? sign.slice(-TELLING) : sign);

/** What a text has of them. */
export interface Marks {
  /** Of its accounts and numbers */
  signs: string[];
  words: string;
}

export function payeesIn(written: string): Payee[] {
  const text = withSigns(written);
  const opened = withOpenedLinks(text);
  const withoutIds = (link: string) => link.replace(/(?<=[/=-])[1-9]\d{6,}(?! ?\d)/g, '');
  let rest = asRead(
    withOpenedLinks(text, withoutIds).replace(YEARS, (years) => (isForward(years) ? GAP : years)),
  );
  const take = (...forms: RegExp[]) =>
    forms.flatMap((form) => {
      const found = rest.match(form) ?? [];
      rest = rest.replace(form, GAP);
      return found;
    });
  take(BOOK);
  const accounts = take(ACCOUNT);
  const inLetters = take(IN_LETTERS);
  take(MOMENTS);
  const short = take(SHORT_ACCOUNT);
  const numbers = take(NUMBER);
  take(/https?:\S+/g, PRICES, DATES);
  const parted = take(PARTED).map((run) =>
    run.replace(/(?<=\d)\D+/g, (gap) => (/^\D/.test(run) ? ' ' : gap === ',' ? gap : ', ')),
  );
  const addresses = [...linksIn(text.replaceAll('](', '] (')), ...(opened.match(HANDLE) ?? [])];
  return [
    ...inLetters.map((written) => ({
      written,
      kind: 'number' as const,
      sign: written.replace(/[^A-Z\d]/g, ''),
    })),
    ...short.map((written) => ({ written, kind: 'account' as const, sign: written.replace(/\D/g, '') })),
    ...[...new Set([...accounts, ...numbers, ...parted, ...addresses])].map(payeeOf),
    // "Begin with https://"
  ].filter(({ sign }) => sign !== '');
}

/** "1800-1234" is a number. */
const isForward = (years: string): boolean => years.slice(0, 4) < years.slice(-4);

/** Also an address can say "call 0900 555 1234". In "…/thread/312345678" that is none. */
const withOpenedLinks = (text: string, read = (link: string) => link): string =>
  text.replace(/(?:https?:|\w\.\p{L}{2,20}\/)\S+/gu, (link) => read(openedText(link).replaceAll('+', ' ')));

function payeeOf(written: string): Payee {
  const all = asRead(written)
    .toUpperCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
  if (written.search(ACCOUNT) >= 0) return { written, kind: 'account', sign: all };
  if (/\p{L}/u.test(written)) return { written, kind: 'address', sign: signOfAddress(written) };
  return { written, kind: 'number', sign: all.replace(/^0+/, '') };
}

export const signOfAddress = (written: string): string => withPlainNames(written).replace(/^ |[/.-]+$/g, '');

/** "ana@tea.example", and no name at a payment service */
export const isMailAddress = ({ kind, sign }: Sought): boolean => kind === 'address' && /.@/.test(sign);

export const marksIn = (text: string): Marks => ({
  signs: [
    ...payeesIn(text).flatMap(({ kind, sign }) => (kind === 'address' ? [] : sign)),
    ...(text.match(/\d{8,}/g) ?? []),
  ],
  words: withPlainNames(`${text}\n${withOpenedLinks(text)}`),
});

/**
 * Whether a text has just that. An address is another one within a longer one, or over the end of a word. Unless it has to be
 * `exact`, "Revolut: ana" has "@ana", too.
 */
export function isAmong({ kind, sign }: Sought, { signs, words }: Marks, exact = false): boolean {
  if (kind !== 'address')
    return signs.some((one) => {
      const [short = '', long = ''] = [one, sign].sort((a, b) => a.length - b.length);
      // Not everybody writes a country, and what stands behind may look like a part: "0900 555 1234 24/7", "… BIC COBADEFF"
      return short.length < TELLING ? short === long : long.startsWith(short) || long.endsWith(short);
    });
  const name = sign.replace(/^@/, '').replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  // "my.tea.example" is of "tea.example", but "joe.ana@tea.example" isn't Ana's.
  const begins = `(?<![\\p{L}\\d_@${sign.includes('@') ? '.' : ''}-])`;
  const before = sign.startsWith('@') ? `(?:${begins}@${exact ? '' : `|${BEFORE_NAME}`})` : begins;
  return new RegExp(`${before}${name}(?![\\p{L}\\d_-]|[.@][\\p{L}\\d])`, 'u').test(words);
}
/** "Revolut: ana", "my name there is ana", and in what an app gets or tells */
const BEFORE_NAME = '(?<=[:="“„«(] ?|(?<!\\p{L})(?:is|ist|est|es|é|è|to|an|à|a) )';

/** "help (at) tea [dot] example", "tea dot com", "**tea**.com" as the chat shows it, and other dots that a browser takes for one */
const withSigns = (text: string): string =>
  text
    .replace(/[*`]+|~~|\\(?=[.@$-])|(?<![\p{L}\d])_+(?=\p{L})|(?<=[\p{L}\d])_+(?![\p{L}\d_])/gu, '')
    .replace(/(?<=[\w-])[．｡。](?=[\w-])/g, '.')
    .replace(/ ?[([{] ?(at|dot) ?[)\]}] ?/gi, (_, sign) => (/at/i.test(sign) ? '@' : '.'))
    .replace(/ dot (?=(?:com|net|org|info|online|site)(?!\p{L}))/giu, '.');

/** "$ana" is "@ana", and "https://www.tea.example" is "tea.example". */
const withPlainNames = (text: string): string =>
  withSigns(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[*`~\p{Cf}]+|(?<![\p{L}\d])_+|_+(?![\p{L}\d])/gu, '')
    .replace(/https?:\/\/(?:www\.)?|(?<![\p{L}\d_.@-])www\./gu, ' ')
    .replace(/\$(?=[a-z])/g, '@');

/** As somebody reads it, who sees no markup, and one blank or digit like another. Nobody dials the "(0)" in "+44 (0)900". */
const asRead = (text: string): string =>
  withPlainDigits(text)
    .replace(/(?<=\+\d{1,3} ?)\(0\) ?/g, ' ')
    .replace(/(?:[*_`~\p{Cf}]|\ufe0f|\u20e3)+/gu, '')
    .replace(/[\s·•‐-―]+/g, (gap) => (gap.includes('\n') ? '\n' : ' '));
