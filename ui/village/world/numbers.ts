// Rounding, wrapping and counting, as the drawings and their motions need them.

/** A number as drawings write it: few decimals, and never "-0". */
export const round = (value: number, decimals = 2): number => Number(value.toFixed(decimals)) + 0;

/** The remainder that is never negative. */
export const wrap = (value: number, length: number): number => ((value % length) + length) % length;

/** One result for each number from 0 up to `count`. */
export const times = <Item>(count: number, make: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => make(index));

/** From `from` in steps, while below `to`. */
export const steps = (from: number, to: number, step: number): number[] =>
  times(Math.ceil((to - from) / step), (index) => from + index * step);
