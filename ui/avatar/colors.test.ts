/*
 * Checks the colour arithmetic and the accent theme built on it, from reading hex texts to the
 * contrast of finished palettes. Expected values are exact where rounding is settled, and
 * thresholds where only legibility or direction matters.
 */
import { expect, test } from 'vitest';
import { accentPalette, accentStyle } from './accent-theme.ts';
import { contrastRatio, flushColor, hexToRgb, mixColor, mixOklch, PALETTE, toOklch } from './colors.ts';

// Three digits are doubled, a short text is filled up with zeros ("12" becomes "120000") and the
// alpha digits are dropped.
test.each([
  ['#abc', [170, 187, 204]],
  ['abc', [170, 187, 204]],
  ['#12', [18, 0, 0]],
  ['#8b9cff80', [139, 156, 255]],
])('reads %s', (color, channels) => {
  expect(hexToRgb(color)).toEqual(channels);
});

test('mixes in sRGB, rounding to the nearest whole channel', () => {
  // Half of 255 is 127.5, which rounds up to 128, or 80 in hexadecimal.
  expect(mixColor('#000000', '#ffffff', 0.5)).toBe('#808080');
  expect(mixColor('#ABC', '#000000', 0)).toBe('#aabbcc');
});

test('mixes hues along the shorter way round', () => {
  // These two lie on either side of 180 degrees; the long way round would pass through red.
  const [, , hue] = toOklch(mixOklch('#00b070', '#00a8a8', 0.5));
  // The middle hue may fall on either side of the jump from π to -π, so its size is compared and
  // not its sign.
  expect(Math.abs(hue)).toBeGreaterThan(2.5);
});

test('anger turns a body red, quickly at first', () => {
  // At both ends the given text comes back untouched, capitals included; in between, flush 0.5
  // gives 1 - 0.5 * 0.5 = 0.75.
  expect(flushColor('#8B9CFF', -1)).toBe('#8B9CFF');
  expect(flushColor('#8B9CFF', 0.5)).toBe(mixOklch('#8B9CFF', '#FF3B2F', 0.75));
  expect(flushColor('#8B9CFF', 2)).toBe('#FF3B2F');
});

test('the accent of any colour can be read', () => {
  const palette = PALETTE.map(({ hex }) => hex);
  for (const color of [...palette, '#0000FF', '#FFFF00', '#808080', '#000000', '#FFFFFF']) {
    const { textLight } = accentPalette(color);
    expect(contrastRatio(textLight, '#FFFFFF'), color).toBeGreaterThanOrEqual(4.5);
  }
  // Only the palette has to pass these two checks; the extreme colours above are held to the light
  // text alone.
  for (const color of palette) {
    const { accent, onAccent, textDark } = accentPalette(color);
    expect(contrastRatio(accent, onAccent), color).toBeGreaterThanOrEqual(4.5);
    expect(contrastRatio(textDark, '#211F26'), color).toBeGreaterThanOrEqual(4.5);
  }
  expect(accentPalette('#0000FF')).toMatchObject({ accent: '#3333ff', onAccent: '#FFFFFF' });
});

test.each([
  ['Cloud', '#C9CED6', { fill: 'ink', text: 'ink' }],
  ['Coral', '#FF8A80', { fill: 'ink', text: 'ink' }],
  ['Bubblegum', '#FF9FC6', { fill: 'own', text: 'ink' }],
  ['Sage', '#A5C8A0', { fill: 'own', text: 'own' }],
])('a %s vorl makes nothing look disabled or failed', (_name, color, expected) => {
  const style = accentStyle(color);
  expect({
    fill: style['--action'] === style['--accent'] ? 'own' : 'ink',
    text: style['--accent-text-light'] === accentPalette(color).textLight ? 'own' : 'ink',
  }).toEqual(expected);
});
