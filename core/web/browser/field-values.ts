// Some fields take only one way of writing a date or a number, and drop all others without a word.

const FORMS: Record<string, { pattern: RegExp; example: string }> = {
  date: { pattern: /^\d{4}-\d\d-\d\d$/, example: '2027-03-04' },
  'datetime-local': { pattern: /^\d{4}-\d\d-\d\dT\d\d:\d\d$/, example: '2027-03-04T09:30' },
  month: { pattern: /^\d{4}-\d\d$/, example: '2027-03' },
  week: { pattern: /^\d{4}-W\d\d$/, example: '2027-W09' },
  time: { pattern: /^\d\d:\d\d$/, example: '09:30' },
  number: { pattern: /^-?\d+(?:\.\d+)?$/, example: '1200.50' },
};

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];

/** The text as a field of that type takes it. Where that would be a guess, it fails and says how to write it. */
export function valueFor(type: string, text: string): string {
  const form = FORMS[type];
  if (!form) return text;
  const written = text.trim();
  const value = type === 'date' ? (dayIn(written) ?? written) : written;
  if (value === '' || form.pattern.test(value)) return value;
  throw new Error(`That field takes only what is written like ${form.example}.`);
}

/** "4 March 2027" or "Thu, March 4th, 2027". Of 4/3/2027 nobody knows whether it is in March or in April. */
function dayIn(written: string): string | null {
  const words = written.toLowerCase().match(/[a-z]{3,}/g) ?? [];
  const [month, ...otherMonths] = words.map((word) => MONTHS.indexOf(word.slice(0, 3)) + 1).filter(Boolean);
  const numbers = written.match(/\d+/g) ?? [];
  const [, day = '', year] = /^(\d{1,2}) (\d{4})$/.exec(numbers.join(' ')) ?? [];
  if (!month || !year || otherMonths.length > 0) return null;
  return `${year}-${String(month).padStart(2, '0')}-${day.padStart(2, '0')}`;
}
