/*
 * Renders avatars to static markup and checks the text, so no browser is needed. Many tests
 * compare two renderings instead of spelling out the expected drawing. The rest look for ids,
 * class names or item marks in the markup.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { CATALOG } from '../../core/foundation/vocabulary/item-catalogue.ts';
import type { Look, VorlShape } from '../../core/foundation/vocabulary/look.ts';
import { VORL_EYES, VORL_SHAPES } from '../../core/foundation/vocabulary/look.ts';
import { Avatar } from './avatar.tsx';
import { shapeOf } from './body/body-shapes.tsx';
import { Eyes } from './body/face.tsx';
import { GroupAvatar } from './group-avatar.tsx';
import { ITEM_ART, wornItems } from './items/worn-items.ts';
import { RESTING_LOOK } from './looks.ts';
import type { AvatarMood } from './moods.ts';

/**
 * The look given here overrides the resting one field by field, so a test names only what matters
 * to it.
 */
const draw = (look: Partial<Look>, more: Omit<Parameters<typeof Avatar>[0], 'look'> = {}) =>
  renderToStaticMarkup(<Avatar look={{ ...RESTING_LOOK, ...look }} {...more} />);

/**
 * Place, gap and lid colour are fixed, so two results differ only through style and mood.
 */
const eyes = (style: Look['eyes'], mood: AvatarMood) =>
  renderToStaticMarkup(<Eyes style={style} mood={mood} cx={50} cy={56} gap={19} lid="red" />);

test('every drawing on a page has its own ids, and refers only to them', () => {
  // Makes one look for each item, and the shapes take turns: after the last shape the remainder is
  // 0 and the first comes again.
  const wearingEverything = CATALOG.filter(({ slot }) => slot !== 'shape').map(({ id, slot }, i) => ({
    ...RESTING_LOOK,
    shape: VORL_SHAPES[i % VORL_SHAPES.length] as VorlShape,
    items: { [slot]: id },
  }));
  const page = renderToStaticMarkup(
    wearingEverything.map((look) => <Avatar key={JSON.stringify(look)} look={look} />),
  );
  // The space before id keeps attributes that merely end in those letters out of the list.
  const ids = [...page.matchAll(/ id="([^"]+)"/g)].map(([, id]) => id);
  const references = [...page.matchAll(/url\(#([^)]+)\)/g)].map(([, id]) => id);
  // A set drops repeats, so one id used twice makes it smaller than the list.
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids).toEqual(expect.arrayContaining(references));
  // A missing number in a calculation would end up as one of these words in the markup.
  expect(page).not.toMatch(/NaN|undefined/);
});

test('everything in the catalogue but the shapes can be drawn', () => {
  const wearable = CATALOG.filter(({ slot }) => slot !== 'shape').map(({ id }) => id);
  // Equal lists work both ways: no item lacks a drawing, and no drawing lacks its item.
  expect([...ITEM_ART.keys()].sort()).toEqual(wearable.sort());
});

test('an item is worn only in its own slot', () => {
  const items = { head: 'neck.bell', face: 'face.monocle', neck: 'neck.gem', back: 'shape.cat' };
  expect(wornItems({ ...RESTING_LOOK, items }).map(({ id }) => id)).toEqual(['neck.gem']);
});

// The word "constructor" is one that plain objects inherit, so a bare lookup by key would find
// something that is no shape.
test.each(['', 'dragon', 'constructor'])('the unknown shape "%s" is an orb', (word) => {
  expect(shapeOf(word)).toBe(shapeOf('orb'));
});

test('a sleeping vorl closes its eyes whatever they are', () => {
  for (const style of VORL_EYES) expect(eyes(style, 'paused')).toBe(eyes('sleepy', 'idle'));
});

test('a happy vorl smiles with its eyes, unless they are sleepy', () => {
  expect(eyes('heart', 'happy')).toBe(eyes('happy', 'idle'));
  expect(eyes('sleepy', 'happy')).toBe(eyes('sleepy', 'idle'));
});

test('from behind a vorl has no face, but keeps its hat and its wings', () => {
  // The heart eyes, the glasses and the loving mood are there to be missed: without them, their
  // absence from behind would prove nothing.
  const items = { head: 'head.party', face: 'face.freckles', back: 'back.wings.angel', hand: 'hand.wand' };
  const behind = draw({ items, eyes: 'heart', glasses: 'round' }, { facing: 'away', mood: 'loving' });
  const worn = [...behind.matchAll(/data-item="([^"]+)"/g)].map(([, id]) => id);
  // The order is that of the markup, where later parts are painted over earlier ones, so the wings
  // come before the hat.
  expect(worn).toEqual(['back.wings.angel', 'head.party']);
  expect(behind).not.toContain('vorl-eyes');
  expect(behind).not.toContain('vorl-love-hearts');
  expect(behind).toContain('vorl-huff');
});

test('a still vorl has no ring, sleep letters or sparkles', () => {
  for (const mood of ['working', 'paused', 'happy'] as const) {
    const extras = /animateMotion|vorl-zz|vorl-sparkles/;
    // Shows first that the mood has one of these extras when it moves, so that the next line tests
    // their removal.
    expect(draw({}, { mood })).toMatch(extras);
    expect(draw({}, { mood, still: true })).not.toMatch(extras);
  }
});

test.each([
  [0, 0, ''],
  [4, 4, ''],
  [5, 3, '+2'],
])('a group of %i shows %i faces %s', (count, faces, rest) => {
  // Four members still fit as faces. With five, three are shown and the other two become "+2".
  const members = Array.from({ length: count }, (_, i) => ({
    id: `v${i}`,
    name: `Vorl ${i}`,
    look: RESTING_LOOK,
    status: 'active' as const,
  }));
  const badge = renderToStaticMarkup(<GroupAvatar members={members} />);
  expect(badge.match(/<svg/g) ?? []).toHaveLength(faces);
  // Removes each drawing with all inside it, then the remaining tags, so only the badge's own text
  // is left.
  expect(badge.replace(/<svg.*?<\/svg>|<[^>]+>/g, '')).toBe(rest);
});
