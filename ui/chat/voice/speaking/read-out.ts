// How people read what is written short. A voice would make "K M slash H" of km/h.

const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
);

const UNITS: Record<string, string> = {
  'km/h': 'kilometres an hour',
  'm/s': 'metres a second',
  'm²': 'square metres',
  mph: 'miles an hour',
  km: 'kilometres',
  cm: 'centimetres',
  mm: 'millimetres',
  kg: 'kilos',
  hrs: 'hours',
  h: 'hours',
  mins: 'minutes',
  min: 'minutes',
  '°C': 'degrees',
  '°F': 'degrees',
};
const UNIT = new RegExp(`(?<=\\d)\\s?(${Object.keys(UNITS).join('|')})(?![\\p{L}\\p{N}/])`, 'gu');

/** The later ones find what the earlier ones have left. */
const SHORT_FORMS: [RegExp, string | ((...found: string[]) => string)][] = [
  [
    /\b(\d{4})-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])(?!\d)/g,
    (_, year, month, day) => `${MONTHS[Number(month) - 1]} ${Number(day)}, ${year}`,
  ],
  [/\b(1[3-9]|2[0-3]):([0-5]\d)\b(?!:)/g, (_, hour, minutes) => `${Number(hour) - 12}:${minutes} PM`],
  [/\b00:([0-5]\d)\b(?!:)/g, '12:$1 AM'],
  [/\b0(\d:[0-5]\d)\b(?!:)/g, '$1'],
  [UNIT, (_, unit = '') => ` ${UNITS[unit]}`],
  [/€\s?(\d+(?:[.,]\d+)*)/g, '$1 euros'],
  [/(?<=[\p{L}\p{N}])–(?=[\p{L}\p{N}])/gu, ' to '],
  [/(?:\bNo\.\s?|#)(?=\d)/g, 'number '],
  [/~(?=\d)/g, 'about '],
  [/\be\.g\.,?/gi, 'for example'],
  [/\bi\.e\.,?/gi, 'that is'],
  [/\bvs\./gi, 'versus'],
  [/\bapprox\./gi, 'about'],
  [/\b1\/2\b/g, 'half'],
  [/(?<=[\p{L}\p{N}])\/(?=[\p{L}\p{N}])/gu, ' '],
];

export function readOut(text: string): string {
  return SHORT_FORMS.reduce((read, [short, long]) => read.replace(short, long as string), text);
}
