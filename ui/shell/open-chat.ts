// Which chat is open, by the address and by what was open last.

import { useEffect } from 'react';
import type { ChatRow } from '../client/chat-list/chat-rows.ts';
import { readLastVorl, saveLastVorl } from '../kit/device/last-vorl.ts';
import { isNarrowLayout, isPhone } from '../kit/device/platform.ts';
import { type Route, vorlHref } from '../kit/pages/routes.ts';
import { replaceAddress } from '../kit/pages/way-back.tsx';

/** The id of the chat that the address leads to, before anything is loaded. */
export function openChatOf(route: Route): string | null {
  if (route.view === 'group') return route.groupId;
  return route.view === 'vorl' ? (route.vorlId ?? readLastVorl()) : null;
}

/** The chat that the address names or, when it names none that is here, the last one or the newest. */
export function rowToShow(route: Route, rows: ChatRow[]): ChatRow | undefined {
  if (route.view === 'group') return rows.find(({ id }) => id === route.groupId);
  if (route.view !== 'vorl') return undefined;
  const vorls = rows.filter(({ kind }) => kind === 'vorl');
  const withId = (wanted: string | null) => vorls.find(({ id }) => id === wanted);
  return withId(route.vorlId) ?? withId(readLastVorl()) ?? vorls[0];
}

/** Brings the address in line with the chat that is shown, and remembers it for the next time. */
export function useRightAddress(route: Route, open: ChatRow | undefined): void {
  const vorlId = open?.kind === 'vorl' ? open.id : null;
  useEffect(() => {
    if (route.view === 'group' && isPhone()) replaceAddress('#/chats');
    if (!vorlId || route.view !== 'vorl') return;
    saveLastVorl(vorlId);
    if (vorlId === route.vorlId) return;
    const isStart = /^#?\/?$/.test(window.location.hash);
    replaceAddress(isStart && isNarrowLayout() ? '#/chats' : vorlHref(vorlId, route.section, route.extra));
  }, [route, vorlId]);
}
