import { wordsOf } from './text.ts';

const LANGUAGES = ['en', 'de', 'fr', 'es', 'pt', 'it', 'nl'];

/** "Fri", "October": the first of each month of this year are all days of the week. */
export const DAY_NAMES: ReadonlySet<string> = new Set(
  LANGUAGES.flatMap((language) =>
    (['short', 'long'] as const).flatMap((form) => {
      const names = new Intl.DateTimeFormat(language, { weekday: form, month: form, timeZone: 'UTC' });
      return Array.from({ length: 12 }, (_, month) => wordsOf(names.format(Date.UTC(2024, month, 1)))).flat();
    }),
  ),
);

/** "October" is the 9th, counted from 0. */
export const MONTHS: ReadonlyMap<string, number> = new Map(
  [...LANGUAGES.map((language) => [language, 'long'] as const), ['en', 'short'] as const].flatMap(
    ([language, month]) => {
      const names = new Intl.DateTimeFormat(language, { month, timeZone: 'UTC' });
      return Array.from(
        { length: 12 },
        (_, at) => [wordsOf(names.format(Date.UTC(2024, at, 1))).join(' '), at] as const,
      );
    },
  ),
);
