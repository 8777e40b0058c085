/*
 * Pins the calendar and the palette to known instants and hours. Dates, seasons and weather go
 * through `dayAt`, and the light through `paletteAt`, so the helpers behind them are tested only
 * by their results.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { dayAt, sceneSentence } from './calendar.ts';
import { paletteAt } from './palette.ts';

describe('the calendar', () => {
  // Half an hour before midnight in UTC, so zones to the east are already on the next date.
  const instant = new Date('2026-01-15T23:30:00Z');

  test.each([
    ['Europe/London', '2026-01-15', 23.5, 'winter'],
    ['Europe/Berlin', '2026-01-16', 0.5, 'winter'],
    ['Australia/Perth', '2026-01-16', 7.5, 'summer'],
    ['America/Buenos_Aires', '2026-01-15', 20.5, 'summer'],
  ])('in %s it is %s at %d, in %s', (zone, date, hour, season) => {
    expect(dayAt(instant, zone)).toMatchObject({ date, hour, season });
  });

  test("an unknown zone has the device's clock", () => {
    vi.stubEnv('TZ', 'Asia/Tokyo');
    // Registered before the assertion, so the zone is restored even when that fails.
    onTestFinished(() => void vi.unstubAllEnvs());
    expect(dayAt(instant, 'Mars/Olympus')).toMatchObject({ date: '2026-01-16', hour: 8.5 });
  });

  // These sentences depend on the hash, its seed text and the order of the odds; changing any of
  // them can change the weather here.
  test.each([
    ['2026-01-15', "It's winter, with snowfall, at night."],
    ['2026-12-19', "It's winter, with mist, at night."],
    ['2026-07-01', "It's summer, at night."],
  ])('%s has the same weather on every device', (date, sentence) => {
    const { season, weather } = dayAt(new Date(date), 'UTC');
    expect(sceneSentence(season, weather, 'night')).toBe(sentence);
  });
});

describe('the light', () => {
  test('blends between the hours, and comes from where the sun is', () => {
    expect(paletteAt(7)).toMatchObject({ backdropTop: '#87b9f9', grass: '#9fd29a', lit: false });
    expect(paletteAt(7).lightX).toBeCloseTo(-0.958, 2);
    // The sun isn't up yet at 5.25, so this direction is the setting moon's alone.
    expect(paletteAt(5.25).lightX).toBeCloseTo(0.547, 2);
    expect(paletteAt(-1)).toEqual(paletteAt(23));
  });

  // The lamps switch at a bloom of 0.12. Rain raises bloom to at least 0.22, which lights them
  // even at noon.
  test.each([
    [16.9, 'clear', false],
    [17, 'clear', true],
    [5.7, 'clear', true],
    [5.8, 'clear', false],
    [12, 'rain', true],
  ] as const)('at %d in %s weather the lamps are on: %s', (hour, weather, lit) => {
    expect(paletteAt(hour, 'summer', weather).lit).toBe(lit);
  });
});
