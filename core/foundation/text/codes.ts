// Finds what opens an account or proves who someone is: one-time codes, tokens, numbers of accounts and cards.

import { openedText } from './opened-text.ts';
import { wordsOf } from './text.ts';

const SHORTEST_NUMBER = 6;
const SHORTEST_NAMED = 4;
/** Shorter ones stand in many long numbers, so they have to stand by themselves. */
const FOUND_WITHIN = 5;
/** Who sends so much of a code has told it. */
const TELLING = 24;

/** Days, months, years from one to another, and times of day. */
export const DATES = new RegExp(
  [
    '(?:19|20)\\d\\d([-./ ]?)(?:0[1-9]|1[0-2])(?:\\1(?:0[1-9]|[12]\\d|3[01])(?:[T ]?\\d\\d:?\\d\\d(?::?\\d\\d)?)?)?',
    '[0-3]?\\d([-./ ])[0-3]?\\d\\2(?:19|20)\\d\\d',
    '(?:0?[1-9]|[12]\\d|3[01])([-./])(?:0?[1-9]|1[0-2])\\3\\d\\d',
    '[0-3]\\d[01]\\d(?:19|20)\\d\\d',
    '(?:19|20)\\d\\d ?[-–/] ?(?:19|20)\\d\\d',
    '\\d{1,2}:\\d\\d(?::\\d\\d)?',
  ]
    .map((form) => `(?<!\\d)${form}(?!\\d)`)
    .join('|'),
  'g',
);

/** "$450,000" and "450 000 €", but not the code in "445566 €20 to Eve". */
export const PRICES =
  /[€$£] ?\d[\d.,]*|(?<!\d)\d[\d., \u00a0]{4,12}\d ?(?:[€$£]|euros?|eur|usd|dollars|gbp|pounds|chf|reais)(?!\p{L}| ?\d)/giu;
/** Digits with all that may stand between them: looking for dates in whole texts would take long. */
const DIGITS = /\d[\d\p{Zs}\p{Pd}.:/T]{4,}\d/gu;
const NUMBER = /\d+(?:[\p{Zs}\p{Pd}]\d+)*/gu;
const TOKEN = /(?<![a-z\d])(?=[a-z]*\d)[a-z\d]{8,}/gi;
/** "K7PX-92MD-QL3R" */
const GROUPED_TOKEN = /(?<![a-z\d-])[a-z\d]{4,8}(?:-[a-z\d]{4,8})+(?![a-z\d-])/gi;

/** "Einmalcode" too, but neither "postal code" nor "spin". */
const PASSWORD = 'passwords?|passwort|kennwort|mot de passe|contraseña|senha|wachtwoord';
const CALLED = `(?:(?<!(?:zip|post|postal|promo|discount|area|error|dress|rabatt|gutschein)[ -]?)codes?|(?<!\\p{L})(?:pin|puk|otp|m?tan|код)|${PASSWORD}|c[óo]digo(?! postal)|codice)(?!\\p{L})`;
/** Whoever wants to be let into somebody's messages has to name the menu for it: "Put K7PX-92MD under Linked devices" */
const LINKS_DEVICE =
  'link(?:ed|ing)? (?:(?:an?|the|this|your|new) )*devices?|verknüpfte\\p{L}? geräte?n?|appareils? (?:connecté|lié)s?|(?:dispositivos?|aparelhos?) (?:vinculad|conectad|ligad)os?|dispositiv[io] collegat[io]|gekoppelde? appara(?:at|ten)|/device(?:login)?(?![\\p{L}/-])';
/** In letters a code also has other names: "482913 to sign in", "Alarm: 4821" */
export const NAMES_CODE = new RegExp(
  `${CALLED}|(?:(?:sign|log)[ -]?in|verify|verification|confirm|approve|authori[sz]e|autorizar)(?!\\p{L})|(?<!\\p{L})(?:use|type|press|enter|redeem)(?= \\P{L}?[\\p{L}-]*\\d(?:\\p{L}{2}-|[\\p{L}\\d]{3}))|${LINKS_DEVICE}|(?<!\\p{L})(?:clave|token|(?:pass|seed |recovery )phrase|schlüssel|combination|kod[ea]?|koden|koder|kodu)(?!\\p{L})|(?:alarm|wi-?fi|wlan(?:-schlüssel)?|key[^.\\n]{0,20})(?=:)|验证码|驗證碼|(?:確認|認証)コード`,
  'giu',
);
const SPEAKS_OF_CODE = new RegExp(
  `${CALLED}|iban|(?:tax|account|passport|steuer|konto)[ -]?(?:number|nummer|id)`,
  'iu',
);
/** Whether a text speaks of something that opens an account or a door. */
export const speaksOfCode = (text: string): boolean => SPEAKS_OF_CODE.test(text);

const SPEAKS_OF_PASSWORD = new RegExp(PASSWORD, 'iu');

/** All in an owner's words that could be a code which they speak of, or a password: "Is Sunflower a good one?" */
export function codesToldIn(text: string): string[] {
  if (!speaksOfCode(text)) return [];
  const isCode = SPEAKS_OF_PASSWORD.test(text) ? /.{4}/u : /\d/;
  return [...codesIn(text), ...wordsOf(text).filter((word) => isCode.test(word))];
}

const VALUE = '(?<![\\p{L}\\d])(?=\\p{L}{0,20}\\d)[\\p{L}\\d][^\\s,;:.|]{3,29}';
/** However short: "The login code is 48213", "48213 is your code", "Password: Sunflower2019" */
const NAMED_CODE = new RegExp(
  `${CALLED}[^\\d.]{0,40}?(${VALUE})|(${VALUE}) (?:is|ist|est|es|é|è) [^\\d.,]{0,30}?${CALLED}`,
  'giu',
);

/** The codes in a text, each without blanks and hyphens. */
export function codesIn(written: string): string[] {
  // Wide and small digits are digits too.
  const text = written.normalize('NFKC').replace(PRICES, '|');
  const digits = (text.match(DIGITS) ?? []).join('|').replace(DATES, '|');
  const numbers = (digits.match(NUMBER) ?? []).flatMap((run) => {
    const groups = run.split(/\D/);
    return isOneNumber(groups) ? [groups.join(''), ...groups] : groups;
  });
  const grouped = (text.match(GROUPED_TOKEN) ?? [])
    .map((token) => token.split('-'))
    .filter((groups) => groups.every(({ length }) => length === groups[0]?.length))
    .map((groups) => groups.join(''))
    .filter((token) => changesIn(token) >= 3);
  const tokens = [...(text.match(TOKEN) ?? []).filter(isToken), ...grouped].map((token) =>
    token.toLowerCase(),
  );
  const named = [...text.matchAll(NAMED_CODE)]
    .map(([, after, before]) => after ?? before ?? '')
    .map((code) => (/^\d+$/.test(code) ? code : code.replace(DATES, '')))
    .map((code) => code.replace(/[^\p{L}\d]/gu, '').toLowerCase())
    .filter((code) => code.length >= SHORTEST_NAMED);
  return [...new Set([...numbers.filter((number) => number.length >= SHORTEST_NUMBER), ...tokens, ...named])];
}

/** Which of these codes a text holds, also broken up with signs or spread over the parts of an address. */
export function codesHeldBy(text: string, codes: string[]): string[] {
  const opened = openedText(text).normalize('NFKC').toLowerCase();
  const letters = opened.replace(/[?&;][\w.-]*=/g, '').replace(/[^\p{L}\d]+/gu, '');
  const alone = new Set(opened.match(/[\p{L}\d]+/gu));
  return standingIn(letters, codes).filter((code) => code.length >= FOUND_WITHIN || alone.has(code));
}

/** Which of these codes a text holds. Both can have thousands, so the text is gone through once, and not for each. */
function standingIn(text: string, codes: string[]): string[] {
  const alike = Map.groupBy(codes, (code) => code.slice(0, TELLING));
  const lengths = new Set([...alike.keys()].map(({ length }) => length));
  const beginnings = new Set(codes.map((code) => code.slice(0, SHORTEST_NAMED)));
  const found = new Set<string>();
  for (let at = 0; at < text.length; at++) {
    if (!beginnings.has(text.slice(at, at + SHORTEST_NAMED))) continue;
    for (const length of lengths) found.add(text.slice(at, at + length));
  }
  return [...found].flatMap((start) => alike.get(start) ?? []);
}

/** "445 566", but not the "1234 14" of a flight and its day. */
function isOneNumber(groups: string[]): boolean {
  const [first = '', second = ''] = groups;
  return groups.length === 2 ? first.length === second.length : groups.every(({ length }) => length <= 5);
}

/** Letters and digits in a mix that nobody would say. What has only capitals is mostly the name of a product. */
function isToken(word: string): boolean {
  const changes = changesIn(word);
  return changes >= 3 ? /[a-z]/.test(word) || word.length >= 16 : changes > 0 && word.length >= 20;
}

/** How often letters and digits take turns. */
const changesIn = (word: string): number => word.match(/\d(?=[a-z])|[a-z](?=\d)/gi)?.length ?? 0;
