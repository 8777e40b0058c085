import {
  countryFromTimezone,
  detectRegion,
  isCountry,
  parseLocale,
  type Region,
} from '../../../core/foundation/vocabulary/region.ts';
import { deviceTimeZone } from '../words/times.ts';

/** The most wanted first. */
export const browserLanguages = (): string[] => [...new Set([...navigator.languages, navigator.language])];

export const deviceLanguage = (): string =>
  browserLanguages().map(parseLocale).find(Boolean)?.language ?? 'en';

/** Only ever a country that can be chosen: where the time zone's is none, the languages decide. */
export function deviceRegion(): Region | null {
  const zone = deviceTimeZone();
  const timeZone = isCountry(countryFromTimezone(zone)) ? zone : null;
  return detectRegion({ timeZone, locales: browserLanguages() });
}
