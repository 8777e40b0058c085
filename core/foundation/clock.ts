export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;

/** Services read the time from the clock they are given, so that it can be driven by hand. */
export interface Clock {
  now(): Date;
}

export const systemClock: Clock = { now: () => new Date() };

export class ManualClock implements Clock {
  #time: number;

  constructor(start: string | number | Date = '2026-09-29T09:00:00.000Z') {
    this.#time = new Date(start).getTime();
  }

  now(): Date {
    return new Date(this.#time);
  }

  advance(ms: number): void {
    this.#time += ms;
  }

  set(time: string | number | Date): void {
    this.#time = new Date(time).getTime();
  }
}

/** A time as a clock gives it, as it is stored, or in milliseconds. */
type Moment = Date | string | number;

/**
 * Whether the moment lies less than the span from now: what every throttle asks. It counts both ways, so that a
 * clock that was set back holds nothing up for longer than the span.
 */
export function isRecent(spanMs: number, moment: Moment | null | undefined, now: Moment): boolean {
  return moment != null && Math.abs(new Date(now).getTime() - new Date(moment).getTime()) < spanMs;
}

/** A stored time, that long after the moment; before it when the span is negative. */
export function timeAfter(moment: Moment, spanMs: number): string {
  return new Date(new Date(moment).getTime() + spanMs).toISOString();
}

/** Ends early, and without an error, when the signal fires. */
export function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal?.aborted) return resolve();
    const finish = () => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', finish);
      resolve();
    };
    const timer = setTimeout(finish, ms);
    signal?.addEventListener('abort', finish);
  });
}
