/** Where worn items attach to a body, in the 100 × 100 units of the drawing (y grows downward). */
export interface Anchors {
  /** The body's centre line. */
  cx: number;
  /** The middle of a hat's brim, half the width of the head's top, and the tilt of hats in degrees. */
  head: { x: number; y: number; w: number; rot: number };
  /** The middle of the neck line and half the width of what hangs there. */
  neck: { x: number; y: number; w: number };
  /** The height of the shoulders and how far each is from the centre line. */
  back: { y: number; w: number };
  hand: { x: number; y: number };
  /** The ellipse round the body on which auras place their pieces. */
  aura: { x: number; y: number; rx: number; ry: number };
}

export type AnchorChanges = { [Place in keyof Anchors]?: Partial<Anchors[Place]> };

export function anchorsFor(faceY: number, top: number, changes: AnchorChanges = {}): Anchors {
  const { cx = 50 } = changes;
  return {
    cx,
    head: { x: cx, y: top, w: 19, rot: 0, ...changes.head },
    neck: { x: cx, y: faceY + 17, w: 28, ...changes.neck },
    back: { y: faceY + 4, w: 31, ...changes.back },
    hand: { x: cx + 30, y: faceY + 12, ...changes.hand },
    aura: { x: cx, y: faceY, rx: 46, ry: 40, ...changes.aura },
  };
}
