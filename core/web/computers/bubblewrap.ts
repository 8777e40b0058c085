// The fence on Linux.

import { parentFolder } from '#platform/files';
import { changesOnlyWorkspace, type FencedPlace, readableFolders } from './fenced-place.ts';

/** Later options lie over earlier ones. The processes of others stay out of sight: they could be asked for their keys. */
export function bubblewrapOptions(place: FencedPlace): string[] {
  const { workspace, home, hidden, packages, reach } = place;
  return [
    '--die-with-parent',
    ...(reach === 'computer' ? wholeWorld(place) : sealedWorld(place)),
    ...['--proc', '/proc', '--ro-bind', '/proc/sys', '/proc/sys', '--dev', '/dev'],
    ...(reach === 'computer' ? ['--bind-try', '/dev/shm', '/dev/shm'] : inMemory('/dev/shm', ROOMY)),
    ...unchanged('/dev'),
    // It can't be read, so no backup passes for whole without it.
    ...[...(reach === 'computer' ? ['--perms', '0111'] : []), ...inMemory(hidden, EMPTY)],
    ...(packages ? [packages.isOpen ? '--bind' : '--ro-bind', packages.folder, packages.folder] : []),
    ...['--bind', home, home, '--bind', workspace, workspace, '--chdir', workspace],
    // What is moved there would be gone.
    ...unchanged(hidden),
    ...(reach === 'computer' ? [] : unchanged('/')),
  ];
}

function sealedWorld({ programs, secrets, copies = [] }: FencedPlace): string[] {
  // Kelvo's own Node may lie in /tmp.
  const seen = readOnly([...readableFolders(programs), ...copies]);
  return [
    ...['--unshare-all', '--cap-drop', 'ALL'],
    ...[...inMemory('/tmp', ROOMY), ...seen, ...secrets.flatMap(cover)],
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

const cover = (path: string): string[] =>
  path.endsWith('/') ? inMemory(path, EMPTY) : ['--ro-bind', '/dev/null', path];

/** No limit on a command counts what it writes there. */
const inMemory = (folder: string, bytes: number): string[] => ['--size', String(bytes), '--tmpfs', folder];
const ROOMY = 2 ** 30;
const EMPTY = 4096;

const readOnly = (folders: string[]): string[] => folders.flatMap((path) => ['--ro-bind-try', path, path]);

const unchanged = (folder: string): string[] => ['--remount-ro', folder];
