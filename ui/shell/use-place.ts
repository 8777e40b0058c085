import { useEffect, useRef, useState } from 'react';
import { type Route, useRoute, type VorlSection, vorlHref } from './routes.ts';

/** What can be open over a vorl's page. */
export interface Opened {
  what: 'task' | 'document';
  id: string;
}

/**
 * Where the owner is with a vorl, as the address tells. A project or a document opens over the page they are on; one
 * that was in the address from the start lies over its own list.
 */
export function usePlace(vorlId: string) {
  const { section, opened } = placeOf(useRoute());
  const [page, setPage] = useState(section);
  if (!opened && page !== section) setPage(section);
  const wayBack = useWayBack();

  function close(): void {
    if (wayBack.current.length > 1) window.history.back();
    else window.location.replace(vorlHref(vorlId, page));
  }

  return { page, opened, close };
}

const OPENED_IN: Partial<Record<VorlSection, Opened['what']>> = { activity: 'task', documents: 'document' };

function placeOf(route: Route): { section: VorlSection; opened: Opened | null } {
  if (route.view !== 'vorl') return { section: 'chat', opened: null };
  const { section, extra } = route;
  const what = OPENED_IN[section];
  return { section, opened: what && extra ? { what, id: extra } : null };
}

/** The addresses since the screen was opened, without those that the owner went back from. */
function useWayBack() {
  const { hash } = window.location;
  const way = useRef<string[]>([]);
  useEffect(() => {
    if (way.current.at(-2) === hash) way.current.pop();
    else way.current.push(hash);
  }, [hash]);
  return way;
}
