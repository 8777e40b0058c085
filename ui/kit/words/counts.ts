/** A whole number, its digits grouped as the browser's language does it. */
export const formatCount = (count: number): string => Math.round(count).toLocaleString();

/** "1 day", "1,200 sparkles" */
export const formatCounted = (count: number, thing: string): string =>
  `${formatCount(count)} ${thing}${count === 1 ? '' : 's'}`;
