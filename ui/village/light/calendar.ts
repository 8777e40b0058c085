// The owner's hour, date, season and weather.

import { localDay, zoneClock } from '../../../core/foundation/text/local-time.ts';
import { fnv1a, hashUnit } from '../../kit/seeds.ts';
import { knownTimeZone } from '../../kit/words/times.ts';

export type Phase = 'dawn' | 'day' | 'dusk' | 'night';
export type Season = 'spring' | 'summer' | 'autumn' | 'winter';
export type Weather = 'clear' | 'rain' | 'snow' | 'mist' | 'leaves';
type Hemisphere = 'north' | 'south';

/** What the owner's clock, calendar and sky show at an instant. */
export function dayAt(instant: Date, ownerZone: string | undefined) {
  const zone = knownTimeZone(ownerZone);
  // The local date comes first, since the season is read from it and the weather from both. All
  // three therefore turn at the owner's midnight, not at that of UTC.
  const date = localDay(instant, zone);
  const season = seasonOfDate(date, hemisphereOf(ownerZone));
  return { zone, date, hour: hourInZone(instant, zone), season, weather: weatherOfDay(date, season) };
}

/** The hour there, with its minutes as a fraction. */
function hourInZone(instant: Date, timeZone: string): number {
  // "23:30" becomes 23.5. The defaults stand in for absent parts only, not for text that isn't a
  // number.
  const [hours = 0, minutes = 0] = zoneClock(instant, timeZone).split(':').map(Number);
  return hours + minutes / 60;
}

/**
 * Each phase includes its first moment and excludes its last: 7 is already day, and 17.5 already
 * dusk. Night is tested first because it spans midnight, which leaves the later tests a single
 * bound each.
 */
export function dayPhase(hour: number): Phase {
  if (hour < 5 || hour >= 20) return 'night';
  if (hour < 7) return 'dawn';
  return hour < 17.5 ? 'day' : 'dusk';
}

/**
 * Matched as the start of a name, so the closing slash matters; the Argentine entry covers names
 * with three parts, which the set of cities doesn't hold.
 */
const SOUTHERN_PREFIXES = ['Australia/', 'Antarctica/', 'America/Argentina/'];

/** Browsers still report some zones by their older names, such as America/Buenos_Aires. */
const SOUTHERN_CITIES = {
  Africa: `Johannesburg Maputo Harare Lusaka Blantyre Brazzaville Bujumbura Dar_es_Salaam Gaborone Kigali
    Kinshasa Luanda Lubumbashi Maseru Mbabane Nairobi Windhoek`,
  America: `Araguaina Asuncion Bahia Belem Buenos_Aires Campo_Grande Catamarca Cordoba Coyhaique Cuiaba Eirunepe
    Fortaleza Guayaquil Jujuy La_Paz Lima Maceio Manaus Mendoza Montevideo Noronha Porto_Velho Punta_Arenas
    Recife Rio_Branco Santarem Santiago Sao_Paulo`,
  Asia: 'Dili Jakarta Jayapura Makassar Pontianak',
  Atlantic: 'South_Georgia St_Helena Stanley',
  Indian: 'Antananarivo Chagos Christmas Cocos Comoro Kerguelen Mahe Mauritius Mayotte Reunion',
  Pacific: `Apia Auckland Bougainville Chatham Easter Efate Enderbury Fakaofo Fiji Funafuti Galapagos Gambier
    Guadalcanal Kanton Marquesas Nauru Niue Norfolk Noumea Pago_Pago Pitcairn Port_Moresby Rarotonga Tahiti
    Tongatapu Wallis`,
};

/**
 * Splitting on any run of whitespace lets the lists above wrap and be indented. Each entry becomes
 * a full name, such as "America/Lima", so lookups are exact and case counts.
 */
const SOUTHERN_ZONES = new Set(
  Object.entries(SOUTHERN_CITIES).flatMap(([area, cities]) =>
    cities.split(/\s+/).map((city) => `${area}/${city}`),
  ),
);

/**
 * An absent zone, or one that neither list knows, counts as northern.
 */
function hemisphereOf(timeZone = ''): Hemisphere {
  const zone = timeZone.trim();
  return SOUTHERN_ZONES.has(zone) || SOUTHERN_PREFIXES.some((area) => zone.startsWith(area))
    ? 'south'
    : 'north';
}

function seasonOfDate(dateKey: string, hemisphere: Hemisphere): Season {
  // A malformed date gives NaN here, which passes through the arithmetic, finds no entry in the
  // list and ends as summer.
  const month = Number(/^\d{4}-(0[1-9]|1[0-2])-\d\d$/.exec(dateKey)?.[1]);
  // December to February form quarter 0: month 12 gives 4, which `% 4` brings back to 0. The south
  // is half a year ahead, so January counts as 7 and gives 2, summer.
  const quarter = Math.floor((month + (hemisphere === 'south' ? 6 : 0)) / 3) % 4;
  return (['winter', 'spring', 'summer', 'autumn'] as const)[quarter] ?? 'summer';
}

/**
 * Each row adds up to 1. The order within a row matters too, because the draw walks through it:
 * reordering changes the weather of given dates.
 */
const WEATHER_ODDS: Record<Season, Partial<Record<Weather, number>>> = {
  spring: { clear: 0.56, rain: 0.24, leaves: 0.12, mist: 0.08 },
  summer: { clear: 0.78, rain: 0.14, mist: 0.08 },
  autumn: { clear: 0.38, leaves: 0.3, rain: 0.2, mist: 0.12 },
  winter: { clear: 0.34, snow: 0.42, mist: 0.16, rain: 0.08 },
};

/** The same all day, on every device. */
function weatherOfDay(dateKey: string, season: Season): Weather {
  // The season is part of the seed, so north and south draw separately on the same date.
  let luck = hashUnit(fnv1a(`${dateKey}/${season}`));
  for (const [weather, odds] of Object.entries(WEATHER_ODDS[season])) {
    // Each weather takes its share until the luck runs out. In autumn, 0.5 less 0.38 for clear
    // leaves 0.12, and less 0.3 falls below zero: leaves.
    luck -= odds;
    if (luck < 0) return weather as Weather;
  }
  // Reached only if rounding leaves a sliver of luck after the last share.
  return 'clear';
}

const SEASON_NAMES = { spring: 'Spring', summer: 'Summer', autumn: 'Autumn', winter: 'Winter' };
/**
 * Null makes both sentences below leave clear weather out.
 */
const WEATHER_NAMES = {
  clear: null,
  rain: 'Light rain',
  snow: 'Snowfall',
  mist: 'Mist',
  leaves: 'Falling leaves',
};
const PHASE_WORDS = {
  dawn: 'in the early morning',
  day: 'during the day',
  dusk: 'in the evening',
  night: 'at night',
};

const weatherName = (weather: Weather, season: Season): string | null =>
  weather === 'leaves' && season === 'spring' ? 'Drifting blossom' : WEATHER_NAMES[weather];

/** "Spring · Drifting blossom" */
export const seasonLine = (season: Season, weather: Weather): string =>
  [SEASON_NAMES[season], weatherName(weather, season)].filter(Boolean).join(' · ');

/** "It's autumn, with falling leaves, in the evening." */
export function sceneSentence(season: Season, weather: Weather, phase: Phase): string {
  const name = weatherName(weather, season);
  return `It's ${season}${name ? `, with ${name.toLowerCase()}` : ''}, ${PHASE_WORDS[phase]}.`;
}

/**
 * Falling leaves don't cloud the sky: `weatherTint` changes nothing for fair weather, so the lamps
 * then follow the hour alone.
 */
export const isFair = (weather: Weather): boolean => weather === 'clear' || weather === 'leaves';
