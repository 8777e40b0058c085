/*
 * Checks how a device's time zone and languages become a country, currency and locale, and how
 * typed codes and names are read. Names and locale support come from the runtime's own Intl data,
 * so these results depend on it too.
 */
import { expect, test } from 'vitest';
import { COUNTRIES, COUNTRY_CURRENCY, TIMEZONE_COUNTRIES } from './country-data.ts';
import {
  countryFromText,
  countryFromTimezone,
  countryName,
  detectRegion,
  localeFor,
  parseLocale,
  validCurrency,
} from './region.ts';

test('the tables are whole', () => {
  expect(COUNTRIES).toHaveLength(245);
  expect(new Set(Object.values(COUNTRY_CURRENCY)).size).toBe(153);
  expect(Object.keys(TIMEZONE_COUNTRIES)).toHaveLength(500);
  expect(new Set(Object.values(TIMEZONE_COUNTRIES)).size).toBe(246);
});

// An exact zone is looked up before any prefix. 'constructor' stays null because the lookup takes
// own keys only, not inherited ones.
test.each([
  ['Europe/Kiev', 'UA'],
  ['America/Indiana/Anything', 'US'],
  ['US/Eastern', 'US'],
  ['US/Samoa', 'AS'],
  ['Etc/UTC', null],
  ['constructor', null],
  [undefined, null],
])('the time zone %s lies in %s', (zone, country) => {
  expect(countryFromTimezone(zone)).toBe(country);
});

// In the third case neither UTC nor 'fr' names a country, so 'en-GB' gives GB, yet the language
// stays that of the first readable locale: 'fr-GB'.
test.each([
  [{ timeZone: 'Africa/Johannesburg', locales: 'en-US' }, ['ZA', 'ZAR', 'en-ZA']],
  [{ locales: ['??', 'fr-CA', 'en-US'] }, ['CA', 'CAD', 'fr-CA']],
  [{ timeZone: 'UTC', locales: ['fr', 'en-GB'] }, ['GB', 'GBP', 'fr-GB']],
  [{ timeZone: 'Indian/Kerguelen' }, ['TF', null, 'en-TF']],
])('%j is the region %j', (device, [country, currency, locale]) => {
  expect(detectRegion(device)).toEqual({ country, currency, locale });
});

// The region in 'es-419' is three digits, and only two capital letters count as a country.
test('without a country there is no region', () => {
  expect(detectRegion({ timeZone: 'UTC', locales: ['fr', 'es-419'] })).toBeNull();
});

test('codes, names and tags are read leniently, and nothing else is', () => {
  expect(['za ', 'south africa', 'Narnia', ''].map(countryFromText)).toEqual(['ZA', 'ZA', null, null]);
  expect([' eur ', 'EURO', 'E1R', 5].map(validCurrency)).toEqual(['EUR', null, null, null]);
  expect(parseLocale('zh-hant-tw')).toEqual({ language: 'zh', country: 'TW' });
  expect([localeFor('AX', 'sv'), localeFor('ZA', '??'), localeFor('?')]).toEqual(['sv-AX', 'en-ZA', 'en']);
  expect([countryName('ZA', 'de'), countryName('ZA', '??')]).toEqual(['Südafrika', 'ZA']);
});
