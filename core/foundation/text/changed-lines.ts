/** Also those that only a page shows as one */
const LINE_END = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/;

/** What goes and what comes when one text takes the place of another, by its lines: nobody finds one changed number among fifty. */
export function changedLines(was: string, now: string): string {
  const [before = [], after = []] = [was, now].map((text) =>
    text.split(LINE_END).filter((line) => line.trim()),
  );
  const { gone, come } = changesOf(before, after);
  return [...gone.map((line) => `− ${line}`), ...come.map((line) => `+ ${line}`)].join('\n');
}

/** What stands where it stood has nothing before it but what is new. */
export function changesOf(before: string[], after: string[]): { gone: string[]; come: string[] } {
  const come: string[] = [];
  let next = 0;
  const gone = before.filter((part, at) => {
    const stands = after.indexOf(part, next);
    const between = after.slice(next, Math.max(stands, next));
    if (stands < 0 || between.some((other) => before.includes(other, at))) return true;
    come.push(...between);
    next = stands + 1;
    return false;
  });
  return { gone, come: [...come, ...after.slice(next)] };
}
