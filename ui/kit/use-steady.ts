import { useState } from 'react';

/** The same list, in the same order, until there is another entry in it: nothing moves or is drawn anew without need. */
export function useSteady<Entry>(list: Entry[]): Entry[] {
  const [known, setKnown] = useState(list);
  if (known.length === list.length && list.every((entry) => known.includes(entry))) return known;
  setKnown(list);
  return list;
}
