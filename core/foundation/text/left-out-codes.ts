// Keeps login codes, PINs and passwords from brains that weren't asked for them: who never read one can tell it to nobody.

import { DATES, NAMES_CODE, PRICES } from './codes.ts';

export const LEFT_OUT = '[a code that you can read once your owner asks for it]';

/** "482 913", "K7PX-92MD", "Sunflower2019": what could be a code stands by itself. */
const MAY_BE_CODE =
  /(?<![\p{sc=Latin}\d])(?:\d(?:[ \u00a0-]?\d){3,11}|(?=\p{sc=Latin}{0,24}\d)[\p{sc=Latin}\d]{4,30}(?:-[\p{sc=Latin}\d]{3,12}){0,5})(?![\p{sc=Latin}\d])/gu;
/** Each digit in a box of its own */
const BOXED = /(?<![\p{L}\d] ?)\d(?:\s{1,4}\d){3,7}(?!\s{0,4}\d| ?\p{L})/gu;
/** "Your code is XKQPZR" */
const CAPITALS =
  /(?<=(?::| is| ist| est| es| é|\n)\s{1,4})[A-Z]{4,10}(?:-[A-Z]{3,10}){0,3}(?=[.,;]?\s*(?:\n|$|[A-Z][a-z]))/gu;
/** "Your password is tigerlemon" */
const PASSWORD =
  /(?<=(?:password|passwort|kennwort|mot de passe|contraseña|senha|wachtwoord)(?::| is| ist| est| es| é)\s{1,3})[^\s\d]{4,30}?(?=[.,;]?(?:\s|$))/giu;
const IS_YEAR = /^(?:19|20)\d\d$/;
/** Nobody gets in with these, and they stand close to codes. */
const OPENS_NOTHING = /https?:\/\/\S{1,2000}|[\w.+-]{1,64}@[\w.-]{1,200}|\+\d[\d ()/-]{7,20}\d/g;
/** "Source code", "Your booking code" */
const IS_OTHER_CODE =
  /(?<!\p{L})(?:bar|booking|country|customer|order|product|qr|reservation|source|tracking|buchungs|bestell|kunden)[ -]?$/iu;
/** In letters: behind the name of a code, and before it, as in "48213 is your login code" */
const MOST_BETWEEN = { after: 80, before: 40 };

interface Place {
  from: number;
  to: number;
}

/** Whether a text speaks of a code that somebody gets in with: no "QR code", and no "source code" */
export const speaksOfLogin = (text: string): boolean => namesIn(text).length > 0;

const namesIn = (text: string): Place[] =>
  placesOf(NAMES_CODE, text).filter(
    ({ from }) => !IS_OTHER_CODE.test(text.slice(Math.max(0, from - 20), from)),
  );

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

/** What would be left out of a letter, without blanks and hyphens */
export const codesLeftOut = (letter: string): string[] =>
  codePlacesIn(letter).map(({ from, to }) =>
    letter
      .slice(from, to)
      .replace(/[^\p{L}\d]/gu, '')
      .toLowerCase(),
  );

function codePlacesIn(text: string): Place[] {
  const names = namesIn(text);
  if (names.length === 0) return [];
  const hidden = (found: string) => '|'.repeat(found.length);
  const plain = [OPENS_NOTHING, PRICES, DATES].reduce((left, other) => left.replace(other, hidden), text);
  const places = [MAY_BE_CODE, BOXED, CAPITALS, PASSWORD]
    .flatMap((form) => placesOf(form, plain))
    .sort((one, other) => one.from - other.from);

  const codes = new Set<Place>();
  let next = 0;
  for (const name of names) {
    while (next < places.length && (places[next] as Place).from < name.to) next += 1;
    const before = places[next - 1];
    const near = places.slice(next, next + 2).filter((place) => follows(text, name, place));
    // "Your code of 12 May 2026: 771 204"
    const after = near.find(({ from, to }) => !IS_YEAR.test(text.slice(from, to))) ?? near[0];
    if (after) {
      codes.add(after);
      // "Your codes: 1234-5678, 9876-5432"
      for (let at = places.indexOf(after, next) + 1; isList(text, places[at - 1], places[at]); at += 1)
        codes.add(places[at] as Place);
    } else if (before && precedes(text, before, name)) codes.add(before);
  }
  return [...codes].sort((one, other) => one.from - other.from);
}

const placesOf = (pattern: RegExp, text: string): Place[] =>
  [...text.matchAll(pattern)].map(({ index, 0: found }) => ({ from: index, to: index + found.length }));

/** In the same sentence, or alone in a line below it */
function follows(text: string, name: Place, code: Place): boolean {
  const between = text.slice(name.to, code.from);
  // "To sign in, type 482913", but not "Log in to see order 55512"
  if (/^(?:sign|log|verify|confirm|approve)/i.test(text.slice(name.from, name.to)))
    return /^(?:.{0,12} (?:with|type|enter|use|is|mit|avec|con|com)|:)? ?$/i.test(between);
  const isAlone = /\n\W*$/.test(between) && /^\W*(?:\n|$)/.test(text.slice(code.to, code.to + 20));
  return between.length <= MOST_BETWEEN.after && (isAlone || !/[.!?]\s/.test(between));
}

function precedes(text: string, code: Place, name: Place): boolean {
  const between = text.slice(code.to, name.from);
  return (
    between.length <= MOST_BETWEEN.before &&
    /^(?: (?:is|ist|est|es|é|è|as|als|to|for|on|zu[mr]?|pour|para|per|come|como)| ?[–—(-]) ?[^.!?\n]*$/.test(
      between,
    )
  );
}

const isList = (text: string, one?: Place, next?: Place): boolean =>
  Boolean(one && next && next.from - one.to < 5 && /^[\s,;·•|-]+$/.test(text.slice(one.to, next.from)));
