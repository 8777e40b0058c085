// Which chat is open, by the address and by what was open last.

import { useEffect, useRef } from 'react';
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

/** The vorl whose chat was open last or, when it is gone, the one with the newest message. */
export function lastVorlRow(rows: ChatRow[]): ChatRow | undefined {
  const vorls = rows.filter(({ kind }) => kind === 'vorl');
  const lastId = readLastVorl();
  return vorls.find(({ id }) => id === lastId) ?? vorls[0];
}

/** The chat that the address names. An address without a vorl that is here is replaced by one that has one. */
export function useOpenChat(route: Route, rows: ChatRow[] | null): ChatRow | undefined {
  const namedId = route.view === 'vorl' ? route.vorlId : openChatOf(route);
  const open = rows?.find(({ id, kind }) => id === namedId && kind === route.view);
  const openId = open?.id;
  const standInId = !open && rows ? lastVorlRow(rows)?.id : undefined;
  const shownId = useRef<string>(undefined);

  useEffect(() => {
    if (route.view === 'group' && isPhone()) replaceAddress('#/chats');
    if (route.view !== 'vorl') return;
    if (openId) {
      shownId.current = openId;
      saveLastVorl(openId);
    } else if (standInId) {
      // Who was on a page of a vorl that has just been deleted didn't ask for that page of another one.
      const startsOver = route.vorlId === shownId.current || /^#?\/?$/.test(window.location.hash);
      if (!startsOver) replaceAddress(vorlHref(standInId, route.section, route.extra));
      else replaceAddress(isNarrowLayout() ? '#/chats' : vorlHref(standInId));
    }
  }, [route, openId, standInId]);

  return open;
}
