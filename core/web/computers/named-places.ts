// What a command sees of the owner's computer that gets no more than the files and folders whose whole paths stand in it. Somebody may
// have sent what lies there, and a link in that leads nowhere then.

import { isWithin, makeFolder, parentFolder, realPath, resolvePath } from '#platform/files';
import { newId } from '../../foundation/identifiers.ts';
import { type PlaceShown, SYSTEM_FOLDERS } from './fence.ts';

const SEEN_ANYWAY = [...SYSTEM_FOLDERS, '/proc', '/dev'];

/** Throws where a path leads elsewhere by a link: its card has to show where. */
export async function findPlaces(named: string[]): Promise<string[]> {
  const places = named
    .map((path) => resolvePath(path))
    .filter((path) => !SEEN_ANYWAY.some((folder) => isWithin(path, folder)));
  for (const place of places) {
    const leadsTo = await realPath(place);
    if (leadsTo && leadsTo !== place)
      throw new Error(`Not run: ${place} leads to ${leadsTo}. Write that in its place.`);
  }
  return places.filter((path) => !places.some((other) => other !== path && isWithin(path, other)));
}

/**
 * What is to be made has a folder of its own in place of the one around it, which nobody may see: `KEEP_MADE` brings it there
 * afterwards.
 */
export async function showPlaces(
  places: string[],
  mayMake: boolean,
  user?: { uid: number; gid: number },
): Promise<PlaceShown[]> {
  const shown: PlaceShown[] = [];
  const around = new Set<string>();
  for (const path of places) {
    if (await realPath(path)) shown.push({ path, shows: path });
    else if (mayMake) around.add(await folderThere(parentFolder(path)));
  }
  for (const path of around) {
    const shows = `${path}/.${newId('made')}`;
    if (path === '/' || shown.some((place) => isWithin(path, place.path))) continue;
    // Where nothing can be made, the command says so itself.
    const isMade = await makeFolder(shows, user).then(
      () => true,
      () => false,
    );
    if (isMade) shown.push({ path, shows });
  }
  return shown.sort((one, other) => one.path.length - other.path.length);
}

const folderThere = async (path: string): Promise<string> =>
  path === '/' || (await realPath(path)) === path ? path : folderThere(parentFolder(path));

/** Gets what `showPlaces` made, each with the folder that it stands in for. Only what is new goes there. */
export const KEEP_MADE = `
while [ $# -gt 0 ]; do
  for made in "$1"/* "$1"/.[!.]*; do
    [ -e "$made" ] && [ ! -L "$made" ] && [ ! -e "$2/\${made##*/}" ] && mv "$made" "$2/"
  done
  rm -rf "$1"; shift 2
done
true`;
