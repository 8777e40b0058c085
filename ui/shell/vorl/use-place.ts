import { useState } from 'react';
import { useRoute, type VorlSection, vorlHref } from '../../kit/pages/routes.ts';
import { goBackOr } from '../../kit/pages/way-back.tsx';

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

  return { page, opened, close: () => goBackOr(vorlHref(vorlId, page)) };
}
