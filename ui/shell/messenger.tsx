import { Suspense, useEffect, useLayoutEffect } from 'react';
import type { Owner } from '../../core/foundation/vocabulary/records.ts';
import { applyAccent, clearAccent } from '../avatar/accent-theme.ts';
import { RestingVorl } from '../avatar/resting-vorl.tsx';
import { useAlarms } from '../chat/voice/alarm/alarms.ts';
import { usePreloadVoice } from '../chat/voice/use-preload-voice.ts';
import { type ChatRow, groupName, mergeChatRows, vorlsOf } from '../client/chat-list/chat-rows.ts';
import { useChats } from '../client/chat-list/use-chats.ts';

import { type Route, useRoute, vorlHref } from '../kit/pages/routes.ts';
import { goBackOr, replaceAddress } from '../kit/pages/way-back.tsx';
import { EmptyState } from '../kit/states/empty-state.tsx';
import { Loading } from '../kit/states/loading.tsx';
import { Mishap } from '../kit/states/mishap.tsx';
import { NotLoaded } from '../kit/states/when-loaded.tsx';
import { useAccountSync } from './account-sync.ts';
import { ArrivalToast, useArrivals } from './arrivals.tsx';
import { ChatList } from './chat-list/chat-list.tsx';
import { FamilyPage, GroupScreen, OnboardingWizard, ShopPage, VillageScreen } from './lazy-screens.ts';
import { lastVorlRow, openChatOf, useOpenChat } from './open-chat.ts';
import { VorlScreen } from './vorl/vorl-screen.tsx';
import './messenger.css';

/**
 * The keys are the values that route.page can have, so Pane finds the screen by a plain lookup.
 */
const OWNER_SCREENS = { village: VillageScreen, shop: ShopPage, family: FamilyPage };

interface MessengerProps {
  /** Null for a moment after the first run. */
  owner: Owner | null;
  /** Called when no vorl is left. */
  onEmpty(): void;
}

/** The chats, and the one that is open. */
export function Messenger({ owner, onEmpty }: MessengerProps) {
  const route = useRoute();
  const { arrival, announce, dismiss } = useArrivals();
  const lists = useChats(openChatOf(route), announce);
  const { chats, unread } = lists;
  const rows = chats && mergeChatRows(chats, lists.groups);
  const open = useOpenChat(route, rows);

  useEffect(() => {
    // While the chats are loading the length is undefined, so only a loaded, empty list counts.
    // Groups are kept apart and don't hold this back.
    if (chats?.length === 0) onEmpty();
  }, [chats, onEmpty]);
  useAlarms();
  usePreloadVoice();
  useAccountSync();
  useTitle(open ? nameOf(open) : 'Vorls', unread);
  // With undefined the accent stays as it is, so the wizard isn't recoloured by a chat behind it.
  useAccent(route.view === 'new' ? undefined : (open ?? (rows && lastVorlRow(rows))));

  if (route.view === 'new') {
    return (
      <OnboardingWizard
        another
        ownerName={owner?.displayName ?? null}
        onCancel={() => goBackOr('#/')}
        onDone={(vorl) => {
          // The list hears of the new vorl before the address names it, because useOpenChat swaps
          // an address that has no matching row for another vorl's.
          lists.added(vorl);
          replaceAddress(vorlHref(vorl.id));
        }}
      />
    );
  }

  const page = route.view === 'page' ? route.page : null;
  // A problem that comes after the rows have loaded doesn't count: the old rows stay in use.
  const hasFailed = !rows && lists.problem !== null;
  // Without the list no chat opens, and the list is where it can be tried again.
  const showsList = route.view === 'list' || (hasFailed && !page);
  // Mishap is keyed by the address and not by the loaded row, so another chat mounts afresh, while
  // the same chat keeps its state when its row arrives. News from the open chat gets no toast.
  return (
    <main
      className={`messenger ${showsList ? 'show-list' : 'show-pane'}${page === 'village' ? ' is-full' : ''}`}
    >
      <ChatList
        rows={rows}
        openId={open?.id ?? null}
        connected={lists.connected}
        trouble={hasFailed && <NotLoaded title="Your chats didn't load" onRetry={lists.refresh} />}
      />
      <div className="messenger-pane">
        <Mishap key={page ?? openChatOf(route)}>
          <Suspense fallback={<Loading />}>
            <Pane route={route} rows={rows} open={open} lists={lists} />
          </Suspense>
        </Mishap>
      </div>
      <ArrivalToast arrival={arrival?.message.vorlId === open?.id ? null : arrival} onClose={dismiss} />
    </main>
  );
}

interface PaneProps {
  route: Route;
  /** Null until they are loaded. */
  rows: ChatRow[] | null;
  open: ChatRow | undefined;
  lists: ReturnType<typeof useChats>;
}

/** What stands beside the list. Whoever shows another chat gives it another key. */
function Pane({ route, rows, open, lists }: PaneProps) {
  // These pages need no chat list, so they come before the check for rows and open even when the
  // list failed.
  if (route.view === 'page') {
    const OwnerScreen = OWNER_SCREENS[route.page];
    return <OwnerScreen />;
  }
  // After a failure the pane stays empty, as the list beside it offers the retry.
  if (!rows) return !lists.problem && <Loading />;

  // With 5 unread in all and 2 of them in the open chat, 3 wait elsewhere.
  const unreadElsewhere = lists.unread - (open?.summary.unread ?? 0);
  if (route.view === 'group') {
    return (
      <GroupScreen
        groupId={route.groupId}
        known={open?.kind === 'group' ? open.summary.group : undefined}
        section={route.section}
        vorls={vorlsOf(rows)}
        unreadElsewhere={unreadElsewhere}
        onSeen={() => lists.seenGroup(route.groupId)}
        onGone={() => replaceAddress('#/')}
      />
    );
  }
  // For a vorl address without a row nothing is drawn here; useOpenChat's effect then replaces the
  // address.
  if (open?.kind === 'vorl') {
    return (
      <VorlScreen
        vorl={open.summary.vorl}
        unreadElsewhere={unreadElsewhere}
        onSeen={() => lists.seen(open.id)}
      />
    );
  }
  return route.view === 'list' && <NothingOpen />;
}

/** Colours the page like the vorl that is on screen, or was there last. A group has the page's own colour. */
function useAccent(row: ChatRow | null | undefined): void {
  const isGroup = row?.kind === 'group';
  const color = row?.kind === 'vorl' ? row.summary.vorl.look.color : undefined;
  // A layout effect runs before the browser paints, so the last chat's colour doesn't flash. It
  // depends on plain values, so a new row object with the same colour doesn't run it again.
  useLayoutEffect(() => {
    if (isGroup) clearAccent();
    else if (color) applyAccent(color);
  }, [isGroup, color]);
}

const nameOf = (row: ChatRow): string =>
  row.kind === 'vorl' ? row.summary.vorl.name : groupName(row.summary);

function useTitle(name: string, unread: number): void {
  useEffect(() => {
    const before = document.title;
    document.title = unread > 0 ? `(${unread}) ${name}` : name;
    // React runs this before the next title is set, so each run starts from the original title: 3
    // unread give "(3) Vorls", and counts never pile up.
    return () => {
      document.title = before;
    };
  }, [name, unread]);
}

function NothingOpen() {
  return (
    <EmptyState art={<RestingVorl />} title="Nobody's talking yet">
      Pick a chat to wake someone up.
    </EmptyState>
  );
}
