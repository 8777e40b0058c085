/*
 * Draws a vorl's house as a link. A click doesn't follow the link but hands the vorl's id and the
 * link's screen rectangle to onPress, while hover goes through the shared store. The data-home-of
 * attribute is how useVorlTouch finds this link again to give it back the focus.
 */
import { type MouseEvent, memo } from 'react';
import { vorlHref } from '../../../kit/pages/routes.ts';
import { House } from '../../drawings/buildings/house.tsx';
import type { Lit } from '../../drawings/scene-kit.tsx';
import { Placed } from '../../drawings/scene-kit.tsx';
import type { HomeSpot } from '../../world/village-map.ts';
import type { HoverStore } from './hover.ts';
import { hoverHandlers } from './hover.ts';
import type { VillageVorl } from './village-vorl.ts';
import { homeLabel, sameVillager, villagerHere } from './village-vorl.ts';

/** A vorl with its house. */
export interface Home {
  vorl: VillageVorl;
  slot: HomeSpot;
  /** Its place in the village's order. */
  index: number;
}

export type PressVorl = (vorlId: string, rect: DOMRect) => void;

interface VorlHomeProps extends Home, Lit {
  banner: boolean;
  hot: HoverStore;
  onPress: PressVorl;
}

/**
 * Here sameVillager replaces memo's own comparison of props, so a new prop has to be covered there
 * too, or the house may go on showing the old value.
 */
export const VorlHome = memo(function VorlHome({
  p,
  vorl,
  slot,
  index,
  banner,
  hot,
  onPress,
}: VorlHomeProps) {
  function press(event: MouseEvent): void {
    event.preventDefault();
    onPress(vorl.id, event.currentTarget.getBoundingClientRect());
  }
  // The seed comes from the order: index 0, 1 and 2 give 1, 8 and 15.
  return (
    <a
      className="v-home"
      href={vorlHref(vorl.id)}
      aria-label={homeLabel(vorl)}
      data-reveal={`${slot.x},1`}
      data-home-of={vorl.id}
      onClick={press}
      {...hoverHandlers(hot, vorl.id)}
    >
      <Placed at={slot}>
        <House
          p={p}
          roof={vorl.look.color}
          sleeping={villagerHere(vorl) === 'inside'}
          banner={banner}
          seed={index * 7 + 1}
        />
        <rect className="v-focus" x={-54} y={-96} width={108} height={104} rx={14} />
      </Placed>
    </a>
  );
}, sameVillager);
