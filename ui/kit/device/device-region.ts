import { detectRegion, parseLocale, type Region } from '../../../core/foundation/vocabulary/region.ts';
import { deviceTimeZone } from '../words/times.ts';

/** The most wanted first. */
export const browserLanguages = (): string[] => [...new Set([...navigator.languages, navigator.language])];

export const deviceLanguage = (): string =>
  browserLanguages().map(parseLocale).find(Boolean)?.language ?? 'en';

export const deviceRegion = (): Region | null =>
  detectRegion({ timeZone: deviceTimeZone(), locales: browserLanguages() });
