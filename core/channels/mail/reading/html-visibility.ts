// Whether a person who opens the mail would see an element's text.

import { type Color, cssLengthPx, parseCssColor } from './css-values.ts';
import type { Style } from './style-rules.ts';

/** "image" is whatever can't be judged: a picture, a gradient, an unknown colour. */
export type Background = Color | 'image';

/** How text looks at one place of a mail; an element inherits it from its parent. */
export interface Appearance {
  /** Nothing inside can undo it. */
  gone: boolean;
  /**
   * Unlike `gone`, this can be turned on again by an element inside a hidden one.
   */
  visible: boolean;
  fontPx: number;
  /**
   * Undefined when no readable colour was given; such text counts as visible.
   */
  color?: Color;
  background?: Background;
}

type Attributes = ReadonlyMap<string, string>;

const WHITE: Color = { r: 255, g: 255, b: 255, a: 1 };
/**
 * A negative offset counts as off screen from here on: -9999px does, -100px doesn't.
 */
const OFF_SCREEN_PX = -900;

/**
 * Every test must pass. At 16px, a `font-size` of 0.1em gives 1.6px, which is too small to count.
 */
export function shows({ gone, visible, fontPx, color, background }: Appearance): boolean {
  return !gone && visible && fontPx > 2 && !isInvisibleColor(color, background);
}

/**
 * Works out an element's look from its own style and attributes, and takes from the parent
 * whatever is unset or unreadable. `gone` can only be added to on the way down.
 */
export function appearanceOf(
  tag: string,
  style: Style,
  attributes: Attributes,
  parent: Appearance,
): Appearance {
  const color = style.color ?? (tag === 'font' ? attributes.get('color') : undefined);
  return {
    gone: parent.gone || tag === 'bdo' || isHiddenElement(style, attributes),
    visible: style.visibility ? !/^(?:hidden|collapse)/.test(style.visibility) : parent.visible,
    fontPx: cssLengthPx(style['font-size'] ?? '', parent.fontPx) ?? parent.fontPx,
    color: parseCssColor(color ?? '') ?? parent.color,
    background:
      backgroundOf(style, attributes.get('bgcolor')) ??
      (attributes.has('background') ? 'image' : parent.background),
  };
}

function isHiddenElement(style: Style, attributes: Attributes): boolean {
  const says = (property: keyof Style, pattern: RegExp) => pattern.test(style[property] ?? '');
  // A missing or unreadable length counts as infinite, so it never makes an element hidden.
  const anyUpTo = (px: number, ...properties: (keyof Style)[]) =>
    properties.some((property) => (cssLengthPx(style[property] ?? '', 16) ?? Infinity) <= px);
  // Cut-off overflow alone hides nothing; it matters only together with a box of at most 1px in
  // height or width.
  const isClipped = says('overflow', /^(?:hidden|clip)\b/) || says('overflow-y', /^(?:hidden|clip)\b/);
  return (
    attributes.has('hidden') ||
    says('display', /^none\b/) ||
    says('mso-hide', /^all$/) ||
    Number.parseFloat(style.opacity ?? '') <= 0.05 ||
    (isClipped && anyUpTo(1, 'height', 'max-height', 'width', 'max-width')) ||
    says('clip', /^rect\( ?0(?:px)?(?:[ ,]+0(?:px)?){3} ?\)/) ||
    says('clip-path', /inset\( ?(?:100|50)%/) ||
    says('transform', /scale[xy]?\( ?(?:0+(?:\.0*)?|\.0+) ?[,)]/) ||
    says('filter', /opacity\( ?[0.]+%? ?\)/) ||
    says('content-visibility', /^hidden\b/) ||
    // It can show 1089 as 9801.
    says('unicode-bidi', /override/) ||
    anyUpTo(OFF_SCREEN_PX, 'text-indent') ||
    (says('position', /^(?:absolute|fixed)$/) && anyUpTo(OFF_SCREEN_PX, 'left', 'top', 'right', 'bottom'))
  );
}

function backgroundOf(style: Style, bgcolor?: string): Background | undefined {
  const written = style['background-color'] ?? bgcolor;
  if (written) {
    const color = parseCssColor(written);
    // A colour that can't be read becomes "image", so nothing is hidden on a guess. A fully
    // transparent one falls through to the other background properties.
    if (!color || color.a > 0) return color ?? 'image';
  }
  if (/(?:url|gradient)\(/.test(`${style.background} ${style['background-image']}`)) return 'image';
  // Picks the colour out of a shorthand by trying its words in order and taking the first that
  // isn't fully transparent.
  const words = style.background?.match(/#[0-9a-f]{3,8}|(?:rgb|hsl)a?\([^)]*\)|[a-z]+/g) ?? [];
  return words.map(parseCssColor).find((color) => color && color.a > 0);
}

function isInvisibleColor(color: Color | undefined, background: Background = WHITE): boolean {
  if (!color) return false;
  // Comes before the image check, because nearly transparent text can't be seen on any background.
  if (color.a < 0.1) return true;
  if (background === 'image') return false;
  // All three channels must be close. On white, #fefefe differs by 1 and is invisible, while
  // #f0f0f0 differs by 15 and shows.
  return (['r', 'g', 'b'] as const).every((channel) => Math.abs(color[channel] - background[channel]) < 14);
}
