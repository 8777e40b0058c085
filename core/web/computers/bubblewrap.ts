// The fence on Linux.

import { isWithin, parentFolder } from '#platform/files';
import { homeFolder } from '#platform/system';
import {
  changesOnlyWorkspace,
  type FencedPlace,
  type OwnersFiles,
  readableFolders,
  SYSTEM_FOLDERS,
} from './fenced-place.ts';

/** Later options lie over earlier ones. The processes of others stay out of sight: they could be asked for their keys. */
export function bubblewrapOptions(place: FencedPlace): string[] {
  const { workspace, home, hidden, packages, reach, secrets, owners } = place;
  const covered = owners ? ['/run', ...[...secrets, ...owners.covered].filter(isFolder)] : [];
  return [
    '--die-with-parent',
    ...(owners ? ownersWorld(place, owners) : reach === 'computer' ? wholeWorld(place) : sealedWorld(place)),
    ...['--proc', '/proc', '--ro-bind', '/proc/sys', '/proc/sys', '--dev', '/dev'],
    ...(owners ? kept('/dev/shm', home) : inMemory('/dev/shm', ROOMY)),
    ...unchanged('/dev'),
    ...inMemory(hidden, EMPTY),
    ...(packages ? [packages.isOpen ? '--bind' : '--ro-bind', packages.folder, packages.folder] : []),
    ...['--bind', home, home, '--bind', workspace, workspace, '--chdir', workspace],
    ...(owners ? ['--ro-bind-try', `${homeFolder()}/${FOLDER_NAMES}`, `${home}/${FOLDER_NAMES}`] : []),
    // What is moved to these would be gone.
    ...[hidden, ...covered].flatMap(unchanged),
    ...(reach === 'computer' ? [] : unchanged('/')),
  ];
}

/** Where the owner's folders are: a program that doesn't find the one for downloads takes their whole home for it. */
const FOLDER_NAMES = '.config/user-dirs.dirs';

const SEALED = ['--unshare-all', '--cap-drop', 'ALL'];

function sealedWorld({ programs, secrets, copies = [] }: FencedPlace): string[] {
  // Kelvo's own Node may lie in /tmp.
  const seen = readOnly([...readableFolders(programs), ...copies]);
  return [...SEALED, ...inMemory('/tmp', ROOMY), ...seen, ...secrets.flatMap(cover)];
}

/** Drives, and what a server keeps */
const OPEN_FOLDERS = ['/media', '/mnt', '/run/media', '/srv'];

/** The disk as it is: what can't be changed there fails, and nothing gets lost. A program in it may be a stranger's. */
function ownersWorld({ programs, secrets, hidden, code, home }: FencedPlace, owners: OwnersFiles): string[] {
  const own = code ? [hidden, code] : [hidden];
  const open = [...OPEN_FOLDERS, ...owners.open];
  const isOpen = (path: string) => open.some((folder) => isWithin(path, folder));
  const isInstalled = (path: string) => !SYSTEM_FOLDERS.some((folder) => isWithin(path, folder));
  return [
    ...[...SEALED, '--ro-bind', '/', '/'],
    ...inMemory('/run', EMPTY),
    ...kept('/tmp', home),
    ...readOnly(owners.homes),
    ...open.flatMap((path) => ['--bind-try', path, path]),
    ...readOnly(owners.onlyRead.filter(isOpen)),
    ...pinned(own.filter(isOpen).flatMap(foldersAbove).filter(isOpen)),
    ...[...secrets, ...owners.covered].flatMap(cover),
    ...readOnly([...readableFolders(programs).filter(isInstalled), ...(code ? [code] : [])]),
  ];
}

/** With any of these, root could look behind what is laid over a folder. */
const FENCE_BREAKING_RIGHTS = ['SYS_ADMIN', 'SYS_PTRACE', 'SYS_MODULE', 'SYS_RAWIO', 'DAC_READ_SEARCH'];

function wholeWorld(place: FencedPlace): string[] {
  const { code, hidden } = place;
  const lost = FENCE_BREAKING_RIGHTS.flatMap((right) => ['--cap-drop', `CAP_${right}`]);
  if (changesOnlyWorkspace(place)) return ['--unshare-pid', ...lost, '--ro-bind', '/', '/'];
  const own = code ? [hidden, code] : [hidden];
  const above = pinned(own.flatMap(foldersAbove));
  return ['--unshare-pid', ...lost, '--bind', '/', '/', ...above, ...readOnly(code ? [code] : [])];
}

/** What is mounted can't be renamed: so no command moves Kelvo's folders out from under what is laid over them. */
const pinned = (folders: string[]): string[] =>
  [...new Set(folders.sort())].flatMap((folder) => ['--bind-try', folder, folder]);

function foldersAbove(path: string): string[] {
  const parent = parentFolder(path);
  return parent === '/' ? [] : [...foldersAbove(parent), parent];
}

const isFolder = (path: string): boolean => path.endsWith('/');

/** Neither can be read, so no backup passes for whole without them. A program may lie in such a folder. */
const cover = (path: string): string[] =>
  isFolder(path) ? ['--perms', '0111', ...inMemory(path, EMPTY)] : ['--ro-bind', '/dev/null', path];

/** By what lies there, others give orders to open programs. What is moved there may be the owner's only copy. */
const kept = (folder: string, home: string): string[] => ['--bind', `${home}/tmp`, folder];

/** No limit on a command counts what it writes there. */
const inMemory = (folder: string, bytes: number): string[] => ['--size', String(bytes), '--tmpfs', folder];
const ROOMY = 2 ** 30;
const EMPTY = 4096;

const readOnly = (folders: string[]): string[] => folders.flatMap((path) => ['--ro-bind-try', path, path]);

const unchanged = (folder: string): string[] => ['--remount-ro', folder];
