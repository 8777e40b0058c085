// Where an owner is, guessed from the device alone. Names come from the platform.

import { COUNTRIES, COUNTRY_CURRENCY, TIMEZONE_COUNTRIES, TIMEZONE_PREFIXES } from './country-data.ts';

export interface Region {
  country: string;
  /** Null for the few places with a time zone of their own but no currency. */
  currency: string | null;
  locale: string;
}

export function countryFromTimezone(zone: string | null | undefined): string | null {
  if (!zone) return null;
  if (Object.hasOwn(TIMEZONE_COUNTRIES, zone)) return TIMEZONE_COUNTRIES[zone] as string;
  return TIMEZONE_PREFIXES.find(([prefix]) => zone.startsWith(prefix))?.[1] ?? null;
}

export function isCountry(value: unknown): value is string {
  return typeof value === 'string' && Object.hasOwn(COUNTRY_CURRENCY, value);
}

export function currencyOf(country: unknown): string | null {
  return isCountry(country) ? (COUNTRY_CURRENCY[country] as string) : null;
}

/** Any three letters: the platform can write an amount in each such currency, known or not. */
export function validCurrency(value: unknown): string | null {
  const code = typeof value === 'string' ? value.trim().toUpperCase() : '';
  return /^[A-Z]{3}$/.test(code) ? code : null;
}

/** The locale's canonical tag, such as "en-ZA". */
function validLocale(value: unknown): string | null {
  if (typeof value !== 'string' || !value.trim()) return null;
  try {
    return Intl.getCanonicalLocales(value.trim())[0] ?? null;
  } catch {
    return null;
  }
}

export function parseLocale(value: unknown): { language: string; country: string | null } | null {
  const [language, ...rest] = validLocale(value)?.split('-') ?? [];
  if (!language) return null;
  return { language: language.toLowerCase(), country: rest.find((part) => /^[A-Z]{2}$/.test(part)) ?? null };
}

export function localeFor(country: string, language = 'en'): string {
  const locale = validLocale(`${language}-${country}`);
  if (locale && Intl.NumberFormat.supportedLocalesOf(locale).length > 0) return locale;
  return validLocale(`en-${country}`) ?? 'en';
}

/** Reads a country's code or its English name. */
export function countryFromText(text: string): string | null {
  const wanted = text.trim().toUpperCase();
  if (isCountry(wanted)) return wanted;
  return COUNTRIES.find((country) => countryName(country).toUpperCase() === wanted) ?? null;
}

export function countryName(country: string, language = 'en'): string {
  return displayName('region', country, language);
}

export function currencyName(currency: string, language = 'en'): string {
  return displayName('currency', currency, language);
}

function displayName(type: 'region' | 'currency', code: string, language: string): string {
  try {
    return new Intl.DisplayNames(language, { type }).of(code) ?? code;
  } catch {
    return code;
  }
}

/** The time zone tells the country, or else the languages do; null when neither does. */
export function detectRegion(input: {
  timeZone?: string | null;
  locales?: string | readonly string[] | null;
}): Region | null {
  const locales = [input.locales ?? []].flat().flatMap((locale) => parseLocale(locale) ?? []);
  const country =
    countryFromTimezone(input.timeZone) ?? locales.find((locale) => isCountry(locale.country))?.country;
  if (!country) return null;
  return { country, currency: currencyOf(country), locale: localeFor(country, locales[0]?.language) };
}
