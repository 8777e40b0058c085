// Keeps login codes, PINs and passwords from brains that weren't asked for them: who never read one can tell it to nobody.

import { DATES, NAMES_CODE, PRICES } from './codes.ts';

export const LEFT_OUT = '[a code that you can read once your owner asks for it]';

/** "482 913", "K7PX-92MD", "K7P-X92", "Sunflower2019": what could be a code stands by itself. */
const MAY_BE_CODE =
  /(?<![\p{sc=Latin}\d])(?:\d(?:[ \u00a0-]?\d){3,11}|(?=[\p{sc=Latin}-]{0,24}\d)(?:[\p{sc=Latin}\d]{4,30}|[\p{sc=Latin}\d]{3}(?=-))(?:-[\p{sc=Latin}\d]{3,12}){0,5})(?![\p{sc=Latin}\d])/gu;
/** Each digit in a box of its own, or half of them */
const BOXED =
  /(?<![\p{L}\d] ?)(?:\d(?:\s[\s•*-]{0,5}\d){3,7}|\d{2,4} ?\n[\s•*-]{0,6}\d{2,4})(?!\s{0,4}\d| ?\p{L})/gu;
/** "LKD-FMX" */
const LETTERS_ALONE = /(?<![\p{L}\d-])[A-Z]{3,4}-[A-Z]{3,4}(?![\p{L}\d-])/gu;
/** "Your code is XKQPZR" */
const CAPITALS = new RegExp(
  `(?<=(?::| is| ist| est| es| é|\\n)\\s{1,4})[A-Z]{4,10}(?:-[A-Z]{3,10}){0,3}(?=[.,;]?\\s*(?:\\n|$|[A-Z][a-z]))|${LETTERS_ALONE.source}`,
  'gu',
);
/** "Your password is tigerlemon" */
const PASSWORD =
  /(?<=(?:password|passwort|kennwort|mot de passe|contraseña|senha|wachtwoord)(?::| is| ist| est| es| é)\s{1,3})[^\s\d]{4,30}?(?=[.,;]?(?:\s|$))/giu;
const IS_YEAR = /^(?:19|20)\d\d$/;
/** Nobody gets in with these, and they stand close to codes: "Please confirm that you come at 0730" */
const OPENS_NOTHING =
  /(?<=(?<!\p{L})(?:at|by|until|um|à|às|a las) )(?:[01]\d|2[0-3])[0-5]\d(?![\d\p{L}-]| ?\d)|(?<=(?<!\d)\d\d?\.? \p{L}{3,10}\.? |\p{L}{3,10}\.? \d\d?, )20\d\d(?!\d)|(?<![\p{L}\d-])\d{1,5} ?(?:mg|ml|hours|uhr)(?!\p{L})|https?:\/\/\S{1,2000}|(?<!\p{L})\w{0,20}id["']?: ?\S{1,200}|[\w.+-]{1,64}@[\w.-]{1,200}|\+\d[\d ()/-]{7,20}\d|(?<=[Aa]ccount (?:(?:number|no\.?):? )?)\d{8}(?!\d)/gu;
/** "Source code", "Your booking code", "Order no. 55512" */
const IS_OTHER =
  /(?<!\p{L})(?:bar|biller|booking|branch|bus|country|customer|flight|invoice|order|parcel|(?<!link with )phone|product|qr|reservation|room|seat|sort|source|swift|tel|ticket|tracking|buchungs|bestell|kunden)(?:[ -]?(?:code|number|no|nr))?[ .:#-]{0,3}$/iu;
const SENTENCE = /(?:[^.!?\n]|[.!?](?!\s)|\n(?![^\S\n]*\n))+/g;
/** Below what it is called, a code often has a line of its own. */
const ALONE = /(?<=\n[^\p{L}\d\n]*)$/u;
const FARTHEST_ALONE = 400;

interface Place {
  from: number;
  to: number;
}

/** Whether somebody speaks of a code that they get in with: no "QR code", no "source code", and none that is only "confirmed" */
export const speaksOfLogin = (text: string): boolean =>
  namesIn(text).some(({ from, to }) => !IS_DEED.test(text.slice(from, to)));
const IS_DEED = /^(?:sign|log|verif|confirm|approve|authori|autori|use|type|press|enter|redeem)/i;

const namesIn = (text: string): Place[] =>
  placesOf(NAMES_CODE, text).filter(({ from }) => !isOther(text, from));

const isOther = (text: string, at: number): boolean => IS_OTHER.test(text.slice(Math.max(0, at - 30), at));

/** A text without what opens an account or a door, as far as it is called so: "Your code is […]" */
export function withoutCodes(text: string): string {
  let end = 0;
  const kept = codePlacesIn(text).map(({ from, to }) => {
    const part = text.slice(end, from) + LEFT_OUT;
    end = to;
    return part;
  });
  return kept.join('') + text.slice(end);
}

/** What would be left out of a letter */
export const codesLeftOut = (letter: string): string[] =>
  codePlacesIn(letter).map((place) => plainCode(letter, place));

/** All that could be one, whatever it is called, and in whichever language */
export const maybeCodesIn = (letter: string): string[] =>
  [...placesOf(MAY_BE_CODE, withoutOthers(letter)), ...placesOf(LETTERS_ALONE, letter)]
    .map((place) => plainCode(letter, place))
    .filter((sign) => sign.length <= LONGEST_LOGIN_CODE && !IS_YEAR.test(sign));
const LONGEST_LOGIN_CODE = 8;

/** Without blanks and hyphens */
const plainCode = (letter: string, { from, to }: Place): string =>
  letter
    .slice(from, to)
    .replace(/[^\p{L}\d]/gu, '')
    .toLowerCase();

/** Without dates, prices, links and the like, each sign still in its place */
const withoutOthers = (text: string): string =>
  [OPENS_NOTHING, PRICES, DATES].reduce((left, other) => left.replace(other, hidden), text);
const hidden = (found: string): string => '|'.repeat(found.length);

/** What could be a code, in a sentence that speaks of one, or in a line of its own below that */
function codePlacesIn(letter: string): Place[] {
  // Beside a code that was left out stands none: "[…] is your code of 12 May 2026."
  const text = letter.replace(SENTENCE, (one) => (one.includes(LEFT_OUT) ? hidden(one) : one));
  const names = namesIn(text);
  if (names.length === 0) return [];
  const plain = withoutOthers(text);
  const places = [MAY_BE_CODE, BOXED, CAPITALS, PASSWORD]
    .flatMap((form) => placesOf(form, plain))
    .filter(({ from }) => !isOther(text, from));
  const sentences = placesOf(SENTENCE, text).filter((each) => names.some(isWithin(each)));
  const named = sentences.flatMap((sentence) => {
    const within = places.filter(isWithin(sentence));
    // "Your code of 12 May 2026: 771 204"
    const isCode = ({ from, to }: Place) => !IS_YEAR.test(text.slice(from, to));
    return within.some(isCode) ? within.filter(isCode) : within;
  });
  const alone = places.filter(
    ({ from, to }) =>
      ALONE.test(text.slice(Math.max(0, from - 20), from)) &&
      /^[^\p{L}\d\n]*(?:\n|$)/u.test(text.slice(to, to + 20)) &&
      names.some((name) => name.to <= from && from - name.to <= FARTHEST_ALONE),
  );
  return [...new Set([...named, ...alone])].sort((one, other) => one.from - other.from);
}

const isWithin =
  (whole: Place) =>
  ({ from, to }: Place): boolean =>
    from >= whole.from && to <= whole.to;

const placesOf = (pattern: RegExp, text: string): Place[] =>
  [...text.matchAll(pattern)].map(({ index, 0: found }) => ({ from: index, to: index + found.length }));
