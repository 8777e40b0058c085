// What a command sees of its owner's own files. Somebody may have sent what lies there, with a program in it.

import { fileInfo, isWithin, listFolder, realPath, resolvePath } from '#platform/files';
import { homeFolder, operatingSystem } from '#platform/system';
import { type OwnersFiles, SYSTEM_FOLDERS } from './fenced-place.ts';

/** Below these, each user has a home. The last is that of Windows around a Linux. */
const ABOVE_HOMES = ['/home', '/Users', '/mnt/c/Users'];
const STARTS_BY_ITSELF = operatingSystem === 'darwin' ? 'bin|library' : 'appdata|bin|snap';
/** Settings and keys, too. But git does nothing where its own can't be read. */
const IS_HIDDEN = new RegExp(`^(?:\\.(?!git(?:config|ignore|attributes)).*|${STARTS_BY_ITSELF})$`, 'i');

/** What lies in the homes on this computer. */
export async function ownersFiles(): Promise<OwnersFiles> {
  const namesIn = async (folder: string) =>
    (await listFolder(folder).catch(() => [])).map((entry) => ({
      ...entry,
      path: resolvePath(folder, entry.name),
    }));
  const others = (await Promise.all(ABOVE_HOMES.map(namesIn))).flat().map(({ path }) => path);
  const homes = [...new Set([homeFolder() ?? [], ...others].flat())];
  const there = (await Promise.all(homes.map(namesIn))).flat();
  const isHidden = ({ name }: { name: string }) => IS_HIDDEN.test(name);
  const hidden = there.filter(isHidden).map(async ({ path }) => {
    const [leadsTo, info] = await Promise.all([realPath(path), fileInfo(path)]).catch(() => []);
    return leadsTo && info ? leadsTo + (info.kind === 'folder' ? '/' : '') : [];
  });
  return {
    homes,
    open: there.filter((entry) => entry.kind === 'folder' && !isHidden(entry)).map(({ path }) => path),
    covered: [...new Set((await Promise.all(hidden)).flat())],
  };
}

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
