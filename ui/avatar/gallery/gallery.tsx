/*
 * Renders reference sheets of avatars, chosen by the address after the "#". Gallery splits that
 * address, picks a sheet and passes the remaining parts on as a slot, item words and shapes. The
 * sheets build their looks from the shared vocabulary lists and the helpers in gallery-looks, then
 * lay them out with Sheet, Row and Figure. There is no state and no listener for address changes
 * here, so a new address shows when the caller renders Gallery again.
 */
import type { ReactNode } from 'react';
import { CATALOG, type ShopItem } from '../../../core/foundation/vocabulary/item-catalogue.ts';
import {
  type Look,
  VORL_ACCESSORIES,
  VORL_EYES,
  VORL_GLASSES,
  VORL_SHAPES,
  type VorlShape,
} from '../../../core/foundation/vocabulary/look.ts';
import { Avatar } from '../avatar.tsx';
import { shapeOf } from '../body/body-shapes.tsx';
import { PALETTE } from '../colors.ts';
import './gallery.css';
import type { AvatarMood } from '../moods.ts';
import { colorAt, DRESSED_LOOKS, GALLERY_LOOKS, plainLook } from './gallery-looks.ts';

/** Reference pages with many vorls side by side, for the eyes of who draws them: `#/gallery/<page>`. */
export function Gallery() {
  // "#/gallery/zoom/head/cap,beanie/orb,cat" splits at the slashes, and the first two parts are
  // skipped. The defaults stand in for parts that are absent, not for empty ones:
  // "#/gallery/items/" asks for the slot "" and shows no items.
  const [, , page, first = 'head', second = '', third = 'orb,bean,cat,mushroom'] = location.hash.split('/');
  switch (page) {
    case 'reactions':
      return <ReactionSheet />;
    case 'regress':
      return <RegressSheet />;
    case 'shapes':
      return <ShapeSheet size={150} />;
    case 'anchors':
      return <ShapeSheet size={220} anchors />;
    case 'faces':
      return <FaceSheet size={104} />;
    case 'sizes':
      return <SizeSheet />;
    case 'zoom':
      // The cast checks nothing, so the address has to name shapes that exist, each of them once
      // because they become keys.
      return <ItemZoomSheet slot={first} words={second} shapes={third.split(',') as VorlShape[]} />;
    case 'items':
      // Here one body appears in every palette colour; the matrix page instead shows every shape,
      // one colour each.
      return <ItemSheet slot={first} size={78} looks={PALETTE.map(({ hex }) => plainLook('orb', hex))} />;
    case 'matrix':
      return <ItemSheet slot={first} size={62} looks={EVERY_SHAPE} />;
    default:
      return <Overview />;
  }
}

/**
 * Colours go by position and start over after the tenth shape, so a shape inserted in the middle
 * of the list recolours those after it. The list is built once, when the module loads.
 */
const EVERY_SHAPE = VORL_SHAPES.map((shape, i) => plainLook(shape, colorAt(i)));

/**
 * The default page, also reached by an unknown page name. Its avatars are not held still, unlike
 * those on most sheets.
 */
function Overview() {
  const moods: AvatarMood[] = ['idle', 'thinking', 'working', 'waiting', 'happy', 'paused'];
  return (
    <main className="gallery">
      <h1>Vorls</h1>
      <Row>
        {EVERY_SHAPE.slice(0, 6).map((look) => (
          <Avatar key={look.shape} look={look} size={120} />
        ))}
      </Row>
      <Row>
        {GALLERY_LOOKS.map((look) => (
          <Avatar key={look.shape} look={look} size={120} />
        ))}
      </Row>
      <Row>
        {moods.map((mood) => (
          <Figure key={mood} caption={mood}>
            <Avatar look={plainLook('orb', '#8B9CFF')} mood={mood} size={120} />
          </Figure>
        ))}
      </Row>
      <Row>
        {PALETTE.map(({ hex }) => (
          <Avatar key={hex} look={plainLook('bean', hex)} size={56} />
        ))}
      </Row>
    </main>
  );
}

/**
 * Apart from the caption, the fields are named after props of Avatar, because ReactionSheet
 * spreads them straight into it.
 */
interface Reaction {
  caption: string;
  mood: AvatarMood;
  flush?: number;
  facing?: 'away';
}

/**
 * Flush climbs with the anger up to 1 for shouting. Captions serve as keys and must stay distinct,
 * which is why the turned back has its own although its mood is angry too.
 */
const REACTIONS: readonly Reaction[] = [
  { caption: 'calm', mood: 'idle' },
  { caption: 'annoyed', mood: 'annoyed', flush: 0.15 },
  { caption: 'angry', mood: 'angry', flush: 0.5 },
  { caption: 'furious', mood: 'furious', flush: 0.85 },
  { caption: 'shouting', mood: 'shouting', flush: 1 },
  { caption: 'back turned', mood: 'angry', flush: 0.6, facing: 'away' },
  { caption: 'sorry', mood: 'sorry' },
  { caption: 'loving', mood: 'loving' },
  { caption: 'dizzy', mood: 'dizzy' },
];

function ReactionSheet() {
  // Picks by position, so reordering GALLERY_LOOKS changes this sheet. The pebble lends its eyes,
  // glasses and accessory to a cat.
  const [bean, cloud, orb, pebble] = GALLERY_LOOKS;
  const looks: Look[] = [bean, cloud, orb, { ...pebble, shape: 'cat' }];
  return (
    <main className="gallery">
      <h1>Reactions</h1>
      {looks.map((look) => (
        <Row key={look.shape}>
          {REACTIONS.map(({ caption, ...reaction }) => (
            <Figure key={caption} caption={caption}>
              <Avatar look={look} size={110} {...reaction} />
            </Figure>
          ))}
        </Row>
      ))}
    </main>
  );
}

/** The plainest bodies with the oldest faces and accessories: what must not change by accident. */
function RegressSheet() {
  // Each entry changes one field of an otherwise plain look. The slices count from the start of
  // the vocabulary lists, so new values belong at the end of those lists; one inserted earlier
  // would shift what this sheet compares. Glasses start at index 1, leaving out the first entry.
  const changes: Partial<Look>[] = [
    ...VORL_ACCESSORIES.slice(0, 7).map((accessory) => ({ accessory })),
    ...VORL_GLASSES.slice(1, 4).map((glasses) => ({ glasses })),
    ...VORL_EYES.slice(0, 5).map((eyes) => ({ eyes })),
  ];
  const dressed = plainLook('pebble', '#FFB38A', { eyes: 'sparkle', glasses: 'round', accessory: 'crown' });
  // These are the only avatars on this sheet that are not held still.
  const moods: AvatarMood[] = ['idle', 'waiting', 'happy', 'paused'];
  return (
    <Sheet>
      {EVERY_SHAPE.slice(0, 6).map((look) => (
        <Row key={look.shape}>
          {changes.map((change) => (
            <Avatar key={JSON.stringify(change)} look={{ ...look, ...change }} size={76} still />
          ))}
        </Row>
      ))}
      <Row>
        {moods.map((mood) => (
          <Avatar key={mood} look={dressed} mood={mood} size={76} />
        ))}
      </Row>
    </Sheet>
  );
}

/**
 * With anchors on, the marks get the same size as the avatar they belong to, so that both share
 * one scale.
 */
function ShapeSheet({ size, anchors = false }: { size: number; anchors?: boolean }) {
  return (
    <Sheet>
      <Row>
        {EVERY_SHAPE.map((look) => (
          <figure key={look.shape} data-shape={look.shape}>
            <span className="gallery-anchored">
              <Avatar look={look} size={size} still />
              {anchors && <AnchorMarks shape={look.shape} size={size} />}
            </span>
            <figcaption>{look.shape}</figcaption>
          </figure>
        ))}
      </Row>
    </Sheet>
  );
}

/**
 * Draws where a shape holds its items: a cross for the face, a dashed ellipse for the aura, a
 * small circle for the hand and bars for head, neck and back. The coordinates are units of a 100
 * by 100 box, whatever the size in pixels.
 */
function AnchorMarks({ shape, size }: { shape: VorlShape; size: number }) {
  const { faceX, faceY, anchors } = shapeOf(shape);
  // The widths of head, neck and back are half widths: a neck with w 12 is drawn from x 38 to 62.
  // Neck and back are centred on x 50, while the head has its own centre and tilt; its short
  // stroke of 8 units shows which way is up after the turn.
  const { head, neck, back, hand, aura } = anchors;
  return (
    <svg viewBox="0 0 100 100" width={size} height={size} fill="none" strokeWidth={0.7} aria-hidden="true">
      <ellipse
        cx={aura.x}
        cy={aura.y}
        rx={aura.rx}
        ry={aura.ry}
        stroke="#999"
        strokeWidth={0.4}
        strokeDasharray="1.5 1.5"
      />
      <path d={`M${faceX - 3} ${faceY}h6M${faceX} ${faceY - 3}v6`} stroke="#E5484D" strokeWidth={0.6} />
      <path
        d={`M${-head.w} 0H${head.w}M0 0V-8`}
        transform={`translate(${head.x} ${head.y}) rotate(${head.rot})`}
        stroke="#1AAE5B"
      />
      <path d={`M${50 - neck.w} ${neck.y}H${50 + neck.w}`} stroke="#2F7BFF" />
      <path d={`M${50 - back.w} ${back.y}H${50 + back.w}`} stroke="#FF9F0A" />
      <circle cx={hand.x} cy={hand.y} r={2.2} stroke="#AF52DE" />
    </svg>
  );
}

function FaceSheet({ size }: { size: number }) {
  // Used twice below, once without a mood and once thinking, so the two rows can be compared eye
  // by eye.
  const eyes = VORL_EYES.map((style) => plainLook('orb', '#8B9CFF', { eyes: style }));
  // Every shape yields two looks side by side. The second takes the colour three places further
  // on, so the first shape gets colours 0 and 3.
  const otherBodies = (['bean', 'cloud', 'star', 'squircle', 'moon', 'ghost'] as const).flatMap(
    (shape, n) => [
      plainLook(shape, colorAt(n), { accessory: 'flower' }),
      plainLook(shape, colorAt(n + 3), { accessory: 'halo', glasses: 'heart' }),
    ],
  );
  // Many looks in a group share their shape, so the whole look, written as JSON, serves as the
  // key.
  const groups: { label: string; looks: Look[]; mood?: AvatarMood }[] = [
    { label: 'eyes', looks: eyes },
    { label: 'glasses', looks: VORL_GLASSES.map((glasses) => plainLook('orb', '#FFD66B', { glasses })) },
    {
      label: 'accessories',
      looks: VORL_ACCESSORIES.map((accessory) => plainLook('orb', '#FF9FC6', { accessory })),
    },
    { label: 'new accessories and glasses on other bodies', looks: otherBodies },
    { label: 'thinking', looks: eyes, mood: 'thinking' },
  ];
  return (
    <Sheet>
      {groups.map(({ label, looks, mood }) => (
        <section key={label}>
          {label}
          <Row>
            {looks.map((look) => (
              <Avatar key={JSON.stringify(look)} look={look} mood={mood} size={size} still />
            ))}
          </Row>
        </section>
      ))}
    </Sheet>
  );
}

/**
 * Shows each dressed look from 24 to 240 pixels. Sizes up to 48 are held still; 72 and above are
 * not.
 */
function SizeSheet() {
  return (
    <Sheet width="fitted">
      {DRESSED_LOOKS.map((look) => (
        <Row key={look.shape}>
          {[24, 36, 48, 72, 120, 240].map((size) => (
            <Avatar key={size} look={look} size={size} still={size <= 48} />
          ))}
        </Row>
      ))}
    </Sheet>
  );
}

/**
 * One row per item of the slot and one column per look. The key joins shape and colour because one
 * caller varies only the colour and the other mainly the shape. A slot without items leaves the
 * sheet empty.
 */
function ItemSheet({ slot, looks, size }: { slot: string; looks: readonly Look[]; size: number }) {
  return (
    <Sheet width="fitted wide">
      {itemsOf(slot).map((item) => (
        <Row key={item.id}>
          <span className="gallery-label" style={{ width: 110 }}>
            {item.name}
            <small>{item.tier}</small>
          </span>
          {looks.map((look) => (
            <Avatar key={look.shape + look.color} look={wearing(item, look)} size={size} still />
          ))}
        </Row>
      ))}
    </Sheet>
  );
}

const ZOOM_COLORS = ['#8B9CFF', '#FFB38A', '#FFD66B', '#C3A6FF', '#6FD6AE', '#FF9FC6'] as const;

/** `words` are the items' ids without their slot, separated by commas; none or "all" shows every item. */
function ItemZoomSheet({ slot, words, shapes }: { slot: string; words: string; shapes: VorlShape[] }) {
  // For the slot "head", the words "cap,beanie" become "head.cap" and "head.beanie", which must
  // match whole ids.
  const asked = words.split(',').map((word) => `${slot}.${word}`);
  // Without this case an empty text would ask for the id "head." and find nothing. The word "all"
  // fills the place when shapes follow, as in "zoom/head/all/fox".
  const everything = words === '' || words === 'all';
  return (
    <Sheet width="fitted">
      {itemsOf(slot)
        .filter(({ id }) => everything || asked.includes(id))
        .map((item) => (
          <Row key={item.id}>
            <span className="gallery-label" style={{ width: 90 }}>
              {item.name}
            </span>
            {shapes.map((shape, i) => {
              // Colours follow the position in the address, so the same shape can change colour
              // between two requests. The fallback only satisfies the type of an indexed read.
              const look = plainLook(shape, ZOOM_COLORS[i % ZOOM_COLORS.length] ?? ZOOM_COLORS[0]);
              return <Avatar key={shape} look={wearing(item, look)} size={200} />;
            })}
          </Row>
        ))}
    </Sheet>
  );
}

/**
 * Keeps the order of the catalogue, which becomes the order of the rows.
 */
const itemsOf = (slot: string) => CATALOG.filter((item) => item.slot === slot);

/**
 * Puts on this one item alone: the new items object replaces whatever the look wore before, while
 * eyes, glasses and accessory stay. The look passed in is not changed.
 */
const wearing = ({ id, slot }: ShopItem, look: Look): Look => ({ ...look, items: { [slot]: id } });

/**
 * The width is a piece of the class attribute, so "fitted wide" sets two classes at once. The
 * heading gives every sheet a title without taking part in the visible comparison.
 */
function Sheet({ width = '', children }: { width?: '' | 'fitted' | 'fitted wide'; children: ReactNode }) {
  return (
    <main data-sheet className={`gallery-sheet ${width}`}>
      <h1 className="for-screen-readers">Vorls</h1>
      {children}
    </main>
  );
}

const Row = ({ children }: { children: ReactNode }) => <div className="gallery-row">{children}</div>;

function Figure({ caption, children }: { caption: string; children: ReactNode }) {
  return (
    <figure>
      {children}
      <figcaption>{caption}</figcaption>
    </figure>
  );
}
