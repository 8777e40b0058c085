// A vorl's figure. It is drawn here and moved by the stage.

import {
  type DOMAttributes,
  memo,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Avatar } from '../../../avatar/avatar.tsx';
import { darken, lighten } from '../../../avatar/colors.ts';
import { fnv1a } from '../../../kit/seeds.ts';
import type { Lit } from '../../drawings/scene-kit.tsx';
import type { Here } from '../../stage/figure.ts';
import { useStage } from '../../stage/stage-context.ts';
import { makeWanderPlan } from '../../stage/wander.ts';
import { placeAt } from '../../world/path-text.ts';
import { doorPoint, restPoint, wanderRegion } from '../../world/village-map.ts';
import type { HoverStore } from './hover.ts';
import { hoverHandlers, useIsHot } from './hover.ts';
import { SpeechBubble } from './speech-bubble.tsx';
import { sameVillager, villagerHere } from './village-vorl.ts';
import type { Home } from './vorl-home.tsx';
import './villager.css';

/**
 * These are spread after the hover handlers, so one with the same name, such as `onFocus`, would
 * replace the hover's.
 */
export type VorlHandlers = (vorlId: string) => DOMAttributes<SVGGElement>;

interface GateProps extends Home, Lit {
  hot: HoverStore;
  handlers: VorlHandlers;
}

/** A figure exists from when its vorl comes out until it has walked back in. */
export const VillagerGate = memo(function VillagerGate(props: GateProps) {
  const here = villagerHere(props.vorl);
  // A vorl that is out on the first render simply stands there. One that comes out later has
  // `emerge` set.
  const [gate, setGate] = useState({ isShown: here !== 'inside', emerge: false });
  // Only the way out is handled here. When `here` turns to 'inside' the gate stays open, so the
  // figure can still walk home, and it closes when the stage calls `onInside`.
  if (here !== 'inside' && !gate.isShown) setGate({ isShown: true, emerge: true });
  const hide = () => setGate({ isShown: false, emerge: true });
  return gate.isShown && <Villager {...props} here={here} emerge={gate.emerge} onInside={hide} />;
}, sameVillager);

interface VillagerProps extends GateProps {
  here: Here;
  emerge: boolean;
  onInside(): void;
}

const HEART = 'M0 5.4C-8-.4-5.6-6-2.6-6Q-.8-6 0-4.2Q.8-6 2.6-6C5.6-6 8-.4 0 5.4Z';

/**
 * The nested groups each take one motion, so that they add up instead of overwriting each other:
 * the stage gets root, held, hand and body by ref, and the groups between them are left to the
 * styles.
 */
function Villager(props: VillagerProps) {
  const { p, vorl, slot, hot, handlers, here } = props;
  const { id, look, mood, bubble } = vorl;
  // A slot with scale 0.5 gives a figure of 31. The measures below are fractions of this size.
  const size = 62 * slot.scale;
  const isHot = useIsHot(hot, id);
  // A mood, a bubble or being dragged comes before the pleasure of being hovered.
  const isPleased = isHot && !(mood || bubble || vorl.lift);
  // For the stage, an open quick chat counts the same as a hover.
  const parts = useRig(props, size, isHot || vorl.listening);
  return (
    <g
      ref={parts.root}
      className="v-vorl"
      data-vorl-id={id}
      data-vorl-drag=""
      data-hot={isPleased}
      data-here={here}
      {...hoverHandlers(hot, id)}
      {...handlers(id)}
    >
      <ellipse
        ref={parts.shadow}
        cx={-p.lightX * p.shadowLen * size * 0.12}
        cy={1.5}
        rx={size * 0.34 * (1 + p.shadowLen * 0.3)}
        ry={size * 0.07}
        fill={p.shadow}
        opacity={p.shadowOpacity * 1.4 + 0.04}
      />
      <g ref={parts.held}>
        <rect className="v-grip" x={-size / 2} y={-size} width={size} height={size} fill="transparent" />
        <g className="v-vorl-hop">
          <g ref={parts.hand}>
            <ellipse
              cy={-6}
              rx={4.4}
              ry={7}
              fill={lighten(look.color, 0.12)}
              stroke={darken(look.color, 0.12)}
              strokeWidth={0.8}
            />
          </g>
          <g ref={parts.body}>
            <g data-reaction="">
              <g transform={placeAt(-size / 2, -size * 0.88)}>
                <Avatar
                  look={look}
                  size={size}
                  title=""
                  still={!mood}
                  mood={mood ?? (isPleased ? 'happy' : 'idle')}
                  flush={vorl.flush}
                  facing={vorl.facing}
                />
              </g>
            </g>
          </g>
          <g transform={placeAt(size * 0.32, -size)}>
            <path className="v-heart" d={HEART} fill="#ff6f91" />
          </g>
        </g>
        <SpeechBubble text={bubble} size={size} />
      </g>
    </g>
  );
}

/** Hands the figure's elements to the stage, and tells it what happens to the vorl. */
function useRig({ vorl, slot, index, here, emerge, onInside }: VillagerProps, size: number, hot: boolean) {
  const stage = useStage();
  const { id, wave, lift } = vorl;
  const [root, held, body, hand] = [useRef(null), useRef(null), useRef(null), useRef(null)];
  const shadow = useRef(null);
  // The gate passes a new `onInside` on each render. The effect event calls the latest one without
  // adding the rig again.
  const wentInside = useEffectEvent(onInside);
  // Read when the rig is added. As dependencies of that effect, `here` and `hot` would remove and
  // add the figure on every hover.
  const input = useEffectEvent(() => ({ here, hot }));

  // A layout effect, because the elements must be there and placed before the first paint. A new
  // slot, size or order replaces the rig, and what `addRig` returns serves as the cleanup.
  useLayoutEffect(() => {
    const rest = restPoint(slot);
    const rig = {
      id,
      root: root.current,
      held: held.current,
      body: body.current,
      hand: hand.current,
      shadow: shadow.current,
      plan: makeWanderPlan(fnv1a(id), wanderRegion(slot), rest, -slot.side),
      door: doorPoint(slot),
      rest,
      bench: slot.side,
      size,
      order: index,
      emerge,
      onInside: () => wentInside(),
    };
    return stage?.addRig(rig, input());
  }, [stage, id, slot, size, index, emerge, root, held, body, hand]);
  // Passive effects run after layout effects, so on mounting the rig is already there. Later
  // changes of `here` and `hot` reach it through this line alone.
  useEffect(() => stage?.setRig(id, { here, hot }), [stage, id, here, hot]);
  useEffect(() => stage?.setHeld(id, lift), [stage, id, lift]);

  // Starts at the current count, so a figure doesn't wave just because it appears. A change from 3
  // to 4 while it is shown makes it greet, and a new stage with the same count doesn't.
  const waved = useRef(wave);
  useEffect(() => {
    if (waved.current !== wave) stage?.greet(id);
    waved.current = wave;
  }, [stage, id, wave]);

  return { root, held, body, hand, shadow };
}
