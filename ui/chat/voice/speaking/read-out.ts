// How people read what is written short. A voice would make "K M slash H" of km/h.

const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];
const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
);
const MONTH = 'Jan|Feb|Mar|Apr|Jun|Jul|Aug|Sept?|Oct|Nov|Dec';

/** They stand behind a number. */
const UNITS: Record<string, string> = {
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
  μg: 'micrograms',
  ng: 'nanograms',
  mmol: 'millimoles',
  IU: 'international units',
  kcal: 'kilocalories',
  lb: 'pounds',
  oz: 'ounces',
  l: 'litres',
  L: 'litres',
  dl: 'decilitres',
  ml: 'millilitres',
  mL: 'millilitres',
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
const UNIT = `(${Object.keys(UNITS).join('|')})(?![\\p{L}\\p{N}²])`;
const unitAfter = (number: string) => new RegExp(`(?<=${number}) ?${UNIT}`, 'gu');

const FRACTIONS: Record<string, string> = {
  '1/2': 'a half',
  '1/3': 'a third',
  '2/3': 'two thirds',
  '1/4': 'a quarter',
  '3/4': 'three quarters',
  '1/8': 'an eighth',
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
/** "482913" as "4 8 2, 9 1 3": without a pause, nobody could write it down. */
const digitByDigit = (number: string) =>
  (number.replace('+', 'plus ').match(/plus \d+|\d+/g) ?? [])
    .join(', ')
    .replace(/\d{3}(?=\d\d)/g, '$&, ')
    .replace(/(?<=\d)(?=\d)/g, ' ');

/** "１", "①", "⅛", "㎎" and "٣" in usual signs. */
const inUsualSigns = (text: string) =>
  text
    .replace(/(?<=\d)(?=[¼-¾⅐-⅞])/g, ' ')
    // "10²" isn't "102", nor is "№" a "No".
    .replace(/[^²³¹⁰-⁹№…]+/g, (signs) => signs.normalize('NFKC'))
    .replace(/[^\P{Nd}0-9]/gu, digitOf);

/** The digits of a script stand in a row from 0 to 9. */
function digitOf(sign: string): string {
  const code = sign.codePointAt(0) ?? 0;
  const isDigit = (at: number) => /\p{Nd}/u.test(String.fromCodePoint(at));
  let zero = code;
  while (isDigit(zero - 1)) zero--;
  return String((code - zero) % 10);
}

/** What can't surely be read in another way stays as it is. The later ones find what the earlier ones have left. */
const SHORT_FORMS: [RegExp, string | ((...found: string[]) => string)][] = [
  // Dates and times
  [/(?<=\d-\d\d)T(\d\d:\d\d)(?::\d\d(?:\.\d+)?)?Z?/g, ' at $1'],
  [/(?<![\d.])(\d\d?)\.(0?[1-9]|1[0-2])\.(\d{4})(?!\.?\d)/g, '$3-$2-$1'],
  [
    /\b(\d{4})-(0?[1-9]|1[0-2])-(0?[1-9]|[12]\d|3[01])(?!\d)/g,
    (_, year, month, day) => `${MONTHS[Number(month) - 1]} ${Number(day)}, ${year}`,
  ],
  [new RegExp(`\\b(?:${MONTH})\\b(?=\\.? \\d)|(?<=\\d |\\bin )(?:${MONTH})\\b`, 'g'), inFull(MONTHS)],
  [
    /\b(?:Mon|Tues?|Wed|Thu(?:rs?)?|Fri)\b|\bS(?:at|un)\b(?=[,:)–-]|\.? \d)|(?<=[–-])S(?:at|un)\b/g,
    inFull(DAYS),
  ],
  [new RegExp(`(?<=${[...DAYS, ...MONTHS].join('|')})\\.(?= \\d)`, 'g'), ''],
  [/(?<!:)\b(1[3-9]|2[0-3]):([0-5]\d)\b(?!:)/g, (_, hour, minutes) => `${Number(hour) - 12}:${minutes} PM`],
  [/(?<!:)\b00:([0-5]\d)\b(?!:)/g, '12:$1 AM'],
  [/(?<!:)\b0(\d:[0-5]\d)\b(?!:)/g, '$1'],
  [/(?<=\d)(?::00)? ?(?=[ap]\.?m\b)/gi, ' '],

  // Phone numbers and codes
  [
    /(?<![\d.,])(?:\+\d|\(\d{3,5}\)|0\d(?:\d+\/)?|\d{4} \d{4} )[\d() -]{5,}\d|\b(?:\d{3}-\d{3}-\d{4}|\d{3}-\d{3}[1-9])\b/g,
    digitByDigit,
  ],
  [/(?<![$£€] ?|[.,])\b(?!\d*000\b)\d{6,}\b(?![.,]\d| ?(?:€|EUR))/g, digitByDigit],

  // "1.234,56", "€1.500", "1,5" and "1,2,3". In "1,500", a comma parts thousands.
  [/\bEUR\b/g, '€'],
  [/(?<=\d)['’](?=\d{3}(?!\d))/g, ','],
  [
    /(?<![\d.,])[1-9]\d{0,2}(?:\.\d{3})+(?:,\d+|(?= ?€)|(?<=\.\d{3}\.\d{3}|[$£€] ?[\d.]+))(?![.,]?\d)/g,
    (number) => number.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.')),
  ],
  [/(?<![\d.,])(0|\d{4,}|\d+(?!,\d{3}(?!\d))),(?=\d+(?![.,]?\d))/g, '$1.'],
  [
    /(?<![\d.,])\d+(?:,\d+){2,}/g,
    (numbers) => (/^\d{1,3}(?:,\d\d\d?)*,\d{3}$/.test(numbers) ? numbers : numbers.replaceAll(',', ', ')),
  ],

  // Numbers
  [/(?:~|\bca\. ?)(?=\d)/g, 'about '],
  [/(?<=\d)(?:\^(?=-?\d)|(?=[²³⁴-⁹]))/g, ' to the power of '],
  [/(?<!\d)\d+(?:[-–]\d+| [-–] \d+){2,}/g, (numbers) => numbers.replace(/ ?[-–] ?/g, ', ')],
  [/(?<=\d) ?[-–] ?(?=[\d.]+ ?= ?-?\d)/g, ' minus '],
  // "20-00-00" is no range.
  [/(?<=\d)-(?=0 ?\d|\d \d \d)/g, ', '],
  [/(?<=\d(?:[.°]| ?%| [AP]M)?)(?:[-–‐—]| [-–] )(?=[-–−]?[$£€]?\d)/g, ' to '],
  [/(?<![\p{L}\p{N}.])[-–−](?=[$£€]?\d)/gu, 'minus '],

  // Money
  [/(?<![\d.,])(\d+(?:[.,]\d+)*) ?€/g, '€$1'],
  [/(?<=[$£€] ?\d+(?:\.\d+)?) ?([kmb])n?\b/gi, (_, amount = '') => ` ${AMOUNTS[amount.toLowerCase()]}`],
  [/(?<=\d)\.00(?![.,]?\d)/g, ''],
  [/€ ?(\d+(?:,\d+)*)\.(\d\d)(?!\d)/g, '$1 euros and $2 cents'],
  [/€ ?(\d+(?:[.,]\d+)*(?: (?:thousand|[mb]illion))?)/g, '$1 euros'],

  // Units and fractions
  [new RegExp(`(?<=\\d(?: ?${UNIT})?|times|euros|cents) ?/ ?(?=\\p{Ll})`, 'gu'), ' per '],
  [unitAfter('(?<![\\d.,])1|\\d[⁄/]\\d| per'), (_, unit = '') => ` ${UNITS[unit]?.replace(/s\b/, '')}`],
  [unitAfter('\\d'), (_, unit = '') => ` ${UNITS[unit]}`],
  [/(?<=\d) (?=[123][⁄/][2348]\b)/g, ' and '],
  // "Due 3/4" is a date, unlike "¾".
  [
    /(?<![\d/]|\b[Oo]n )[123](?:⁄|\/(?=\d \p{Ll}))[2348](?!\d)/gu,
    (fraction = '') => FRACTIONS[fraction.replace('⁄', '/')] ?? fraction,
  ],
  [/⁄/g, '/'],
  [/(?<=\d) ?x ?(?=\d)/g, ' times '],
  [/(?<=\d) ?x\b/g, ' times'],
  // But "No. 20 mg is too much."
  [/(?:(?<=[\p{L},(] ?)No\. ?|№ ?|#)(?=\d)/gu, 'number '],

  // Words
  [new RegExp(`\\b(${ABBREVIATED})\\.,?`, 'gi'), (_, short = '') => ABBREVIATIONS[short.toLowerCase()] ?? ''],
  [/(?<=\b\p{Lu})\.(?= \p{Lu}\.)|(?<=\b\p{Lu}\. \p{Lu})\.(?= \p{Lu})/gu, ''],
  [/\bw\/o\b/g, 'without'],
  [/\bw\/ ?(?=\p{L})/gu, 'with '],
  [/(?<=\p{L})\/(?=\p{L})/gu, ' '],
  [/(?<=[\p{L}\p{N}])–(?=[\p{L}\p{N}$£])/gu, ' to '],
  [/ ?→ ?/g, ', '],

  // Addresses and names of files
  [/(?<=[\p{L}\p{N}])\.(?=\p{Ll}{2})/gu, ' dot '],
  [/(?<![\w.+-])[\w.+-]+@/g, (name = '') => name.replaceAll('_', ' underscore ')],
  [/_+/g, ' '],
];

/** A text without markup as it is said. */
export function readOut(text: string): string {
  return SHORT_FORMS.reduce((read, [short, long]) => read.replace(short, long as string), inUsualSigns(text));
}
