// Which places the owner sees for the first time.

import { useEffect, useMemo, useState } from 'react';
import { PLACES } from '../world/places.ts';
import { storedNumber, storeNumber } from './stored-number.ts';

const SEEN_KEY = 'kelvo.village.seen';

/** What was built since the last visit, and after that whatever arrives while the owner looks on. */
export function useFreshPlaces(level: number): string[] {
  const [seen, setSeen] = useState(() => ({ before: storedNumber(SEEN_KEY) ?? level, level }));
  if (level !== seen.level) setSeen({ before: seen.level, level });
  useEffect(() => storeNumber(SEEN_KEY, level), [level]);
  return useMemo(
    () =>
      PLACES.filter((place) => place.level > seen.before && place.level <= seen.level).map(({ id }) => id),
    [seen],
  );
}
