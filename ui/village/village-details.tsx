// The village in words and numbers: its level, its places, the streak, the sparkles and who lives in it.

import type { Playing } from '../../core/foundation/vocabulary/play.ts';
import { Avatar } from '../avatar/avatar.tsx';
import { useLimits } from '../client/stores/limits-store.ts';
import { Icon } from '../kit/icon.tsx';
import { vorlHref } from '../kit/pages/routes.ts';
import { Sheet } from '../kit/sheets/sheet.tsx';
import { formatCount } from '../kit/words/counts.ts';
import { Flame, Sparkle } from './play/play-icons.tsx';
import {
  levelBringsText,
  milestoneText,
  nextLevelText,
  restDaysText,
  streakSummary,
  streakTip,
} from './play/play-texts.ts';
import { placeState } from './scene/places/place-cards.ts';
import { LevelRing, PlaceInfoCard, PlaceList } from './scene/places/places-panel.tsx';
import type { VillageVorl } from './scene/villagers/village-vorl.ts';
import { villagerHere } from './scene/villagers/village-vorl.ts';
import type { PlaceId } from './world/places.ts';
import { ALL_PLACES } from './world/places.ts';
import './village-details.css';

interface DetailsProps {
  play: Playing;
  vorls: VillageVorl[];
  /**
   * Null when no place is chosen, and then no card is shown.
   */
  selected: PlaceId | null;
  onSelect(id: PlaceId | null): void;
  onClose(): void;
}

/**
 * Keeps no state of its own. A choice in the list goes up through onSelect and comes back as
 * selected, and closing the card sends null the same way, so the caller's other views of the place
 * stay in step.
 */
export function VillageDetails({ play, vorls, selected, onSelect, onClose }: DetailsProps) {
  const { village } = play;
  // The count and the total both come from ALL_PLACES, so a building that isn't in that list can't
  // make it read more than the total.
  const arrived = ALL_PLACES.filter(({ id }) => placeState(id, village.buildings) === 'arrived');
  // With no vorls the whole list is left out, so a screen reader doesn't meet a labelled list with
  // nothing in it.
  return (
    <Sheet title="Your village" onClose={onClose}>
      <div className="village-details">
        <Level village={village} />
        <h3>
          In your village{' '}
          <small>
            {arrived.length} of {ALL_PLACES.length}
          </small>
        </h3>
        <PlaceList buildings={village.buildings} selected={selected} onSelect={onSelect} />
        {selected && <PlaceInfoCard id={selected} village={village} onClose={() => onSelect(null)} />}
        <div className="village-tiles">
          <StreakTile streak={play.streak} />
          <SparklesTile sparkles={play.sparkles} />
        </div>
        {vorls.length > 0 && <Villagers vorls={vorls} />}
        <p className="village-tip">
          <Icon name="bulb" size={17} color="#e6a100" />
          {streakTip(play)}
        </p>
        <small>Play mode is on. You can turn it off any time in Settings.</small>
      </div>
    </Sheet>
  );
}

/**
 * progress is a share from 0 to 1. The drawn bar is at least 2% wide so that a new level still
 * shows a sliver, while the spoken value stays true: 0.004 is drawn as 2% and read as 0.
 */
function Level({ village }: Pick<Playing, 'village'>) {
  const { level, progress } = village;
  const brings = levelBringsText(village);
  return (
    <div className="village-level">
      <LevelRing progress={progress} size={76} stroke={7}>
        {level}
      </LevelRing>
      <div>
        <h3>Level {level}</h3>
        <p>{nextLevelText(village)}</p>
        {brings && <small>{brings}</small>}
        <div
          role="progressbar"
          aria-label="Progress to the next level"
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={Math.round(progress * 100)}
        >
          <span style={{ width: `${Math.max(progress, 0.02) * 100}%` }} />
        </div>
      </div>
    </div>
  );
}

/**
 * There are two moons, and a day up to restDays counts as saved: with 1 the first is true and the
 * second false. React writes data-saved="false" out in full, so a style has to test the value and
 * not just whether the attribute is there.
 */
function StreakTile({ streak }: Pick<Playing, 'streak'>) {
  return (
    <section className="village-tile">
      <h3>
        <Flame isLit={streak.today} /> Streak
      </h3>
      <p>
        <b>{streak.current}</b> {streak.current === 1 ? 'day' : 'days'} in a row
      </p>
      <p>{streakSummary(streak).detail}</p>
      <p className="village-rest">
        {[1, 2].map((day) => (
          <Icon key={day} name="moon" size={15} data-saved={day <= streak.restDays} />
        ))}
        {restDaysText(streak)}
      </p>
      <small>{milestoneText(streak)}</small>
    </section>
  );
}

/**
 * The three numbers are separate: what can be spent, what came in today and what was earned in
 * all. A today of 0 gets a sentence instead of a number.
 */
function SparklesTile({ sparkles: { balance, today, earned } }: Pick<Playing, 'sparkles'>) {
  // The limits decide about the link to the shop alone; the numbers show either way.
  const { allows } = useLimits();
  return (
    <section className="village-tile">
      <h3>
        <Sparkle /> Sparkles
      </h3>
      <p>
        <b>{formatCount(balance)}</b> to spend
      </p>
      <p>{today > 0 ? `${formatCount(today)} earned today` : 'None earned yet today'}</p>
      <small>{formatCount(earned)} earned in all</small>
      {allows.shop && (
        <a href="#/shop">
          Open the shop <Icon name="chevron" size={14} />
        </a>
      )}
    </section>
  );
}

/**
 * The keys have to match what villagerHere returns. React draws nothing for null, so an idle vorl
 * has an empty badge.
 */
const BADGES = { working: 'building', inside: 'asleep', idle: null };

/**
 * The badge comes from villagerHere but the avatar's mood from asleep, so a change to one doesn't
 * carry over to the other. The avatar's title is empty because the name stands right beside it.
 */
function Villagers({ vorls }: { vorls: VillageVorl[] }) {
  return (
    <ul className="village-who" aria-label="Who lives here">
      {vorls.map((vorl) => (
        <li key={vorl.id}>
          <a href={vorlHref(vorl.id)}>
            <Avatar look={vorl.look} size={28} still mood={vorl.asleep ? 'paused' : 'idle'} title="" />
            <span>{vorl.name}</span> <small>{BADGES[villagerHere(vorl)]}</small>
          </a>
        </li>
      ))}
    </ul>
  );
}
