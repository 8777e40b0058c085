import { clamp } from '../../core/foundation/vocabulary/clamp.ts';
import { contrastRatio, DARK_TEXT, hexToHsl, hslToHex } from './colors.ts';

interface AccentPalette {
  accent: string;
  /** Text and marks drawn on the accent. */
  onAccent: string;
  /** Accent-coloured text on light backgrounds. */
  textLight: string;
  /** Accent-coloured text on dark backgrounds. */
  textDark: string;
}

const READABLE = 4.5;
const GREY_BELOW = 0.15;
const LIGHT_TEXT = '#E5E5EA';

export function accentPalette(base: string): AccentPalette {
  const [hue, saturation, lightness] = hexToHsl(base);
  const grey = saturation < GREY_BELOW;
  const accent = grey
    ? hslToHex([hue, saturation, clamp(lightness - 0.06, 0.62, 0.8)])
    : hslToHex([hue, Math.min(1, saturation + 0.06), clamp(lightness - 0.04, 0.6, 0.78)]);
  const textSaturation = grey ? 0 : Math.max(saturation, 0.62);
  return {
    accent,
    onAccent: contrastRatio(accent, DARK_TEXT) >= READABLE ? DARK_TEXT : '#FFFFFF',
    textLight: readableOnWhite(hue, textSaturation),
    textDark: grey
      ? LIGHT_TEXT
      : hslToHex([hue, Math.min(1, textSaturation + 0.1), Math.max(lightness, 0.7)]),
  };
}

function readableOnWhite(hue: number, saturation: number): string {
  let lightness = 0.45;
  while (contrastRatio(hslToHex([hue, saturation, lightness]), '#FFFFFF') < READABLE) lightness -= 0.02;
  return hslToHex([hue, saturation, lightness]);
}

const ACCENT_VARIABLES = [
  '--accent',
  '--on-accent',
  '--accent-raw',
  '--accent-text-light',
  '--accent-text-dark',
  '--accent-soft',
  '--action',
  '--on-action',
] as const;

/**
 * The style variables that give an element and all in it the accent of one vorl's colour. Grey says "disabled" and red
 * says "failed", so where the vorl's colour would say either, controls and text are in plain ink.
 */
export function accentStyle(base: string): Record<(typeof ACCENT_VARIABLES)[number], string> {
  const { accent, onAccent, textLight, textDark } = accentPalette(base);
  const [hue, saturation] = hexToHsl(base);
  const degreesFromRed = Math.min(hue, 360 - hue);
  const fillMisleads = saturation < GREY_BELOW || degreesFromRed < 15;
  // Pink and peach turn red only when they are deepened for text.
  const textMisleads = fillMisleads || degreesFromRed < 35;
  return {
    '--accent': accent,
    '--on-accent': onAccent,
    '--accent-raw': base,
    '--accent-text-light': textMisleads ? DARK_TEXT : textLight,
    '--accent-text-dark': textMisleads ? LIGHT_TEXT : textDark,
    '--accent-soft': fillMisleads ? 'var(--fill-2)' : `color-mix(in srgb, ${base} 18%, transparent)`,
    '--action': fillMisleads ? 'var(--label)' : accent,
    '--on-action': fillMisleads ? 'var(--bg-elevated)' : onAccent,
  };
}

/** Gives the whole interface the accent of one vorl's colour. */
export function applyAccent(base: string): void {
  for (const [name, value] of Object.entries(accentStyle(base)))
    document.documentElement.style.setProperty(name, value);
}

/** Gives the interface its own accent back. */
export function clearAccent(): void {
  for (const name of ACCENT_VARIABLES) document.documentElement.style.removeProperty(name);
}
