// Which places the owner sees for the first time.

import { useEffect, useMemo, useState } from 'react';
import { recall, remember } from '../../../kit/device/remembered.ts';
import { PLACES } from '../../world/places.ts';

const SEEN_KEY = 'kelvo.village.seen';

/** What was built since the last visit, and after that whatever arrives while the owner looks on. */
export function useFreshPlaces(level: number): string[] {
  const [seen, setSeen] = useState(() => ({ before: Number(recall(SEEN_KEY)) || level, level }));
  if (level !== seen.level) setSeen({ before: seen.level, level });
  useEffect(() => remember(SEEN_KEY, String(level)), [level]);
  return useMemo(
    () =>
      PLACES.filter((place) => place.level > seen.before && place.level <= seen.level).map(({ id }) => id),
    [seen],
  );
}
