/*
 * Reads, converts, mixes and compares colours, and holds the palette that owners choose from.
 * Colours travel as hex texts: hexToRgb opens them, the arithmetic runs on plain number tuples,
 * and rgbToHex closes the results again. Each trip through a text therefore rounds to whole
 * channels, and a chain of calls adds up those roundings. All functions are pure. Plain mixing
 * works on the sRGB channels, while the flush of anger goes through Oklch to keep its colours
 * vivid.
 */
import { clamp } from '../../core/foundation/vocabulary/clamp.ts';

/** Colours are texts: "#" and six hexadecimal digits. Channels run from 0 to 255. */
type Channels = [red: number, green: number, blue: number];
/** Lightness 0..1, chroma from 0, hue in radians -π..π. */
type Oklch = [lightness: number, chroma: number, hue: number];
/** Hue in degrees, saturation and lightness 0..1. */
type Hsl = [hue: number, saturation: number, lightness: number];

/** The dark marks of a vorl's face. */
export const INK = '#20212B';
export const ANGER_RED = '#FF3B2F';
/** Text on an accent that is light enough for it. */
export const DARK_TEXT = '#1D1D1F';

/** The colours an owner can choose for a vorl. */
export const PALETTE = [
  { name: 'Periwinkle', hex: '#8B9CFF' },
  { name: 'Mint', hex: '#6FD6AE' },
  { name: 'Peach', hex: '#FFB38A' },
  { name: 'Bubblegum', hex: '#FF9FC6' },
  { name: 'Lemon', hex: '#FFD66B' },
  { name: 'Azure', hex: '#7CC8FF' },
  { name: 'Lavender', hex: '#C3A6FF' },
  { name: 'Coral', hex: '#FF8A80' },
  { name: 'Sage', hex: '#A5C8A0' },
  { name: 'Cloud', hex: '#C9CED6' },
] as const;

/**
 * The "#" is optional. Three digits are doubled, other lengths are filled up with zeros, and only
 * the first six digits count, so "#8b9cff80" loses its alpha. Digits that are not hexadecimal can
 * give NaN.
 */
export function hexToRgb(color: string): Channels {
  const digits = color.replace('#', '');
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.padEnd(6, '0');
  return [0, 2, 4].map((start) => Number.parseInt(six.slice(start, start + 2), 16)) as Channels;
}

function rgbToHex(channels: Channels): string {
  // Clamping lets callers overshoot 0 to 255, and the padding keeps small channels two digits
  // wide: 5 becomes "05".
  const digits = channels.map((channel) =>
    Math.round(clamp(channel, 0, 255))
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}

/** `a` at fraction 0, `b` at 1, mixed in sRGB. */
export function mixColor(a: string, b: string, fraction: number): string {
  const to = hexToRgb(b);
  return rgbToHex(hexToRgb(a).map((from, i) => from + ((to[i] ?? 0) - from) * fraction) as Channels);
}

export const lighten = (color: string, fraction: number) => mixColor(color, '#ffffff', fraction);
export const darken = (color: string, fraction: number) => mixColor(color, '#000000', fraction);

/**
 * Both curves work on channels from 0 to 1, not 0 to 255: a short straight piece near black, then
 * a power curve.
 */
const srgbToLinear = (channel: number) =>
  channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;

const linearToSrgb = (channel: number) =>
  channel <= 0.0031308 ? channel * 12.92 : 1.055 * channel ** (1 / 2.4) - 0.055;

export function toOklch(color: string): Oklch {
  const [r, g, b] = hexToRgb(color).map((channel) => srgbToLinear(channel / 255)) as Channels;
  // The cube roots come after the first matrix and before the second; fromOklch undoes these steps
  // in reverse order, so the two sets of numbers must change together.
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  const lightness = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s;
  const greenRed = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const blueYellow = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  // For a grey the chroma is almost 0 and the hue is mere rounding noise.
  return [lightness, Math.hypot(greenRed, blueYellow), Math.atan2(blueYellow, greenRed)];
}

function fromOklch([lightness, chroma, hue]: Oklch): string {
  const greenRed = chroma * Math.cos(hue);
  const blueYellow = chroma * Math.sin(hue);
  const l = (lightness + 0.3963377774 * greenRed + 0.2158037573 * blueYellow) ** 3;
  const m = (lightness - 0.1055613458 * greenRed - 0.0638541728 * blueYellow) ** 3;
  const s = (lightness - 0.0894841775 * greenRed - 1.291485548 * blueYellow) ** 3;
  const linear: Channels = [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ];
  // Oklch can name colours that sRGB lacks; their channels are cut to 0..1 one by one, which can
  // shift the hue a little.
  return rgbToHex(linear.map((channel) => linearToSrgb(clamp(channel, 0, 1)) * 255) as Channels);
}

/** Mixes along the shorter way round the hue circle, so that colours stay vivid between `a` and `b`. */
export function mixOklch(a: string, b: string, fraction: number): string {
  // The ends return the given text itself, so its spelling survives and no rounding creeps in.
  // Fractions beyond 0 and 1 count as the ends.
  if (fraction <= 0) return a;
  if (fraction >= 1) return b;
  const [fromLightness, fromChroma, fromHue] = toOklch(a);
  const [toLightness, toChroma, toHue] = toOklch(b);
  // From hue 3 to hue -3 the plain difference is -6, almost a full turn; adding 2π makes it about
  // 0.28, the short way across π.
  let turn = toHue - fromHue;
  if (turn > Math.PI) turn -= 2 * Math.PI;
  if (turn < -Math.PI) turn += 2 * Math.PI;
  // The mixed hue may pass π, which does no harm since fromOklch only takes its sine and cosine.
  return fromOklch([
    fromLightness + (toLightness - fromLightness) * fraction,
    fromChroma + (toChroma - fromChroma) * fraction,
    fromHue + turn * fraction,
  ]);
}

/** The colour of an angry body: `flush` 0 leaves it as it is, 1 turns it red. */
export function flushColor(base: string, flush: number): string {
  // Squaring what is left of the calm makes the first anger show most: flush 0.15 already mixes in
  // 28 percent red, 0.5 gives 75 and 0.85 gives 98.
  const calm = 1 - clamp(flush, 0, 1);
  return mixOklch(base, ANGER_RED, 1 - calm * calm);
}

export function hexToHsl(color: string): Hsl {
  const [r, g, b] = hexToRgb(color).map((channel) => channel / 255) as Channels;
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const lightness = (max + min) / 2;
  // A grey has no hue, and its range of 0 would be a divisor below.
  if (max === min) return [0, 0, lightness];
  const range = max - min;
  const saturation = range / (lightness > 0.5 ? 2 - max - min : max + min);
  return [hueSector() * 60, saturation, lightness];

  function hueSector() {
    // Adding 6 sectors keeps the hue from going negative: #ff0080 gives about -0.5 + 6 = 5.5,
    // which is 330 degrees.
    if (max === r) return (g - b) / range + (g < b ? 6 : 0);
    if (max === g) return (b - r) / range + 2;
    return (r - g) / range + 4;
  }
}

/**
 * Expects a hue of 0 or more, since % keeps the sign of a negative one. Each channel reads the
 * same trapezoid wave at its own offset: for hue 0, saturation 1 and lightness 0.5, offset 0 gives
 * 255 and offsets 8 and 4 give 0.
 */
export function hslToHex([hue, saturation, lightness]: Hsl): string {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const channel = (offset: number) => {
    const k = (offset + hue / 30) % 12;
    return 255 * (lightness - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1)));
  };
  return rgbToHex([channel(0), channel(8), channel(4)]);
}

/** The relative luminance of WCAG 2, whose threshold differs from that of `srgbToLinear`. */
function luminance(color: string): number {
  const [r, g, b] = hexToRgb(color).map((value) => {
    const channel = value / 255;
    return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  }) as Channels;
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

export function contrastRatio(a: string, b: string): number {
  // Sorting makes the order of the arguments irrelevant, so the ratio runs from 1 for equal
  // colours to 1.05 / 0.05 = 21 for black and white.
  const [darker = 0, lighter = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y);
  return (lighter + 0.05) / (darker + 0.05);
}
