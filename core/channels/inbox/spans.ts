/** Counts both ways, so that a clock that was set back holds nothing up for longer than the span. */
export function isWithin(spanMs: number, moment: Date | string | null | undefined, now: Date): boolean {
  return moment != null && Math.abs(now.getTime() - new Date(moment).getTime()) < spanMs;
}

/** A stored time, that long after the moment; before it when the span is negative. */
export function timeAfter(moment: Date, spanMs: number): string {
  return new Date(moment.getTime() + spanMs).toISOString();
}
