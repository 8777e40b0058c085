// What a command sees of its owner's own files. Somebody may have sent what lies there, with a program in it.

import { fileInfo, isWithin, listFolder, readText, realPath, resolvePath } from '#platform/files';
import { homeFolder, operatingSystem, programPath } from '#platform/system';
import { filesRun } from '../../tools/policy/command-effects.ts';
import { type OwnersFiles, SYSTEM_FOLDERS } from './fenced-place.ts';

/** Below these, each user has a home. The last is that of Windows around a Linux. */
const ABOVE_HOMES = ['/home', '/Users', '/mnt/c/Users'];
const STARTS_BY_ITSELF = operatingSystem === 'darwin' ? 'bin|library' : 'appdata|bin|snap';
/** Settings and keys, too */
const IS_HIDDEN = new RegExp(`^(?:\\..*|${STARTS_BY_ITSELF})$`, 'i');
/** Git does nothing where it can't read these. */
const IS_FOR_GIT = /^\.git(?:config|ignore|ignore_global|attributes)$/;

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
  const hidden = there.filter(isHidden).map(async ({ name, path }) => {
    const [leadsTo, info] = await Promise.all([realPath(path), fileInfo(path)]).catch(() => []);
    if (!leadsTo || !info) return [];
    return { path: leadsTo, isFolder: info.kind === 'folder', isForGit: IS_FOR_GIT.test(name) };
  });
  const found = (await Promise.all(hidden)).flat();
  const isOnlyRead = ({ isFolder, isForGit }: (typeof found)[number]) => isForGit && !isFolder;
  const covered = found.filter((one) => !isOnlyRead(one));
  return {
    homes,
    open: there.filter((entry) => entry.kind === 'folder' && !isHidden(entry)).map(({ path }) => path),
    // Programs that their owner's terminal finds start by themselves, too.
    onlyRead: [...found.filter(isOnlyRead).map(({ path }) => path), ...programPath.split(':')],
    covered: [...new Set(covered.map(({ path, isFolder }) => path + (isFolder ? '/' : '')))],
  };
}

const fromHome = (written: string, folder = ''): string =>
  resolvePath(...[folder, written].map((path) => path.replace(/^~(?=\/|$)/, () => homeFolder() ?? '~')));

/** Longer ones came with a program, as "configure" does. */
const LONGEST_SCRIPT = 10_000;

/** What stands in the owner's own scripts that a command runs. */
export async function scriptsRun(command: string): Promise<string[]> {
  const texts = filesRun(command).map(async ({ folder, path }) => {
    const file = fromHome(path, folder);
    const info = await fileInfo(file).catch(() => null);
    return info?.kind === 'file' && info.bytes < LONGEST_SCRIPT ? readText(file).catch(() => '') : '';
  });
  return (await Promise.all(texts)).map((text) => text.replace(/^\s*#.*$/gm, '').trim());
}

/** The real paths of what is copied. Throws where a link leads elsewhere: its card has to show where. */
export async function findCopied(copies: string[]): Promise<string[]> {
  const found = copies.map(async (written) => {
    const path = fromHome(written);
    const leadsTo = await realPath(path);
    if (leadsTo === null || SYSTEM_FOLDERS.some((folder) => isWithin(path, folder))) return [];
    if (leadsTo !== path) throw new Error(`Not run: ${path} leads to ${leadsTo}. Write that in its place.`);
    return path;
  });
  return (await Promise.all(found)).flat();
}
