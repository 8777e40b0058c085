// How people read what is written short. A voice would make "K M slash H" of km/h.

const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];
const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
);
const MONTH = 'Jan|Feb|Mar|Apr|Jun|Jul|Aug|Sept?|Oct|Nov|Dec';

/** They stand behind a number. */
const UNITS: Record<string, string> = {
  'km/h': 'kilometres an hour',
  'm/s': 'metres a second',
  mph: 'miles an hour',
  'm²': 'square metres',
  m: 'metres',
  km: 'kilometres',
  cm: 'centimetres',
  mm: 'millimetres',
  mi: 'miles',
  ft: 'feet',
  g: 'grams',
  kg: 'kilos',
  mg: 'milligrams',
  mcg: 'micrograms',
  // The sign, and the Greek letter
  '\u00b5g': 'micrograms',
  '\u03bcg': 'micrograms',
  lb: 'pounds',
  oz: 'ounces',
  l: 'litres',
  L: 'litres',
  ml: 'millilitres',
  tsp: 'teaspoons',
  tbsp: 'tablespoons',
  h: 'hours',
  hrs: 'hours',
  min: 'minutes',
  mins: 'minutes',
  MB: 'megabytes',
  GB: 'gigabytes',
  '°C': 'degrees',
  '°F': 'degrees',
};
const unitAfter = (number: string) =>
  new RegExp(`(?<=${number}) ?(${Object.keys(UNITS).join('|')})(?![\\p{L}\\p{N}/²])`, 'gu');

const FRACTIONS: Record<string, string> = {
  '1/2': 'a half',
  '1/3': 'a third',
  '2/3': 'two thirds',
  '1/4': 'a quarter',
  '3/4': 'three quarters',
};

/** No voice says these. */
const EIGHTHS: Record<string, string> = {
  '⅓': 'a third',
  '⅔': 'two thirds',
  '⅛': 'an eighth',
  '⅜': 'three eighths',
  '⅝': 'five eighths',
  '⅞': 'seven eighths',
};

const AMOUNTS: Record<string, string> = { k: 'thousand', m: 'million', b: 'billion' };

const ABBREVIATIONS: Record<string, string> = {
  'e.g': 'for example',
  'i.e': 'that is',
  'a.k.a': 'also known as',
  vs: 'versus',
  approx: 'about',
  incl: 'including',
  excl: 'excluding',
  ext: 'extension',
  prof: 'Professor',
};
/** A pattern for those whose full stop ends no sentence. */
export const ABBREVIATED = Object.keys(ABBREVIATIONS).join('|').replaceAll('.', '\\.');

const inFull = (names: string[]) => (short: string) => names.find((name) => name.startsWith(short)) ?? short;
const digitByDigit = (number: string) =>
  (number.replace('+', 'plus ').match(/plus \d+|\d+/g) ?? []).join(', ').replace(/(?<=\d)(?=\d)/g, ' ');

/** The later ones find what the earlier ones have left. */
const SHORT_FORMS: [RegExp, string | ((...found: string[]) => string)][] = [
  // Digits of other shapes, "1.500 €" and "1,5": a voice leaves out each comma.
  [/[\uff10-\uff19\u{1d7ce}-\u{1d7ff}①-⑳]/gu, (digit = '') => digit.normalize('NFKC')],
  [/(?<=€ ?\d{1,3})\.(?=\d{3}(?!\d))|(?<=(?<![\d.,])\d{1,3})\.(?=\d{3}(?:,\d\d)? ?€)/g, ','],
  [/(?<![\d.,])(\d+),(?=(?:\d{1,2}|\d{4,})(?![\d,]))/g, '$1.'],
  [/(?<![\d.,])0,(?=\d)/g, '0.'],
  [/(?<=\d) [–-] (?=\d+(?![\d ]*=))/g, ' to '],
  [/(?<![\p{L}\p{N}])[–−](?=\d)/gu, 'minus '],

  // Dates and times
  [/(?<=\d-\d\d)T(\d\d:\d\d)(?::\d\d(?:\.\d+)?)?Z?/g, ' at $1'],
  [
    /\b(\d{4})-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])(?!\d)/g,
    (_, year, month, day) => `${MONTHS[Number(month) - 1]} ${Number(day)}, ${year}`,
  ],
  [new RegExp(`\\b(?:${MONTH})\\b(?=\\.? \\d)|(?<=\\d |\\bin )(?:${MONTH})\\b`, 'g'), inFull(MONTHS)],
  [
    /\b(?:Mon|Tues?|Wed|Thu(?:rs?)?|Fri)\b|\bS(?:at|un)\b(?=[,:)–-]|\.? \d)|(?<=[–-])S(?:at|un)\b/g,
    inFull(DAYS),
  ],
  [new RegExp(`(?<=${[...DAYS, ...MONTHS].join('|')})\\.(?= \\d)`, 'g'), ''],
  [/\b(1[3-9]|2[0-3]):([0-5]\d)\b(?!:)/g, (_, hour, minutes) => `${Number(hour) - 12}:${minutes} PM`],
  [/\b00:([0-5]\d)\b(?!:)/g, '12:$1 AM'],
  [/\b0(\d:[0-5]\d)\b(?!:)/g, '$1'],
  [/(?<=\d)(?::00)? ?(?=[ap]\.?m\b)/gi, ' '],

  // Money
  [/(?<![\d.,])(\d+(?:[.,]\d+)*) ?€/g, '€$1'],
  [/(?<=[$£€] ?\d+(?:[.,]\d+)?) ?([kmb])n?\b/gi, (_, amount = '') => ` ${AMOUNTS[amount.toLowerCase()]}`],
  [/(?<=\d)[.,]00(?![.,]?\d)/g, ''],
  [/€ ?(\d+(?:[.,]\d{3})*)[.,](\d\d)(?!\d)/g, '$1 euros and $2 cents'],
  [/€ ?(\d+(?:[.,]\d+)*(?: (?:thousand|[mb]illion))?)/g, '$1 euros'],

  // Numbers
  [
    /(?<![\d.,])(?:\+\d|\(\d{3,5}\)|0\d)[\d() -]{5,}\d|\b\d{3}-\d{3}-\d{4}\b|\b(?!\d*000\b)\d{7,}\b/g,
    digitByDigit,
  ],
  [/(?:~|\bca\. ?)(?=\d)/g, 'about '],
  [
    unitAfter('(?<![\\d.,])1|\\d/\\d|(?<!\\d)[½¼¾⅓⅔⅛⅜⅝⅞]'),
    (_, unit = '') => ` ${UNITS[unit]?.replace(/s\b/, '')}`,
  ],
  [unitAfter('[\\d½¼¾⅓⅔⅛⅜⅝⅞]'), (_, unit = '') => ` ${UNITS[unit]}`],
  [/(?<=\d) (?=[123]\/[234]\b)/g, ' and '],
  [/(?<![\d/]|\b[Oo]n )[123]\/[234](?![\d/])/g, (fraction = '') => FRACTIONS[fraction] ?? fraction],
  [/(?<=\d) ?(?=[⅓⅔⅛⅜⅝⅞])/g, ' and '],
  [/[⅓⅔⅛⅜⅝⅞]/g, (fraction = '') => EIGHTHS[fraction] ?? fraction],
  [/(?<=\d) ?x ?(?=\d)/g, ' by '],
  [/(?<=\d)x\b/g, ' times'],
  // But "No. 20 mg is too much."
  [/(?:(?<=[\p{L},(] ?)No\. ?|#)(?=\d)/gu, 'number '],

  // Words
  [new RegExp(`\\b(${ABBREVIATED})\\.,?`, 'gi'), (_, short = '') => ABBREVIATIONS[short.toLowerCase()] ?? ''],
  [/(?<=\b\p{Lu})\.(?= \p{Lu}\.)|(?<=\b\p{Lu}\. \p{Lu})\.(?= \p{Lu})/gu, ''],
  [/\bw\/o\b/g, 'without'],
  [/\bw\/ ?(?=\p{L})/gu, 'with '],
  [/(?<=\d|times|euros|cents) ?\/ ?(?=\p{Ll})/gu, ' per '],
  [/(?<=[\p{L}\p{N}])\/(?=[\p{L}\p{N}])/gu, ' '],
  [/(?<=[\p{L}\p{N}])–(?=[\p{L}\p{N}$£])/gu, ' to '],
  [/ ?→ ?/g, ', '],

  // Addresses and names of files
  [/(?<=[\p{L}\p{N}])\.(?=\p{Ll}{2})/gu, ' dot '],
  [/(?<![\w.+-])[\w.+-]+@/g, (name = '') => name.replaceAll('_', ' underscore ')],
  [/_+/g, ' '],
];

/** A text without markup as it is said. */
export function readOut(text: string): string {
  return SHORT_FORMS.reduce((read, [short, long]) => read.replace(short, long as string), text);
}
