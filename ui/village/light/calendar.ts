// The owner's hour, date, season and weather.

import { fnv1a, hashUnit } from '../../kit/seeds.ts';

export type Phase = 'dawn' | 'day' | 'dusk' | 'night';
export type Season = 'spring' | 'summer' | 'autumn' | 'winter';
export type Weather = 'clear' | 'rain' | 'snow' | 'mist' | 'leaves';
type Hemisphere = 'north' | 'south';

/** What clock and calendar show in a zone; in the device's own where the zone is missing or unknown. */
function wallClock(date: Date, timeZone?: string): (part: Intl.DateTimeFormatPartTypes) => string {
  try {
    const parts = new Intl.DateTimeFormat('en-US', {
      timeZone: timeZone || undefined,
      hourCycle: 'h23',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: 'numeric',
      minute: 'numeric',
    }).formatToParts(date);
    return (part) => parts.find(({ type }) => type === part)?.value ?? '';
  } catch (error) {
    if (!timeZone) throw error;
    return wallClock(date);
  }
}

/** The hour, with its minutes as a fraction. */
export function hourInZone(date: Date, timeZone?: string): number {
  const shows = wallClock(date, timeZone);
  return Number(shows('hour')) + Number(shows('minute')) / 60;
}

/** "2026-01-15" */
export function dateKeyInZone(date: Date, timeZone?: string): string {
  const shows = wallClock(date, timeZone);
  return `${shows('year').padStart(4, '0')}-${shows('month')}-${shows('day')}`;
}

export function dayPhase(hour: number): Phase {
  if (hour < 5 || hour >= 20) return 'night';
  if (hour < 7) return 'dawn';
  return hour < 17.5 ? 'day' : 'dusk';
}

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

const SOUTHERN_ZONES = new Set(
  Object.entries(SOUTHERN_CITIES).flatMap(([area, cities]) =>
    cities.split(/\s+/).map((city) => `${area}/${city}`),
  ),
);

export function hemisphereOf(timeZone = ''): Hemisphere {
  const zone = timeZone.trim();
  return SOUTHERN_ZONES.has(zone) || SOUTHERN_PREFIXES.some((area) => zone.startsWith(area))
    ? 'south'
    : 'north';
}

export function seasonOfDate(dateKey: string, hemisphere: Hemisphere = 'north'): Season {
  const month = Number(/^\d{4}-(0[1-9]|1[0-2])-\d\d$/.exec(dateKey)?.[1]);
  const quarter = Math.floor((month + (hemisphere === 'south' ? 6 : 0)) / 3) % 4;
  return (['winter', 'spring', 'summer', 'autumn'] as const)[quarter] ?? 'summer';
}

const WEATHER_ODDS: Record<Season, Partial<Record<Weather, number>>> = {
  spring: { clear: 0.56, rain: 0.24, leaves: 0.12, mist: 0.08 },
  summer: { clear: 0.78, rain: 0.14, mist: 0.08 },
  autumn: { clear: 0.38, leaves: 0.3, rain: 0.2, mist: 0.12 },
  winter: { clear: 0.34, snow: 0.42, mist: 0.16, rain: 0.08 },
};

/** The same all day, on every device. */
export function weatherOfDay(dateKey: string, season: Season): Weather {
  let luck = hashUnit(fnv1a(`${dateKey}/${season}`));
  for (const [weather, odds] of Object.entries(WEATHER_ODDS[season])) {
    luck -= odds;
    if (luck < 0) return weather as Weather;
  }
  return 'clear';
}

const SEASON_NAMES = { spring: 'Spring', summer: 'Summer', autumn: 'Autumn', winter: 'Winter' };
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

export const isFair = (weather: Weather): boolean => weather === 'clear' || weather === 'leaves';
