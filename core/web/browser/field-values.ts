// Some fields take only one way of writing a date or a number, and drop all others without a word.

const FORMS: Record<string, { pattern: RegExp; example: string }> = {
  date: { pattern: /^\d{4}-\d\d-\d\d$/, example: '2027-03-04' },
  'datetime-local': { pattern: /^\d{4}-\d\d-\d\dT\d\d:\d\d$/, example: '2027-03-04T09:30' },
  month: { pattern: /^\d{4}-\d\d$/, example: '2027-03' },
  week: { pattern: /^\d{4}-W\d\d$/, example: '2027-W09' },
  time: { pattern: /^\d\d:\d\d$/, example: '09:30' },
  number: { pattern: /^-?\d+(?:\.\d+)?$/, example: '1200.50' },
};

/** The text as a field of that type takes it. Where that would be a guess, it fails and says how to write it. */
export function valueFor(type: string, text: string): string {
  const form = FORMS[type];
  if (!form) return text;
  const value = text.trim();
  if (value === '' || form.pattern.test(value)) return value;
  throw new Error(`That field takes only what is written like ${form.example}.`);
}
