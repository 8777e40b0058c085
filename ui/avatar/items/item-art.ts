import type { ReactNode } from 'react';
import type { Anchors } from '../anchors.ts';
import type { BodyPaint } from '../body/body-details.tsx';

/** What an item's drawing knows of the vorl that wears it. */
export interface ItemPaint extends BodyPaint {
  a: Anchors;
  face: { x: number; y: number; gap: number };
}

type ItemLayer = (paint: ItemPaint) => ReactNode;

/** A drawing's parts behind the body and in front of it. */
export interface ItemArt {
  behind?: ItemLayer;
  front?: ItemLayer;
}
