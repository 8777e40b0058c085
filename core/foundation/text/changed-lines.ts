/** Also those that only a page shows as one */
const LINE_END = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/;

/** What goes and what comes when one text takes the place of another, by its lines: nobody finds one changed number among fifty. */
export function changedLines(was: string, now: string): string {
  const [before, after] = [was, now].map((text) => text.split(LINE_END).filter((line) => line.trim()));
  const gone = withoutThose(before ?? [], after ?? []).map((line) => `− ${line}`);
  const come = withoutThose(after ?? [], before ?? []).map((line) => `+ ${line}`);
  return [...gone, ...come].join('\n');
}

/** A line that stands there twice counts twice. */
function withoutThose(lines: string[], others: string[]): string[] {
  const counts = new Map<string, number>();
  for (const line of others) counts.set(line, (counts.get(line) ?? 0) + 1);
  return lines.filter((line) => {
    const left = counts.get(line) ?? 0;
    counts.set(line, left - 1);
    return left <= 0;
  });
}
