// Everything a vorl can wear. Lists of items keep this order.

import type { ItemSlot } from './look.ts';

export interface ShopItem {
  /** The slot, a point, and one or more words; a shape's id ends in the word that goes into the look. */
  id: string;
  /**
   * A shape sets the look's `shape`, while an item of another slot is kept by its full id in the
   * look's `items`.
   */
  slot: 'shape' | ItemSlot;
  name: string;
  description: string;
  /**
   * `free` and `earned` set this, and only `earned` fills in `earn`. An entry with just a `level`,
   * such as the whiskers, has no price in sparkles.
   */
  tier: 'free' | 'earned';
  /** Reaching the village level unlocks an earned item for nothing, and until then the sparkles buy it. */
  earn?: { level?: number; sparkles?: number };
}

/**
 * The list can call `free` and `earned` before they appear because function declarations are
 * hoisted. Ids of worn items must also pass the pattern in `sanitizeLook`: lower case, at most 48
 * characters. A look that still holds a renamed id would keep it, as only the form is checked
 * there, but `itemById` would no longer find it.
 */
export const CATALOG: readonly ShopItem[] = [
  free('shape.ghost', 'Ghost', 'A friendly little ghost who loves to float.'),
  free('shape.bunny', 'Bunny', 'Long ears, a fluffy tail and a hop in its step.'),
  free('shape.cat', 'Cat', 'Pointy ears, soft whiskers and a swishy tail.'),
  free('shape.fox', 'Fox', 'A clever fox with a big bushy tail.'),
  free('shape.robot', 'Robot', 'A beeping, blinking friend with an antenna.'),
  free('shape.dino', 'Dino', 'A tiny dinosaur with a row of friendly spikes.'),
  free('shape.mushroom', 'Mushroom', 'A cozy toadstool with a spotty cap.'),
  free('shape.comet', 'Comet', 'A shooting star with a glittering tail.'),
  free('head.party', 'Party hat', 'A polka-dot hat for any day worth celebrating.'),
  free('head.beanie', 'Beanie', 'A cozy knitted hat with a pom-pom on top.'),
  free('head.cap', 'Ball cap', 'A sporty cap, worn the right way round.'),
  earned('head.propeller', 'Propeller cap', 'A bright cap with a propeller on top.', { sparkles: 80 }),
  earned('head.chef', 'Chef hat', 'Tall, puffy and ready to cook.', { level: 4, sparkles: 90 }),
  earned('head.flowercrown', 'Flower crown', 'A ring of daisies for a sunny mood.', { sparkles: 150 }),
  earned('head.wizard', 'Wizard hat', 'A starry hat for wise and curious vorls.', { sparkles: 250 }),
  free('head.crown.gold', 'Golden crown', 'A shiny gold crown with jewels.'),
  free('face.freckles', 'Freckles', 'A sprinkle of freckles across the cheeks.'),
  free('face.mustache', 'Mustache', 'A curly mustache. Very distinguished.'),
  earned('face.whiskers', 'Whiskers', 'Three soft whiskers on each cheek.', { level: 2 }),
  earned('face.glitter', 'Glitter', 'A dusting of glitter on each cheek.', { sparkles: 30 }),
  free('face.paint', 'Face paint', 'A rainbow and a few stars on one cheek.'),
  free('neck.bowtie', 'Bow tie', 'Dressed up and ready for anything.'),
  free('neck.bandana', 'Bandana', 'A polka-dot kerchief, knotted at the front.'),
  earned('neck.bell', 'Jingle bell', 'A ribbon with a little gold bell.', { level: 3 }),
  earned('neck.lei', 'Flower lei', 'A garland of bright flowers.', { sparkles: 120 }),
  earned('neck.medal', 'Gold medal', 'For doing your very best.', { level: 9 }),
  free('neck.gem', 'Gem necklace', 'A big sparkly gem on a golden chain.'),
  free('back.backpack', 'Backpack', 'Room for snacks and adventures.'),
  earned('back.shell', 'Cozy shell', "A swirly shell, like a snail's.", { level: 5 }),
  earned('back.cape', 'Hero cape', 'A red cape for everyday heroics.', { level: 7 }),
  free('back.wings.angel', 'Angel wings', 'Soft white wings with a gentle glow.'),
  free('back.wings.fairy', 'Fairy wings', 'Shimmering wings that catch the light.'),
  free('back.jetpack', 'Jetpack', 'A rocket pack that puffs out sparkles.'),
  free('hand.balloon', 'Balloon', 'A bright balloon on a long string.'),
  free('hand.lollipop', 'Lollipop', 'A big swirly treat.'),
  earned('hand.icecream', 'Ice cream', 'Two scoops in a crunchy cone.', { sparkles: 50 }),
  earned('hand.wand', 'Magic wand', 'A star-tipped wand that leaves a sparkle.', { level: 6, sparkles: 200 }),
  free('hand.trophy', 'Trophy', 'A golden cup for a champion.'),
  free('aura.sparkles', 'Sparkles', 'A few twinkles drifting around.'),
  free('aura.bubbles', 'Bubbles', 'Soft bubbles floating by.'),
  earned('aura.stars', 'Starlight', 'Little stars that circle and twinkle.', { level: 8, sparkles: 400 }),
  free('aura.rainbow', 'Rainbow', 'A rainbow arching over your vorl.'),
];

/**
 * Built once, when the module loads. Were two entries to share an id, the later one would replace
 * the earlier here while the list kept both.
 */
const ITEMS = new Map(CATALOG.map((item) => [item.id, item]));

/**
 * The match is exact, case included. Null is also the answer for shapes that a look allows but the
 * catalogue doesn't list, such as `shape.orb`.
 */
export function itemById(id: string): ShopItem | null {
  return ITEMS.get(id) ?? null;
}

/**
 * Makes the compiler refuse an id whose first part is no slot, so "hat.cap" fails where "head.cap"
 * passes. What follows the point isn't checked.
 */
type ItemId = `${ShopItem['slot']}.${string}`;

/**
 * Leaves `earn` out altogether, so code that reads it must allow for its absence.
 */
function free(id: ItemId, name: string, description: string): ShopItem {
  return { id, slot: slotOf(id), name, description, tier: 'free' };
}

/**
 * Keeps the `earn` object as given, without checking that it holds a level or a price.
 */
function earned(id: ItemId, name: string, description: string, earn: ShopItem['earn']): ShopItem {
  return { id, slot: slotOf(id), name, description, tier: 'earned', earn };
}

/**
 * Takes the part before the first point, so "head.crown.gold" gives "head". The cast is needed
 * because `split` returns plain strings, and it holds because `ItemId` starts with a slot.
 */
function slotOf(id: ItemId): ShopItem['slot'] {
  return id.split('.')[0] as ShopItem['slot'];
}
