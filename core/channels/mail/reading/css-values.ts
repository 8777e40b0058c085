// The colours and lengths of CSS, as far as mail uses them.

import { clamp } from '../../../foundation/vocabulary/clamp.ts';

export interface Color {
  r: number;
  g: number;
  b: number;
  /** From 0, unseen, to 1. */
  a: number;
}

const CSS_COLOR_NAMES = new Map(
  Object.entries({
    transparent: '#00000000',
    white: '#ffffff',
    black: '#000000',
    gray: '#808080',
    grey: '#808080',
    silver: '#c0c0c0',
    red: '#ff0000',
    green: '#008000',
    blue: '#0000ff',
    yellow: '#ffff00',
    orange: '#ffa500',
    navy: '#000080',
    whitesmoke: '#f5f5f5',
    snow: '#fffafa',
    ivory: '#fffff0',
    lightgray: '#d3d3d3',
    lightgrey: '#d3d3d3',
    ghostwhite: '#f8f8ff',
    floralwhite: '#fffaf0',
    aliceblue: '#f0f8ff',
  }),
);

const FONT_SIZE_WORDS = new Map(
  Object.entries({
    'xx-small': 9,
    'x-small': 10,
    small: 13,
    medium: 16,
    large: 18,
    'x-large': 24,
    'xx-large': 32,
  }),
);

/**
 * Pixels for one of each unit, at 96 to the inch: 12pt is 16px. A rem is fixed at 16 here,
 * whatever the surrounding text.
 */
const PIXELS_PER_UNIT = new Map(
  Object.entries({ px: 1, pt: 4 / 3, pc: 16, rem: 16, vw: 6, vh: 6, cm: 37.8, mm: 3.78, in: 96 }),
);

/** Units and words that count in the size of the surrounding text. */
const PARENT_UNITS = new Map(Object.entries({ em: 1, ex: 0.5, '%': 0.01 }));
const PARENT_WORDS = new Map(Object.entries({ smaller: 0.83, larger: 1.2 }));

/**
 * With a parent of 20px, "1.5em" gives 30, "50%" gives 10 and "smaller" 16.6. Words and units are
 * known in lowercase only; an unknown one gives undefined, not 0.
 */
export function cssLengthPx(text: string, parentPx: number): number | undefined {
  const share = PARENT_WORDS.get(text);
  if (share) return share * parentPx;
  // A number without a unit counts as pixels.
  const [, number, unit = 'px'] = /^(-?(?:\d+(?:\.\d*)?|\.\d+))\s*([a-z%]+)?$/.exec(text.trim()) ?? [];
  if (number === undefined) return FONT_SIZE_WORDS.get(text);
  const ofParent = PARENT_UNITS.get(unit);
  const factor = ofParent ? ofParent * parentPx : PIXELS_PER_UNIT.get(unit);
  return factor === undefined ? undefined : Number(number) * factor;
}

export function parseCssColor(text: string): Color | undefined {
  const written = text.trim().toLowerCase();
  const color = CSS_COLOR_NAMES.get(written) ?? written;
  if (/^#(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/.test(color)) return fromHex(color.slice(1));

  const [, model, inside = ''] = /^(rgb|hsl)a?\(([^)]*)\)$/.exec(color) ?? [];
  // Commas, blanks and the slash all separate, so "rgb(1, 2, 3, 50%)" and "rgb(1 2 3 / 50%)" give
  // the same four pieces, with the opacity last.
  const pieces = inside.split(/[\s,/]+/).filter(Boolean);
  const numbers = pieces.map((piece) => Number.parseFloat(piece) / (piece.endsWith('%') ? 100 : 1));
  // Text that is no colour function ends here too, as it leaves no pieces.
  if (numbers.length < 3 || numbers.some(Number.isNaN)) return undefined;
  const channels =
    model === 'hsl'
      ? fromHsl(numbers)
      : numbers.map((value, at) => (pieces[at]?.endsWith('%') ? value * 255 : value));
  const [r = 0, g = 0, b = 0] = channels.map(Math.round);
  // Opacity comes from the unrounded numbers; rounding would turn 0.4 into 0.
  return { r, g, b, a: numbers[3] ?? 1 };
}

function fromHex(digits: string): Color {
  // Short forms double each digit: "f008" becomes "ff000088", whose opacity is 136 / 255.
  const pairs = (digits.length <= 4 ? digits.replace(/./g, '$&$&') : digits).match(/../g) ?? [];
  const [r = 0, g = 0, b = 0, a = 255] = pairs.map((pair) => Number.parseInt(pair, 16));
  return { r, g, b, a: a / 255 };
}

function fromHsl([degrees = 0, ...shares]: number[]): number[] {
  // The remainder of a negative number is negative in JavaScript, hence the second turn: -30
  // becomes 330.
  const hue = ((degrees % 360) + 360) % 360;
  // Percentages arrive as fractions already, so only a bare number above 1, such as 50, is divided
  // by 100.
  const [saturation = 0, light = 0] = shares.map((share) => clamp(share > 1 ? share / 100 : share, 0, 1));
  const swing = saturation * Math.min(light, 1 - light);
  // The offsets stand for red, green and blue. For hsl(120, 100%, 50%) the places are 4, 0 and 8,
  // which gives 0, 255 and 0.
  return [0, 8, 4].map((offset) => {
    const place = (offset + hue / 30) % 12;
    return 255 * (light - swing * Math.max(-1, Math.min(place - 3, 9 - place, 1)));
  });
}
