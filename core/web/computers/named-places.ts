// What a command sees of the owner's computer that gets no more than the files and folders whose whole paths stand in it. Somebody may
// have sent what lies there, and a link in that leads nowhere then.

import { isWithin, parentFolder, realPath, resolvePath } from '#platform/files';
import { newId } from '../../foundation/identifiers.ts';
import { type PlaceShown, SYSTEM_FOLDERS } from './fence.ts';

const SEEN_ANYWAY = [...SYSTEM_FOLDERS, '/proc', '/dev'];
/** By what lies there, other programs take orders. So a command has its own, which is gone with it. */
const TMP = /^(?:\/private)?\/tmp$/;
const HAS_ITS_OWN = /^(?:\/dev\/shm(?:\/.*)?|\/(?:var\/)?run(?:\/.*)?)$/;

/**
 * The real paths of what a command names. Throws where it can't get that, or a link leads elsewhere: its card has to show where. What
 * `onlyMoves` starts no program, and so may get to all of /tmp.
 */
export async function findPlaces(named: string[], onlyMoves = false): Promise<string[]> {
  const places = new Set<string>();
  for (const path of named.map((each) => resolvePath(each))) {
    if (HAS_ITS_OWN.test(path) || (TMP.test(path) && !onlyMoves))
      throw new Error(
        `Not run: a command has no ${path} but its own, which is gone with it. Name a file in /tmp, or leave it out.`,
      );
    const leadsTo = await realPath(path);
    if (leadsTo && leadsTo !== path)
      throw new Error(`Not run: ${path} leads to ${leadsTo}. Write that in its place.`);
    const isThere = leadsTo !== null || (await folderThere(parentFolder(path))) !== '/';
    if (isThere && path !== '/' && !SEEN_ANYWAY.some((folder) => isWithin(path, folder))) places.add(path);
  }
  return [...places];
}

/** Whoever moves or removes something changes the folder around it. */
export const foldersAround = (named: string[]): string[] =>
  named
    .filter((path) => !path.endsWith('/'))
    .map((path) => parentFolder(resolvePath(path)))
    .filter((path) => path !== '/');

/** What is to be made, as [the folder that stands in for the one around it, its name there]. */
type Made = [folder: string, name: string];

/** Nobody may see the folder around what is to be made, so it has another one until the command has ended. */
export async function showPlaces(
  places: string[],
  mayMake: boolean,
): Promise<{ shown: PlaceShown[]; made: Made[] }> {
  const shown: PlaceShown[] = [];
  const made: Made[] = [];
  const outermost = places.filter((path) => !places.some((other) => other !== path && isWithin(path, other)));
  for (const path of outermost) if (await realPath(path)) shown.push({ path, shows: path });
  const isShown = (path: string) => shown.some((place) => isWithin(path, place.path));
  for (const path of mayMake ? places.filter((one) => !isShown(one)) : []) {
    const around = await folderThere(parentFolder(path));
    if (around === '/') continue;
    const known = shown.find((place) => place.path === around);
    const folder = known?.shows ?? `${around}/.${newId('made')}`;
    if (!known) shown.push({ path: around, shows: folder });
    const [name = ''] = path.slice(around.length + 1).split('/');
    // Of "photos-$(date +%F).tgz" and "page-%d.png", a part is filled in.
    made.push([folder, name.replace(/[$%].*/, '')]);
  }
  return { shown: shown.sort((one, other) => one.path.length - other.path.length), made };
}

const folderThere = async (path: string): Promise<string> =>
  path === '/' || (await realPath(path)) === path ? path : folderThere(parentFolder(path));

/**
 * Gets all of `made`. What begins with such a name goes to the folder around it. Whatever else there is, such as a link, or something that
 * may start by itself, stays in a folder of its own: it may be all that is left of what was moved there.
 */
export const KEEP_MADE = `
shopt -s nullglob dotglob; folders=()
while [ $# -gt 0 ]; do
  for made in "$1"/*; do
    name=\${made##*/}; place=\${1%/*}/$name
    [[ -L $made || -e $place || $name == .* || $name != "$2"* ]] && continue
    [[ $2 || -f $made ]] && mv "$made" "$place"
  done
  folders+=("$1"); shift 2
done
for folder in "\${folders[@]}"; do
  [ -d "$folder" ] || continue
  for made in "$folder"/*; do [ -f "$made" ] && [ ! -s "$made" ] && [ -e "\${folder%/*}/\${made##*/}" ] && rm "$made"; done
  find "$folder" -depth -type d -empty -delete
  [ -d "$folder" ] || continue
  rest="\${folder%/*}/Made by a command \${folder##*_}"
  mv "$folder" "$rest" && echo "What it made beside what it names is in “$rest”."
done
true`;
