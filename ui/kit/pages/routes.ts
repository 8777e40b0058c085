/*
 * Turns the address's hash into a `Route` and builds the hashes that links point to. `parseRoute`
 * splits the hash and tries the known first words in turn, falling back to the chat without an id;
 * `useRoute` parses again when the hash changes. The link builders leave out the section `chat`,
 * which the parser takes as its default.
 */
import { useMemo, useSyncExternalStore } from 'react';

/**
 * The type and the parser's lookup both come from this list, so they can't drift apart.
 */
const VORL_SECTIONS = [
  'chat',
  'call',
  'info',
  'activity',
  'documents',
  'routines',
  'apps',
  'memory',
  'rules',
  'settings',
] as const;
export type VorlSection = (typeof VORL_SECTIONS)[number];
/** All that there is of a vorl beside its chat. */
export type VorlPageSection = Exclude<VorlSection, 'chat' | 'call'>;

const OWNER_PAGES = ['shop', 'village', 'family'] as const;
export type OwnerPage = (typeof OWNER_PAGES)[number];

/** Where the page is: its whole navigation stands in the address's hash. Ids are taken from there as they stand. */
export type Route =
  | { view: 'gallery' | 'new' | 'connect' | 'list' }
  | { view: 'pet' | 'quick'; vorlId: string }
  | { view: 'page'; page: OwnerPage }
  | { view: 'group'; groupId: string; section: 'chat' | 'info' }
  /** Without an id it is the vorl whose chat was open last. */
  | { view: 'vorl'; vorlId: string | null; section: VorlSection; extra: string | null };

export function parseRoute(hash = window.location.hash): Route {
  // Empty pieces are dropped, so `#//m//v1` reads like `#/m/v1`.
  const [first, second, third, fourth] = hash.replace(/^#/, '').split('/').filter(Boolean);
  const page = OWNER_PAGES.find((name) => name === first);
  const section = sectionOf(first);

  if (first === 'gallery' || first === 'new' || first === 'connect') return { view: first };
  if (first === 'chats') return { view: 'list' };
  if (page) return { view: 'page', page };
  if ((first === 'pet' || first === 'quick') && second) return { view: first, vorlId: second };
  if (first === 'g' && second)
    return { view: 'group', groupId: second, section: third === 'info' ? 'info' : 'chat' };
  if (first === 'm' && second)
    return { view: 'vorl', vorlId: second, section: sectionOf(third) ?? 'chat', extra: fourth ?? null };
  // A section may also come first, without an id: `#/settings/brain` gives section `settings` and
  // extra `brain`.
  if (section) return { view: 'vorl', vorlId: null, section, extra: second ?? null };
  return { view: 'vorl', vorlId: null, section: 'chat', extra: null };
}

const sectionOf = (word: string | undefined) => VORL_SECTIONS.find((section) => section === word);

export function vorlHref(vorlId: string, section: VorlSection = 'chat', extra?: string | null): string {
  return ['#/m', vorlId, section === 'chat' ? '' : section, extra].filter(Boolean).join('/');
}

export function groupHref(groupId: string, section: 'chat' | 'info' = 'chat'): string {
  return `#/g/${groupId}${section === 'info' ? '/info' : ''}`;
}

export function useRoute(): Route {
  // The snapshot is the string, not the parsed route: a new object on each read would look like a
  // change every time and render without end.
  const hash = useSyncExternalStore(onHashChange, () => window.location.hash);
  return useMemo(() => parseRoute(hash), [hash]);
}

/**
 * Stands outside the hook to keep one identity; a function made anew on each render would make
 * React subscribe again each time.
 */
function onHashChange(changed: () => void) {
  window.addEventListener('hashchange', changed);
  return () => window.removeEventListener('hashchange', changed);
}
