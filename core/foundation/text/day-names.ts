import { wordsOf } from './text.ts';

/** "Fri", "October": the first of each month of this year are all days of the week. */
export const DAY_NAMES: ReadonlySet<string> = new Set(
  ['en', 'de', 'fr', 'es', 'pt', 'it', 'nl'].flatMap((language) =>
    (['short', 'long'] as const).flatMap((form) => {
      const names = new Intl.DateTimeFormat(language, { weekday: form, month: form, timeZone: 'UTC' });
      return Array.from({ length: 12 }, (_, month) => wordsOf(names.format(Date.UTC(2024, month, 1)))).flat();
    }),
  ),
);
