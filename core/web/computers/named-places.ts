// What a command sees of the owner's computer that gets no more than the files and folders whose whole paths stand in it. Somebody may
// have sent what lies there, and a link in that leads nowhere then.

import { isWithin, parentFolder, realPath, resolvePath } from '#platform/files';
import { newId } from '../../foundation/identifiers.ts';
import { type PlaceShown, SYSTEM_FOLDERS } from './fence.ts';

const SEEN_ANYWAY = [...SYSTEM_FOLDERS, '/proc', '/dev'];
/** By what lies there, other programs take orders. Each command has a /tmp of its own. */
const HOLDS_SOCKETS = /^(?:\/private)?(?:\/tmp|\/(?:var\/)?run(?:\/.*)?)$/;

/** Throws where a path leads elsewhere by a link: its card has to show where. */
export async function findPlaces(named: string[], onlyMoves = false): Promise<string[]> {
  const places = named
    .map((path) => resolvePath(onlyMoves && !path.endsWith('/') ? parentFolder(path) : path))
    .filter((path) => !HOLDS_SOCKETS.test(path) && !SEEN_ANYWAY.some((folder) => isWithin(path, folder)));
  for (const place of places) {
    const leadsTo = await realPath(place);
    if (leadsTo && leadsTo !== place)
      throw new Error(`Not run: ${place} leads to ${leadsTo}. Write that in its place.`);
  }
  return [...new Set(places)].filter(
    (path) => !places.some((other) => other !== path && isWithin(path, other)),
  );
}

/** What is to be made, as [the folder that stands in for the one around it, its name there]. */
type Made = [folder: string, name: string];

/** Nobody may see the folder around what is to be made, so it has another one until the command has ended. */
export async function showPlaces(
  places: string[],
  mayMake: boolean,
): Promise<{ shown: PlaceShown[]; made: Made[] }> {
  const shown: PlaceShown[] = [];
  const made: Made[] = [];
  for (const path of places) if (await realPath(path)) shown.push({ path, shows: path });
  const isShown = (path: string) => shown.some((place) => isWithin(path, place.path));
  for (const path of mayMake ? places.filter((one) => !isShown(one)) : []) {
    const around = await folderThere(parentFolder(path));
    if (around === '/') continue;
    const known = shown.find((place) => place.path === around);
    const folder = known?.shows ?? `${around}/.${newId('made')}`;
    if (!known) shown.push({ path: around, shows: folder });
    const [name = ''] = path.slice(around.length + 1).split('/');
    // Of "photos-$(date +%F).tgz", the shell fills in a part.
    made.push([folder, name.replace(/\$.*/, '*')]);
  }
  return { shown: shown.sort((one, other) => one.path.length - other.path.length), made };
}

const folderThere = async (path: string): Promise<string> =>
  path === '/' || (await realPath(path)) === path ? path : folderThere(parentFolder(path));

/** Gets all of `made`. Nothing else that came there is kept, nor a link; it tells what is lost so. */
export const KEEP_MADE = `
shopt -s nullglob dotglob; folders=()
while [ $# -gt 0 ]; do
  for made in "$1"/*; do
    name=\${made##*/}; place=\${1%/*}/$name
    case $name in $2) ;; *) continue ;; esac
    if [ -L "$made" ] || [ -e "$place" ]; then echo "$place wasn't made: it is a link, or there already."
    else mv "$made" "$place" 2>&1; fi
  done
  folders+=("$1"); shift 2
done
rm -rf "\${folders[@]}"`;
