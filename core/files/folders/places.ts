// From a path as a vorl writes it, "Documents/notes.txt", to the place on the disk. Every way in leads through here.

import {
  type FileInfo,
  fileInfo,
  isWithin,
  listFolder,
  parentFolder,
  realPath,
  resolvePath,
} from '#platform/files';
import { whereItLeads } from '../../foundation/paths.ts';
import type { FolderGrant } from '../../foundation/vocabulary/records.ts';
import { FilesError, onDisk } from './files-error.ts';
import { isKeyFile, isPrivateName, namesBelow } from './private-places.ts';

export interface Place {
  grant: FolderGrant;
  /** As the vorl names it. */
  path: string;
  name: string;
  /** After all links. */
  absolute: string;
  /** Null where nothing is yet. */
  info: FileInfo | null;
}

export interface Entry {
  path: string;
  name: string;
  absolute: string;
  isFolder: boolean;
}

/** Refuses what isn't shared, leads outside or is private. `dataDir` is a real path. */
export async function locate(grants: FolderGrant[], dataDir: string, written: string): Promise<Place> {
  const [label = '', ...names] = written
    .trim()
    .split(/[/\\]/)
    .filter((name) => name && name !== '.');
  const plain = (name: string) => name.normalize().toLowerCase();
  const grant = grants.find((each) => plain(each.label) === plain(label));
  if (!grant) {
    const labels = grants.map((each) => each.label).join(', ') || 'none';
    throw new FilesError(
      `${written} isn't in a shared folder. A path begins with one of these: ${labels}.`,
      'missing',
    );
  }
  const path = [grant.label, ...names].join('/');
  const leadsOutside = new FilesError(`${path} leads outside the shared folder.`);
  const staysInside = isWithin(resolvePath(grant.path, ...names), grant.path);
  if (names.includes('..') || path.includes('\0') || !staysInside) throw leadsOutside;
  if (names.some(isPrivateName)) throw privatePlace(path);

  return onDisk(path, async () => {
    // A shared folder that a link has replaced is no longer what the owner chose.
    if ((await realPath(grant.path)) !== grant.path) {
      throw new FilesError(
        `The folder ${grant.label} isn't there any more. Is its drive connected?`,
        'missing',
      );
    }
    const stored = await asStored(grant.path, names);
    const absolute = await whereItLeads(resolvePath(grant.path, ...stored));
    if (!absolute || !isWithin(absolute, grant.path)) throw leadsOutside;
    const isPrivate = isWithin(absolute, dataDir) || namesBelow(grant.path, absolute).some(isPrivateName);
    if (isPrivate || (await isKeyFile(absolute))) throw privatePlace(path);
    return {
      grant,
      path: [grant.label, ...stored].join('/'),
      name: stored.at(-1) ?? grant.label,
      absolute,
      info: await fileInfo(absolute),
    };
  });
}

/** An accent can be a letter's own or stand after it, and not every disk takes the two for the same name. */
async function asStored(folder: string, names: string[]): Promise<string[]> {
  const stored: string[] = [];
  for (const name of names) {
    const place = resolvePath(folder, ...stored);
    const isThere = /^\p{ASCII}*$/u.test(name) || (await fileInfo(resolvePath(place, name)));
    const others = isThere ? [] : await listFolder(place).catch(() => []);
    stored.push(others.find((other) => other.name.normalize() === name.normalize())?.name ?? name);
  }
  return stored;
}

export function privatePlace(path: string): FilesError {
  return new FilesError(
    `${path} is private (hidden or system files, keys, passwords or browser data), so it stays closed.`,
    'private',
  );
}

export type Folder = Pick<Place, 'grant' | 'absolute'>;

export const pathOf = ({ grant, absolute }: Folder): string =>
  [grant.label, ...namesBelow(grant.path, absolute)].join('/');

/** The nearest folder above a place that is there */
export async function folderThere({ grant, absolute }: Folder): Promise<string> {
  let folder = parentFolder(absolute);
  while (folder !== grant.path && !(await fileInfo(folder))) folder = parentFolder(folder);
  return folder;
}

/** All that lie between that one and the place, by their paths */
export async function foldersToMake({ grant, absolute }: Folder): Promise<string[]> {
  const there = await folderThere({ grant, absolute });
  const folders: string[] = [];
  for (let folder = parentFolder(absolute); folder !== there; folder = parentFolder(folder))
    folders.push(pathOf({ grant, absolute: folder }));
  return folders;
}

/** What is there, which must be a file or folder. */
export function infoOf({ path, info }: Place): FileInfo {
  if (!info) throw new FilesError(`There's nothing at ${path}.`, 'missing');
  if (info.kind === 'other') throw new FilesError(`${path} isn't an ordinary file.`);
  return info;
}

/** What is there, which must be a file. */
export function fileAt(place: Place): FileInfo {
  const info = infoOf(place);
  if (info.kind === 'folder') throw new FilesError(`${place.path} is a folder, not a file.`);
  return info;
}

/** What a folder shows: folders first, nothing private, and no links, which may lead anywhere or in a circle. */
export async function entriesOf(
  folder: { path: string; absolute: string },
  dataDir: string,
): Promise<Entry[]> {
  const entries = await onDisk(folder.path, () => listFolder(folder.absolute));
  const named = entries
    .filter(({ name, kind }) => (kind === 'file' || kind === 'folder') && !isPrivateName(name))
    .map(({ name, kind }) => ({
      path: `${folder.path}/${name}`,
      name,
      absolute: resolvePath(folder.absolute, name),
      isFolder: kind === 'folder',
    }))
    .filter(({ absolute }) => absolute !== dataDir);
  const shown: Entry[] = [];
  for (const entry of named) if (!(await isKeyFile(entry.absolute))) shown.push(entry);
  return shown.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || (a.name < b.name ? -1 : 1));
}
