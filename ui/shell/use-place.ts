import { useEffect, useRef, useState } from 'react';
import { useRoute, type VorlSection, vorlHref } from './routes.ts';

/** What can be open over a vorl's page. */
export interface Opened {
  what: 'task' | 'document';
  id: string;
}

const OPENED_IN: Partial<Record<VorlSection, Opened['what']>> = { activity: 'task', documents: 'document' };

/**
 * Where the owner is with a vorl, as the address tells. A project or a document opens over the page they are on; one
 * that was in the address from the start lies over its own list.
 */
export function usePlace(vorlId: string) {
  const route = useRoute();
  const { section, extra } = route.view === 'vorl' ? route : { section: 'chat' as const, extra: null };
  const what = OPENED_IN[section];
  const opened: Opened | null = what && extra ? { what, id: extra } : null;

  const [page, setPage] = useState(section);
  if (!opened && page !== section) setPage(section);

  // Addresses of any other form are replaced by the right one, so nothing leads back to them.
  const hasWayBack = useWayBack(route.view === 'vorl' && route.vorlId === vorlId);
  function close(): void {
    if (hasWayBack()) window.history.back();
    else window.location.replace(vorlHref(vorlId, page));
  }

  return { page, opened, close };
}

/** Whether the last address was one that counts, too. Those that the owner went back from don't. */
function useWayBack(counts: boolean): () => boolean {
  const { hash } = window.location;
  const way = useRef<string[]>([]);
  useEffect(() => {
    if (!counts) return;
    if (way.current.at(-2) === hash) way.current.pop();
    else way.current.push(hash);
  }, [hash, counts]);
  return () => way.current.length > 1;
}
