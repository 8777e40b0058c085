/*
 * Draws things held in the hand, looked up by item key and all of them in the front layer. Each
 * drawing is made round its own origin and handed to inHand for placing, with a sway or a grip
 * height where the item needs one. Those that define a gradient or a clip path take the uid and
 * start the id with it, because ids count for the whole page.
 */
import { starPath, swirlPath } from '../body/shape-paths.ts';
import { mirrorPair } from '../mirror-pair.tsx';
import type { ItemArt } from './item-art.ts';
import { GoldGradient, Highlight, inHand, Shine, Twinkle } from './item-pieces.tsx';

export const HAND_ITEMS: Record<string, ItemArt> = {
  'hand.balloon': { front: (paint) => inHand(paint, <Balloon uid={paint.uid} />, { sways: true }) },
  'hand.lollipop': { front: (paint) => inHand(paint, <Lollipop />) },
  'hand.icecream': { front: (paint) => inHand(paint, <IceCream uid={paint.uid} />, { gripY: -1 }) },
  'hand.wand': { front: (paint) => inHand(paint, <Wand />) },
  'hand.trophy': { front: (paint) => inHand(paint, <Trophy uid={paint.uid} />, { gripY: -3.4 }) },
};

/**
 * Painted from the string upward: the knot covers the string's upper end, and the balloon, whose
 * lower edge is at -28.9, closes over the top of the knot.
 */
function Balloon({ uid }: { uid: string }) {
  return (
    <>
      <radialGradient id={`${uid}-balloon`} cx={0.36} cy={0.3} r={0.8}>
        <stop offset={0} stopColor="#FFA9B8" />
        <stop offset={0.5} stopColor="#F5566F" />
        <stop offset={1} stopColor="#D23A55" />
      </radialGradient>
      <path
        d="M1 -27.4C4.4 -19 -3.4 -12 0 -2"
        fill="none"
        stroke="#9AA0AD"
        strokeWidth={0.9}
        strokeLinecap="round"
      />
      <path d="M-0.8 -29H2.8L1.8 -26.8H0.2Z" fill="#D23A55" />
      <ellipse
        cx={1}
        cy={-41.5}
        rx={10.6}
        ry={12.6}
        fill={`url(#${uid}-balloon)`}
        stroke="#C0314B"
        strokeWidth={0.8}
      />
      <Highlight x={-2.6} y={-46.5} rx={2.5} ry={4.3} turn={-25} opacity={0.55} />
    </>
  );
}

function Lollipop() {
  // Stroked twice, 3.2 wide and then 2.2, which leaves a darker edge of 0.5 on each side. The line
  // passes through the origin, and its upper end lies inside the candy, which is painted later and
  // hides it.
  const stick = 'M-1.5 3L9.4 -19';
  return (
    <g fill="none" strokeLinecap="round" strokeLinejoin="round">
      <path d={stick} stroke="#B9A98F" strokeWidth={3.2} />
      <path d={stick} stroke="#F8F0DD" strokeWidth={2.2} />
      <circle cx={10.6} cy={-24.4} r={9.8} fill="#FF6FA8" stroke="#D9487F" strokeWidth={0.9} />
      <Shine d={swirlPath(10.6, -24.4, 8.2, 2.2)} width={2} opacity={0.95} />
      <Highlight x={6.6} y={-29} rx={2.2} ry={1.2} turn={-35} opacity={0.6} />
    </g>
  );
}

/**
 * The slanted lines run past the cone and are cut off by the clip path; their mirror images cross
 * them to make the lattice. The scoops overlap, with 8.4 between centres of radii 7.8 and 6.9, so
 * the upper one has to come later to lie on top.
 */
function IceCream({ uid }: { uid: string }) {
  // Serves as clip, fill and outline. The outline comes after the lattice, so that the cut ends
  // lie under it.
  const cone = 'M-6.2 -8H6.2L0 11.5Z';
  return (
    <>
      <clipPath id={`${uid}-cone`}>
        <path d={cone} />
      </clipPath>
      <path d={cone} fill="#EDB86D" />
      <g clipPath={`url(#${uid}-cone)`} stroke="#C98E45" strokeWidth={0.9} opacity={0.85}>
        {mirrorPair(<path d="M-8 -9L4 12M-4 -9L8 12M-9 -3L7 9M-2 -9L10 6" />, 0)}
      </g>
      <path d={cone} fill="none" stroke="#C98E45" strokeLinejoin="round" />
      <g fill="#FFB3D1" stroke="#F58FB8" strokeWidth={0.9}>
        <circle cy={-12.8} r={7.8} />
        <path d="M-7 -9.4Q-6.6 -5.4 -5.2 -6.8Q-3.4 -4.6 -2.6 -8" strokeWidth={0.7} />
      </g>
      <circle cy={-21.2} r={6.9} fill="#A8ECD2" stroke="#7FD3B2" strokeWidth={0.9} />
      <Highlight x={-3.6} y={-24} rx={2} ry={1.2} turn={-35} opacity={0.6} />
      <Highlight x={-3.8} y={-15.8} rx={2.1} ry={1.2} turn={-35} opacity={0.55} />
      <path d="M1.4 -27.6Q4 -33 7.4 -33.6" fill="none" stroke="#3FAE6A" strokeLinecap="round" />
      <circle cx={1} cy={-27.4} r={2.7} fill="#E5484D" stroke="#B8343B" strokeWidth={0.7} />
      <circle cx={0.2} cy={-28.2} r={0.8} fill="#fff" opacity={0.8} />
    </>
  );
}

function Wand() {
  // Outlined by the wider stroke beneath, 0.6 on each side. The gold band's ends, 6.2, -12.6 and
  // 8.4, -17.4, lie on this line, so a change to the stick means moving the band and the star as
  // well.
  const stick = 'M-2.6 7L10 -21';
  return (
    <>
      <g strokeLinecap="round">
        <path d={stick} stroke="#6B422A" strokeWidth={3.4} />
        <path d={stick} stroke="#9A6A4C" strokeWidth={2.2} />
        <path d="M6.2 -12.6L8.4 -17.4" stroke="#FFD04D" strokeWidth={3} />
      </g>
      <path
        d={starPath(11.6, -25.6, 7, 3.1)}
        fill="#FFD23F"
        stroke="#E8A317"
        strokeWidth={0.9}
        strokeLinejoin="round"
      />
      <Shine d="M9.4 -27.6L11.2 -29.6" width={1.1} opacity={0.8} />
      <Twinkle x={19.6} y={-30.5} r={3} fill="#FFE27A" delay={0} />
      <Twinkle x={4.6} y={-32.5} r={2.3} fill="#FFB3D9" delay={0.8} />
      <Twinkle x={20.4} y={-19.5} r={2} fill="#BFE6FF" delay={1.5} />
    </>
  );
}

/**
 * The handles come before the cup, which covers their inner ends. The rim's half width of 7.8
 * equals the cup's at -25.4, so the two have to change together. The stem runs from -7 to -0.4,
 * and the gripY of -3.4 in HAND_ITEMS falls on it.
 */
function Trophy({ uid }: { uid: string }) {
  // Has to name the same id as GoldGradient below, or the stem and the cup would find no gradient.
  const gold = `url(#${uid}-trophy)`;
  return (
    <>
      <GoldGradient id={`${uid}-trophy`} />
      <g stroke="#C98A12" strokeLinejoin="round">
        <rect x={-5.6} y={-0.6} width={11.2} height={4} rx={1.3} fill="#E0A21B" strokeWidth={0.8} />
        <rect x={-1.6} y={-7} width={3.2} height={6.6} fill={gold} strokeWidth={0.7} />
        <g fill="none" stroke="#E0A21B" strokeWidth={2.2} strokeLinecap="round">
          {mirrorPair(<path d="M7.4 -22.6C13.6 -22.6 13 -12.6 5.6 -12.8" />, 0)}
        </g>
        <path
          d="M-7.8 -25.4H7.8C7.8 -14.4 4.2 -7.6 0 -7.6C-4.2 -7.6 -7.8 -14.4 -7.8 -25.4Z"
          fill={gold}
          strokeWidth={0.9}
        />
        <ellipse cy={-25.4} rx={7.8} ry={1.9} fill="#FFE98A" strokeWidth={0.8} />
      </g>
      <path d={starPath(0, -17.2, 3.6, 1.6)} fill="#fff" opacity={0.85} />
      <Shine d="M-5 -22Q-4.6 -15 -2 -11" width={1.2} opacity={0.55} />
      <Twinkle x={9.6} y={-29.6} r={2.4} delay={0.5} />
    </>
  );
}
