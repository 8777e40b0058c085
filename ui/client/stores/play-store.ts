// The owner's streak, sparkles and village, for the whole page.

import type { PlayEvent } from '../../../core/foundation/events.ts';
import type { PlayView } from '../../../core/foundation/vocabulary/play.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { formatCount } from '../../kit/words/counts.ts';
import { onChanges } from '../events/event-stream.ts';
import { request } from '../request.ts';
import { api } from '../requests/api.ts';
import { transport } from '../transport.ts';
import { refreshLimits } from './limits-store.ts';
import { createSharedStore, oneAtATime, whenOwnerReturns } from './shared-store.ts';

/** Events that follow each other this closely are one piece of news. */
const PLAY_TOAST_GATHER_MS = 250;

/**
 * The stream is opened before the first load, so a change during that load asks for another one.
 * `loadPlay` is defined further down, which works because this function runs only once somebody
 * subscribes.
 */
const playStore = createSharedStore<PlayView>(() => {
  const closeEvents = openPlayEvents();
  const stopWatching = whenOwnerReturns(loadPlay);
  void loadPlay();
  return () => {
    closeEvents();
    stopWatching();
  };
});

/** Without an answer the last one stays. */
export const loadPlay = oneAtATime(() => request('GET /api/play').then(playStore.set, () => undefined));

/**
 * Unlike `loadPlay`, this rejects when the request fails, and the store then keeps its old view.
 */
export async function setPlayEnabled(enabled: boolean): Promise<PlayView> {
  const view = await request('POST /api/play', {}, { enabled });
  playStore.set(view);
  return view;
}

/** Null until the first answer. */
export const usePlay = playStore.use;

function openPlayEvents(): () => void {
  const stream = transport().events(api.eventsUrl());
  const burst: PlayEvent[] = [];
  let gathering: ReturnType<typeof setTimeout> | undefined;

  // Changes made before the stream was ready were not announced on it, so both views are fetched
  // anew.
  stream.addEventListener('ready', () => {
    void loadPlay();
    void refreshLimits();
  });
  // Each event loads at once, but restarts the wait for the toast: events at 0, 200 and 400 ms
  // give one toast at 650 ms. `splice(0)` empties the shared array as it reads it, so the next
  // burst starts with nothing.
  onChanges(stream, ['play.updated'], (event) => {
    void loadPlay();
    burst.push(event);
    clearTimeout(gathering);
    gathering = setTimeout(() => {
      const news = playToastText(burst.splice(0));
      if (news) toast(news);
    }, PLAY_TOAST_GATHER_MS);
  });
  onChanges(stream, ['owner.updated'], ({ what }) => {
    if (['play', 'shop', 'policy'].includes(what)) void loadPlay();
    if (['policy', 'family'].includes(what)) void refreshLimits();
  });

  // Clearing the timer drops news still being gathered, so no toast appears after the last user
  // has gone.
  return () => {
    clearTimeout(gathering);
    stream.close();
  };
}

/** Sparkles alone are no news. */
function playToastText(events: PlayEvent[]): string | null {
  const grown = events.find((event) => event.what === 'level');
  const streak = events.find((event) => event.what === 'streak');
  // A streak comes first, then either the new level or the streak's sparkles, never both. Missing
  // parts and a count of 0 are falsy and filtered out; if nothing is left, the answer is null and
  // no toast is shown.
  const words = [
    streak && `${streak.days} days in a row!`,
    grown
      ? `Level ${grown.level}: a ${grown.building} arrived`
      : streak?.sparkles && `+${formatCount(streak.sparkles)} sparkles`,
  ];
  return words.filter(Boolean).join(' ') || null;
}
