import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { type Arrival, ChatFeed, NO_LISTS } from './chat-feed.ts';

/** The rows of all chats, always up to date; `arrived` hears of messages that the owner isn't looking at. */
export function useChats(openId: string | null, arrived: (arrival: Arrival) => void) {
  const [lists, setLists] = useState(NO_LISTS);
  const feed = useRef<ChatFeed>(null);
  const isRead = useEffectEvent((chatId: string) => chatId === openId && !document.hidden);
  const tell = useEffectEvent(arrived);

  useEffect(() => {
    const opened = new ChatFeed({
      changed: setLists,
      arrived: (arrival) => tell(arrival),
      isRead: (chatId) => isRead(chatId),
    });
    feed.current = opened;
    // A page that slept may have missed something.
    const refresh = () => opened.refresh();
    window.addEventListener('focus', refresh);
    return () => {
      window.removeEventListener('focus', refresh);
      opened.close();
    };
  }, []);

  const rows = [...(lists.chats ?? []), ...lists.groups];
  return {
    ...lists,
    unread: rows.reduce((sum, { unread }) => sum + unread, 0),
    refresh: () => feed.current?.refresh(),
    seen: (vorlId: string) => feed.current?.seen(vorlId),
    seenGroup: (groupId: string) => feed.current?.seenGroup(groupId),
    added: (vorl: Vorl) => feed.current?.added(vorl),
  };
}
