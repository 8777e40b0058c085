// The owner's village, with their vorls in it and their level above it.

import { useEffect, useMemo, useState } from 'react';
import { inQuietHours } from '../../core/foundation/text/local-time.ts';
import type { Playing } from '../../core/foundation/vocabulary/play.ts';
import { Avatar } from '../avatar/avatar.tsx';
import { RESTING_LOOK } from '../avatar/looks.ts';
import { byTime } from '../client/live/chat-state.ts';
import { api } from '../client/requests/api.ts';
import { guardianOf, useLimits } from '../client/stores/limits-store.ts';
import { loadPlay, usePlay } from '../client/stores/play-store.ts';
import { useAnswer } from '../client/use-answer.ts';
import { useEscape } from '../kit/device/keyboard.ts';
import { Icon } from '../kit/icon.tsx';
import { Page } from '../kit/pages/page.tsx';
import { vorlHref } from '../kit/pages/routes.ts';
import { SidePage } from '../kit/pages/side-page.tsx';
import { BackLink } from '../kit/pages/way-back.tsx';
import { EmptyState } from '../kit/states/empty-state.tsx';
import { Loading } from '../kit/states/loading.tsx';
import { WhenLoaded } from '../kit/states/when-loaded.tsx';
import { useNow } from '../kit/timers.ts';
import { useSteady } from '../kit/use-steady.ts';
import { formatCount, formatCounted } from '../kit/words/counts.ts';
import { dayAt, dayPhase, sceneSentence } from './light/calendar.ts';
import { Flame, Sparkle } from './play/play-icons.tsx';
import { nextLevelText, streakSummary } from './play/play-texts.ts';
import { QuickChatPopover } from './quick-chat/quick-chat-popover.tsx';
import { useFreshPlaces } from './scene/places/fresh-places.ts';
import { LevelRing, PlaceInfoCard } from './scene/places/places-panel.tsx';
import { VillageView } from './scene/village-view.tsx';
import type { VillageVorl } from './scene/villagers/village-vorl.ts';
import { EMPTY_ACTIVITY, isOut, useVorlActivity, workSummary } from './scene/villagers/vorl-activity.ts';
import { useVorlTouch } from './scene/villagers/vorl-touch.ts';
import { useTempers } from './temper/use-temper.ts';
import { VillageDetails } from './village-details.tsx';
import type { PlaceId } from './world/places.ts';
import './village-screen.css';

/**
 * Play that hasn't loaded yet is not the same as play that is off: the first shows the loader, the
 * second the empty state. That one offers the way to Settings if play is allowed, and otherwise
 * names who keeps it off.
 */
export function VillageScreen() {
  const play = usePlay();
  const limits = useLimits();
  // The living village is a component of its own, so its requests and hooks don't run while play
  // is off or still loading.
  if (play?.enabled) return <LivingVillage play={play} />;
  return (
    <SidePage label="Village" back={{ href: '#/chats', name: 'Vorls' }}>
      <Page title="Village">
        {!play && <Loading />}
        {play && (
          <EmptyState
            art={<Avatar look={RESTING_LOOK} mood="paused" size={96} title="" />}
            title="Play mode is off"
          >
            {play.allowed
              ? 'Turn it on in Settings to grow a little village with your vorls.'
              : `${guardianOf(limits)} keeps Play mode off.`}
            {play.allowed && (
              <a className="button village-settings" href="#/settings/play">
                Open Settings
              </a>
            )}
          </EmptyState>
        )}
      </Page>
    </SidePage>
  );
}

/**
 * Brings several sources together: the play view, the loaded state, and what the vorls are doing,
 * feeling and being touched with. They are merged into one list of villagers, which the scene and
 * the details sheet both draw from.
 */
function LivingVillage({ play }: { play: Playing }) {
  const { level } = play.village;
  // The scene, the card and the details share this choice, so a place picked in the details is
  // still selected once they close.
  const [selected, setSelected] = useState<PlaceId | null>(null);
  const [showsDetails, setShowsDetails] = useState(false);
  const now = useNow(60_000);
  // A new play view may mean a new vorl.
  const { answer: state, problem, refresh } = useAnswer(api.state, play);
  const buildings = useSteady(play.village.buildings);
  const fresh = useFreshPlaces(level);
  // toSorted makes a copy and leaves the loaded answer in its order. The memo matters too:
  // useTempers has this array among its effect's dependencies, and a new one on each render would
  // run that effect each time.
  const vorls = useMemo(() => state?.vorls.toSorted(byTime) ?? [], [state]);
  const activities = useVorlActivity(vorls.map(({ id }) => id));
  // This comes before useVorlTouch, which needs the tempers to work on.
  const tempers = useTempers(vorls);
  const { popover, closePopover, lift, calls, press, handlers } = useVorlTouch(tempers);

  // Until the state has loaded there is no timezone to pass, so dayAt gets undefined and the
  // result is worked out again when the state arrives.
  const { zone, date, hour, season, weather } = useMemo(
    () => dayAt(now, state?.owner?.timezone),
    [now, state],
  );
  // Once the new view carries today's date the two agree and this rests. If the answer still has
  // the old day, neither dependency has changed, so it doesn't ask again in a loop.
  useEffect(() => {
    // No event tells of midnight, after which the owner hasn't been here "today".
    if (date !== play.day) void loadPlay();
  }, [date, play.day]);

  const villagers = vorls.map((vorl): VillageVorl => {
    const { id, name, look } = vorl;
    const activity = activities[id] ?? EMPTY_ACTIVITY;
    // A vorl that was never touched has no look. The empty object leaves its mood and the rest
    // undefined.
    const { mood, flush, facing, bubble } = tempers.looks.get(id) ?? {};
    // An outUntil of 0 lies in the past, so a vorl nobody called isn't kept out by it.
    const { waves = 0, outUntil = 0 } = calls[id] ?? {};
    // The popover holds one id, so at most one vorl listens. Listening also counts as being out,
    // which keeps the vorl outside even after its outUntil has passed.
    const listening = popover?.id === id;
    // asleep has two causes, a paused status or quiet hours in the owner's zone. lift goes to the
    // one vorl being lifted and is null for the rest.
    return {
      id,
      name,
      look,
      mood,
      flush,
      facing,
      bubble,
      listening,
      asleep: vorl.status === 'paused' || inQuietHours(now, zone, vorl.proactive.quietHours),
      out: listening || outUntil > now.getTime() || isOut(activity, now.getTime()),
      work: workSummary(activity),
      lift: lift?.id === id ? lift : null,
      wave: waves,
    };
  });
  // Undefined when the vorl has left the list while its popover was open; the popover is then not
  // drawn.
  const listener = villagers.find(({ listening }) => listening);

  // The details show a card for the same place, so this one gives way while they are open. Escape
  // then leaves the choice alone as well.
  const showsCard = selected !== null && !showsDetails;
  useEscape(() => showsCard && setSelected(null));

  // The popover is keyed by the vorl's id, so going from one vorl to another starts it afresh
  // instead of carrying its state over. Opening the details takes it off the page but doesn't call
  // closePopover, so it comes back when they close.
  return (
    <div className="village-screen">
      <VillageBar play={play} onDetails={() => setShowsDetails(true)} />
      <WhenLoaded isLoaded={!!state} problem={problem} refresh={refresh} trouble="The village didn't load">
        <VillageView
          label={`Your village at level ${level}, with ${formatCounted(vorls.length, 'vorl')}. ${sceneSentence(season, weather, dayPhase(hour))}`}
          {...{ hour, season, weather, level, buildings, fresh, selected }}
          vorls={villagers}
          onSelect={setSelected}
          onVorlPress={press}
          vorlHandlers={handlers}
        />
      </WhenLoaded>
      {popover && listener && !showsDetails && (
        <QuickChatPopover
          key={listener.id}
          vorlId={listener.id}
          anchor={popover.anchor}
          mood={listener.mood}
          flush={listener.flush}
          sulking={listener.facing === 'away'}
          onClose={closePopover}
          onOpenChat={() => window.location.assign(vorlHref(listener.id))}
        />
      )}
      {showsCard && (
        <div className="village-pop" role="status">
          <PlaceInfoCard
            key={selected}
            id={selected}
            village={play.village}
            onClose={() => setSelected(null)}
          />
        </div>
      )}
      {showsDetails && (
        <VillageDetails
          play={play}
          vorls={villagers}
          selected={selected}
          onSelect={setSelected}
          onClose={() => setShowsDetails(false)}
        />
      )}
    </div>
  );
}

/**
 * The level chip and the Details button both open the same sheet. The streak and sparkle chips
 * have the role of an image with a label, so a screen reader says what the number means and not
 * just the number.
 */
function VillageBar({
  play: { village, streak, sparkles },
  onDetails,
}: {
  play: Playing;
  onDetails(): void;
}) {
  // Formatted once, so the number shown and the one in the label can't differ.
  const balance = formatCount(sparkles.balance);
  return (
    <header className="village-bar">
      <h1 className="for-screen-readers">Village</h1>
      <BackLink className="village-chip is-round" href="#/chats" aria-label="Back to your vorls">
        <Icon name="back" strokeWidth={2.2} />
      </BackLink>
      <button
        type="button"
        className="village-chip"
        aria-label={`Level ${village.level}. ${nextLevelText(village)}. Open details`}
        onClick={onDetails}
      >
        <LevelRing progress={village.progress} size={22} stroke={3.4} />
        Level {village.level}
      </button>
      <span className="village-chip" role="img" aria-label={streakSummary(streak).headline}>
        <Flame isLit={streak.today} />
        {streak.current}
      </span>
      <span className="village-chip" role="img" aria-label={`${balance} sparkles`}>
        <Sparkle />
        {balance}
      </span>
      <button
        type="button"
        className="village-chip is-details"
        aria-label="Village details"
        onClick={onDetails}
      >
        <Icon name="grid" size={19} strokeWidth={2} />
        <span>Details</span>
      </button>
    </header>
  );
}
