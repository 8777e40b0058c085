// What a command gets of the owner's computer: the files and folders whose whole paths stand in it. Somebody may have sent what lies there,
// and a link in that leads nowhere then.

import { fileInfo, isWithin, parentFolder, realPath, resolvePath } from '#platform/files';
import { homeFolder } from '#platform/system';
import { SYSTEM_FOLDERS } from './fence.ts';

/** Each command sees these, and changes nothing there. */
const SEEN_ANYWAY = [...SYSTEM_FOLDERS, '/proc', '/dev'];
/** By what lies there, other programs take orders, such as a terminal. A command has its own. */
const HOLDS_SOCKETS = /^(?:(?:\/private)?\/tmp|\/dev\/shm|\/(?:var\/)?run(?!\/media\/))(?:\/|$)/;

const NAME_ANOTHER = 'Name a folder of theirs, such as Documents, or leave the result in the workspace.';

export interface HowUsed {
  /** It only reads them, beside its workspace. */
  keepsWorkspace?: boolean | undefined;
  /** It only moves or removes them. */
  onlyMoves?: boolean | undefined;
}

/** Throws where a command can't get what it names, or where a link leads elsewhere: its card has to show where. */
export async function findPlaces(
  named: string[],
  { keepsWorkspace = false, onlyMoves = false }: HowUsed = {},
): Promise<string[]> {
  const places = new Set<string>();
  for (const path of named) {
    const whole = resolvePath(path);
    const isThere = (await realPath(whole)) !== null;
    if (keepsWorkspace && !isThere) continue;
    // To make, move or remove something changes the folder around it.
    const isChanged = !isThere || (onlyMoves && !path.endsWith('/'));
    const place = isChanged ? await folderThere(parentFolder(whole)) : whole;
    // Each command has a /dev/shm of its own, which is gone with it.
    const closed = onlyMoves ? /^\/dev\/shm(?:\/|$)/ : HOLDS_SOCKETS;
    if ([whole, place].some((one) => closed.test(one)) && !(await isOpen(place)))
      throw new Error(`Not run: no command gets ${whole}. ${NAME_ANOTHER}`);
    if (place === '/' || SEEN_ANYWAY.some((folder) => isWithin(place, folder))) continue;
    const leadsTo = await realPath(place);
    if (leadsTo !== place) throw new Error(`Not run: ${place} leads to ${leadsTo}. Write that in its place.`);
    places.add(place);
  }
  return [...places].filter((path) => ![...places].some((other) => other !== path && isWithin(path, other)));
}

const folderThere = async (path: string): Promise<string> =>
  path === '/' || (await realPath(path)) ? path : folderThere(parentFolder(path));

/** A plain file, or what is below a home that lies there. */
async function isOpen(path: string): Promise<boolean> {
  const home = await realPath(homeFolder() ?? '/');
  return (await fileInfo(path))?.kind === 'file' || (home !== null && home !== '/' && isWithin(path, home));
}
