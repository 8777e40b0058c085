// The village's places as a list and as a card, and the ring of its level.

import { memo, type ReactNode, useId } from 'react';
import { clamp } from '../../../../core/foundation/vocabulary/clamp.ts';
import type { VillageInfo } from '../../../../core/foundation/vocabulary/play.ts';
import { Icon } from '../../../kit/icon.tsx';
import { House } from '../../drawings/buildings/house.tsx';
import { PLACE_ART } from '../../drawings/buildings/place-art.ts';
import { PropDefs } from '../../drawings/scene-defs.tsx';
import { SceneSuffix } from '../../drawings/scene-kit.tsx';
import { BASE_PALETTE } from '../../light/palette-tables.ts';
import type { PlaceId, VillagePlace } from '../../world/places.ts';
import { ALL_PLACES } from '../../world/places.ts';
import type { PlaceState } from './place-cards.ts';
import { placeButtonLabel, placeState, placeWhen } from './place-cards.ts';
import './places-panel.css';

/** A place as it stands on a summer day, or its outline while it hasn't arrived. */
const PlaceArt = memo(function PlaceArt({ place, state }: { place: VillagePlace; state: PlaceState }) {
  // Each drawing has an id suffix of its own, because the list puts many of these svgs, each with
  // its own PropDefs, on one page.
  const suffix = useId();
  // The box is left, top, width and height in scene units. The viewBox widens it by 8 on every
  // side, so a box of 100, 50, 40, 60 gives "92 42 56 76".
  const [left, top, width, height] = place.box;
  const p = BASE_PALETTE;
  // Home has no lookup in PLACE_ART. A null here makes the drawing fall back to House.
  const Art = place.id === 'home' ? null : PLACE_ART[place.id];
  return (
    <svg
      className="place-art"
      data-state={state}
      viewBox={`${left - 8} ${top - 8} ${width + 16} ${height + 16}`}
      preserveAspectRatio="xMidYMax"
      aria-hidden="true"
    >
      {state === 'arrived' ? (
        <SceneSuffix value={suffix}>
          <PropDefs p={p} names={['bench', 'lamp', 'bush']} />
          {Art ? <Art p={p} /> : <House p={p} roof={p.accent} sleeping={false} banner={false} seed={0} />}
        </SceneSuffix>
      ) : (
        <path className="place-outline" d={place.outline} />
      )}
    </svg>
  );
});

interface PlaceListProps {
  buildings: readonly string[];
  selected: PlaceId | null;
  /**
   * Null clears the selection.
   */
  onSelect(id: PlaceId | null): void;
}

/**
 * The list holds no selection itself: it shows what `selected` says and reports each press to its
 * parent.
 */
export function PlaceList({ buildings, selected, onSelect }: PlaceListProps) {
  return (
    <ul className="place-list" aria-label="The village's things">
      {ALL_PLACES.map((place) => {
        // One state decides the drawing, the spoken label and the small note, so the three can't
        // disagree.
        const state = placeState(place.id, buildings);
        // A press on the selected place passes null, so the same button opens and closes it.
        const isSelected = place.id === selected;
        return (
          <li key={place.id}>
            <button
              type="button"
              data-state={state}
              aria-pressed={isSelected}
              aria-label={placeButtonLabel(place, state)}
              onClick={() => onSelect(isSelected ? null : place.id)}
            >
              <PlaceArt place={place} state={state} />
              <span>{place.name}</span>
              <small data-note={state === 'arrived' ? '\u00a0' : `Level ${place.level}`} />
            </button>
          </li>
        );
      })}
    </ul>
  );
}

export function PlaceInfoCard({
  id,
  village,
  onClose,
}: {
  id: PlaceId;
  village: VillageInfo;
  onClose(): void;
}) {
  const place = ALL_PLACES.find((one) => one.id === id);
  // An id that ALL_PLACES doesn't have draws no card.
  if (!place) return null;
  // Worked out from the village's buildings by the same function as in the list, so card and list
  // agree.
  const state = placeState(id, village.buildings);
  return (
    <section className="place-card" aria-label={place.name} data-state={state}>
      <PlaceArt place={place} state={state} />
      <div>
        <h2>{place.name}</h2>
        <strong>{placeWhen(place, village)}</strong>
        <p>{place.blurb}</p>
      </div>
      <button type="button" className="icon-button" aria-label={`Close ${place.name}`} onClick={onClose}>
        <Icon name="x" size={16} />
      </button>
    </section>
  );
}

interface LevelRingProps {
  /**
   * A fraction from 0 to 1. Values outside are clamped when the ring is drawn.
   */
  progress: number;
  size: number;
  stroke: number;
  children?: ReactNode;
}

/** A new level still shows a sliver. */
export function LevelRing({ progress, size, stroke, children }: LevelRingProps) {
  // Half the stroke lies outside the radius, so the radius is reduced to keep the ring within its
  // svg: size 40 and stroke 4 give r 18 and an outer edge at 20. With a pathLength of 100 the
  // dashes count in percent. Progress 0.25 gives "25 100", one dash and a gap too long for a
  // second, and progress 0 gives a dash of 3.
  const ring = { cx: size / 2, cy: size / 2, r: (size - stroke) / 2, strokeWidth: stroke, pathLength: 100 };
  return (
    <span className="level-ring" aria-hidden="true">
      <svg width={size} height={size} aria-hidden="true">
        <circle {...ring} stroke="currentColor" strokeOpacity={0.16} />
        <circle {...ring} stroke="#ffb52e" strokeDasharray={`${clamp(progress, 0.03, 1) * 100} 100`} />
      </svg>
      {children && <b>{children}</b>}
    </span>
  );
}
