// The village as a picture: drawn when hour, level or vorls change, and moved by its stage in between.

import {
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { FestiveLayer } from '../drawings/festive.tsx';
import { BackdropLayer, CloudLayer } from '../drawings/landscape/backdrop.tsx';
import { FarHills } from '../drawings/landscape/hills.tsx';
import { FrontLayer } from '../drawings/landscape/land.tsx';
import { WeatherOverlay } from '../drawings/landscape/weather.tsx';
import { WorkBenchSpot } from '../drawings/props.tsx';
import { SceneDefs } from '../drawings/scene-defs.tsx';
import { SceneSuffix } from '../drawings/scene-kit.tsx';
import type { Season, Weather } from '../light/calendar.ts';
import { dayPhase, seasonLine } from '../light/calendar.ts';
import { paletteAt } from '../light/palette.ts';
import type { VillageFit } from '../stage/camera.ts';
import { fitVillage } from '../stage/camera.ts';
import { VillageStage } from '../stage/stage.ts';
import { StageContext, useStage } from '../stage/stage-context.ts';
import { growthAt } from '../world/growth.ts';
import { svg } from '../world/path-text.ts';
import type { PlaceId } from '../world/places.ts';
import { PLACE_SPOTS, PLACES } from '../world/places.ts';
import type { Layer } from '../world/village-map.ts';
import { HOME_SPOTS, homesCentre, PARALLAX, VILLAGE_WORLD, villageFocus } from '../world/village-map.ts';
import { MidLayer, meadowScenery } from './layers.tsx';
import { LookAround } from './look-around.tsx';
import { nextPlace } from './places/place-cards.ts';
import type { Places } from './places/place-slot.tsx';
import { createHoverStore } from './villagers/hover.ts';
import type { VillageVorl } from './villagers/village-vorl.ts';
import { villagerHere } from './villagers/village-vorl.ts';
import type { VorlHandlers } from './villagers/villager.tsx';
import { VillagerGate } from './villagers/villager.tsx';
import type { PressVorl } from './villagers/vorl-home.tsx';
import { VorlHome } from './villagers/vorl-home.tsx';
import { WorkSign } from './villagers/work-sign.tsx';
import './village.css';

interface VillageViewProps extends Pick<Places, 'buildings' | 'fresh' | 'selected' | 'onSelect'> {
  label: string;
  /** With its minutes as a fraction. */
  hour: number;
  season: Season;
  weather: Weather;
  level: number;
  /** The first six have a house. */
  vorls: VillageVorl[];
  /**
   * Goes to the houses, while `vorlHandlers` goes to the figures.
   */
  onVorlPress: PressVorl;
  vorlHandlers: VorlHandlers;
}

/**
 * React draws the scene, and the stage moves it through the elements that layers and figures hand
 * over. The stage reports back through three setters only: the fit, which edges are reached, and
 * that someone has looked around.
 */
export function VillageView(props: VillageViewProps) {
  const { label, hour, season, weather, level, buildings, fresh, selected, onSelect, vorls } = props;
  const root = useRef<HTMLDivElement>(null);
  const suffix = useId();
  // A fit for an empty size, which stands until the stage calls `onFit`.
  const [fit, setFit] = useState(() => fitVillage(0, 0));
  const [edges, setEdges] = useState({ left: false, right: false });
  const [hasLooked, setHasLooked] = useState(false);
  // Made in the state's initialiser, so one stage lasts as long as the view. It can keep these
  // callbacks for good, since React's setters never change.
  const [stage] = useState(
    () => new VillageStage({ onFit: setFit, onEdges: setEdges, onLook: () => setHasLooked(true) }),
  );
  // One store for all houses and figures. The view passes it on without subscribing, so a hover
  // doesn't draw the whole village again.
  const [hot] = useState(createHoverStore);

  // The palette must stay the same object while hour, season and weather do: `sameVillager`
  // compares it with ===, and a new one would draw every figure again.
  const p = useMemo(() => paletteAt(hour, season, weather), [hour, season, weather]);
  const growth = useMemo(() => growthAt(level), [level]);
  // `unit` is the inverse of the scale, so a scale of 2 gives 0.5. Only `fit.scale` is a
  // dependency, so a fit that differs in other fields leaves places and scenery as they are.
  const places = useMemo(
    () => ({ buildings, fresh, selected, onSelect, next: nextPlace(buildings), unit: 1 / fit.scale }),
    [buildings, fresh, selected, onSelect, fit.scale],
  );
  const scenery = useMemo(() => meadowScenery(p, growth, places, weather), [p, growth, places, weather]);
  // Vorls get their slots by position in the list, so a new order moves them to other houses. A
  // slot without a vorl is left out, and vorls beyond the last slot get neither house nor figure.
  const homes = HOME_SPOTS.flatMap((slot, index) =>
    vorls[index] ? { vorl: vorls[index], slot, index } : [],
  );
  // Each house carries its y, as the scenery does, so that both can be sorted into one painting
  // order.
  const houses = homes.map((home) => ({
    y: home.slot.y,
    node: (
      <VorlHome
        key={home.vorl.id}
        {...home}
        p={p}
        banner={growth.banners}
        hot={hot}
        onPress={props.onVorlPress}
      />
    ),
  }));
  // With a range of 8 or less there is nothing worth panning: the view then takes no focus and
  // shows neither hint nor controls.
  const canLook = fit.range > 8;

  // React runs the layout effects and refs of children first, so layers and figures register with
  // the stage before it is attached. The function that `attach` returns is the cleanup.
  useLayoutEffect(() => (root.current ? stage.attach(root.current) : undefined), [stage]);
  // Must stay below the attaching effect: effects of one component run in the order they are
  // written, so the focus is set on an attached stage.
  useCamera(stage, fit, places, homes.length);

  // SVG paints in document order. Sorting by y puts what stands lower in the picture in front, and
  // at an equal y the scenery stays behind the house. Benches and figures follow after all of
  // these and so are never hidden by a house. The figures are sorted in a copy, so `homes` keeps
  // the order of its slots.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a picture with links in it is no part of a form
    <div
      ref={root}
      className="village-view"
      role="group"
      aria-label={label}
      aria-describedby={canLook ? `hint${suffix}` : undefined}
      tabIndex={canLook ? 0 : undefined}
      data-pannable={canLook}
      data-phase={dayPhase(hour)}
    >
      <StageContext value={stage}>
        <SceneSuffix value={suffix}>
          <svg
            className="village-svg"
            role="none"
            viewBox={svg`0 ${fit.top} ${VILLAGE_WORLD.width} ${fit.bottom - fit.top}`}
            preserveAspectRatio="xMidYMax slice"
          >
            <SceneDefs p={p} top={fit.top} />
            <ParallaxLayer name="backdrop">
              <BackdropLayer p={p} fit={fit} hour={hour} />
            </ParallaxLayer>
            <ParallaxLayer name="clouds">
              <CloudLayer p={p} weather={weather} growth={growth} />
            </ParallaxLayer>
            <ParallaxLayer name="far">
              <FarHills p={p} />
            </ParallaxLayer>
            <ParallaxLayer name="mid">
              <MidLayer p={p} places={places} />
            </ParallaxLayer>
            <ParallaxLayer name="main">
              {[...scenery, ...houses].sort((a, b) => a.y - b.y).map(({ node }) => node)}
              {homes.map(
                ({ vorl, slot }) =>
                  villagerHere(vorl) === 'working' && <WorkBenchSpot key={vorl.id} p={p} slot={slot} />,
              )}
              {homes
                .toSorted((a, b) => a.slot.y - b.slot.y)
                .map((home) => (
                  <VillagerGate key={home.vorl.id} {...home} p={p} hot={hot} handlers={props.vorlHandlers} />
                ))}
              <FestiveLayer p={p} growth={growth} weather={weather} />
            </ParallaxLayer>
            <ParallaxLayer name="front">
              <FrontLayer p={p} bottom={fit.bottom} />
            </ParallaxLayer>
            <WeatherOverlay p={p} weather={weather} />
          </svg>
        </SceneSuffix>
        <div className="village-signs" aria-hidden="true">
          {homes.map(({ vorl }) => (
            <WorkSign key={vorl.id} vorl={vorl} />
          ))}
        </div>
      </StageContext>
      <div className="village-season" aria-hidden="true">
        {seasonLine(season, weather)}
      </div>
      {canLook && (
        <LookAround
          hintId={`hint${suffix}`}
          hasLooked={hasLooked}
          edges={edges}
          onLook={(dx) => stage.glideBy(dx)}
        />
      )}
    </div>
  );
}

function ParallaxLayer({ name, children }: { name: Layer; children: ReactNode }) {
  const stage = useStage();
  // Without useCallback each render would make a new ref function, and React would take the layer
  // from the stage and hand it back every time.
  const register = useCallback((element: Element | null) => stage?.setLayer(name, element), [stage, name]);
  return (
    <g ref={register} data-layer={name} aria-hidden={name !== 'main'}>
      {children}
    </g>
  );
}

/** The camera starts at the homes, and goes to a place that is new or selected. */
function useCamera(
  stage: VillageStage,
  fit: VillageFit,
  { next, fresh, selected }: Places,
  homes: number,
): void {
  // Depends on the number of homes, the visible part and the next place to come, if there is one.
  // The effect below sets it again only when the value changes.
  const focus = villageFocus(homes, fit.visible, next ? PLACE_SPOTS[next.id] : null);
  useLayoutEffect(() => stage.setFocus(focus), [stage, focus]);

  // As an effect event it reads the latest stage and number of homes without being a dependency.
  // Otherwise a vorl moving in would send the camera back to the selected place.
  const show = useEffectEvent((id: PlaceId, onlyIfHidden: boolean) => {
    if (id === 'home') stage.reveal(homesCentre(homes), 1);
    else stage.reveal(PLACE_SPOTS[id].x, PARALLAX[PLACE_SPOTS[id].layer], onlyIfHidden);
  });
  // `map` makes a new array, so the sort leaves PLACES alone. When several places are fresh, the
  // one whose id sorts first is taken. Without a fresh one this is undefined and the camera stays.
  const newest = PLACES.map(({ id }) => id)
    .sort()
    .find((id) => fresh.includes(id));
  // `void` keeps the effect from returning a value that React would take for a cleanup. A fresh
  // place is revealed only if it is hidden.
  useEffect(() => void (newest && show(newest, true)), [newest]);
  // A selected place is revealed even if it is in view already. This effect runs second, so the
  // selection has the last word when both change at once.
  useEffect(() => void (selected && show(selected, false)), [selected]);
}
