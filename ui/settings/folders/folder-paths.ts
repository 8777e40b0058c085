/** "~/…/Reports/2026": the home folder as "~", and of a long path as much of the end as fits. */
export function shortenPath(whole: string, max = 40): string {
  const separator = whole.includes('\\') && !whole.includes('/') ? '\\' : '/';
  const path = whole
    .replace(/(?<=.)[/\\]+$/, '')
    .replace(/^\/(?:Users|home)\/[^/]+|^[a-zA-Z]:\\Users\\[^\\]+/, '~');
  const [head, ...rest] = path.split(separator);
  if (path.length <= max || rest.length <= 2) return path;

  const endOf = (parts: number) => [head, '…', ...rest.slice(-parts)].join(separator);
  let kept = 1;
  while (kept < rest.length && endOf(kept + 1).length <= max) kept += 1;
  return endOf(kept);
}

/** How a folder's path looks on the system that the browser names. */
export function examplePath(platform: string): string {
  if (/(?<!dar)win/i.test(platform)) return 'C:\\Users\\you\\Documents';
  return /mac|iphone|ipad/i.test(platform) ? '/Users/you/Documents' : '/home/you/Documents';
}
