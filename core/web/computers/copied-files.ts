import { isWithin, realPath, resolvePath } from '#platform/files';
import { homeFolder } from '#platform/system';
import { SYSTEM_FOLDERS } from './fenced-place.ts';

/** The real paths of what is copied. Throws where a link leads elsewhere: its card has to show where. */
export async function findCopied(copies: string[]): Promise<string[]> {
  const found = copies.map(async (written) => {
    const path = resolvePath(written.replace(/^~(?=\/|$)/, () => homeFolder() ?? '~'));
    const leadsTo = await realPath(path);
    if (leadsTo === null || SYSTEM_FOLDERS.some((folder) => isWithin(path, folder))) return [];
    if (leadsTo !== path) throw new Error(`Not run: ${path} leads to ${leadsTo}. Write that in its place.`);
    return path;
  });
  return (await Promise.all(found)).flat();
}
