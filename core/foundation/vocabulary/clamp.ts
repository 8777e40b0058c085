/** The value, or the nearer bound where it lies beyond them. */
export const clamp = (value: number, low: number, high: number): number =>
  Math.min(Math.max(value, low), high);
