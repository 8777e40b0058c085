// What the operating system offers to keep a vorl's commands in their place: programs that start another one with less
// of the computer in sight.

import { isWithin, parentFolder, resolvePath } from '#platform/files';
import { homeFolder, operatingSystem } from '#platform/system';
import type { Reach } from '../../foundation/vocabulary/effects.ts';

export interface OwnersFiles {
  homes: string[];
  /** The folders in them, which a command may change */
  open: string[];
  /** What it can't read, with a slash behind each folder */
  covered: string[];
}

export interface FencedPlace {
  /** The vorl's workspace, which it may change. */
  workspace: string;
  /** The command's home, which it may change too: a folder named with `HOME_PREFIX`. */
  home: string;
  /** Installed packages, which only an allowed command may change: they can start by themselves. */
  packages?: { folder: string; isOpen: boolean };
  /** Kelvo's own folder: out of sight, but for a workspace in it. */
  hidden: string;
  /** Kelvo's own code, which no command may change. Null when its user can't get there anyway. */
  code: string | null;
  /**
   * Unless it gets the whole computer, a command sees only its workspace and programs, or its owner's files, and no network. With a
   * workspace other than its home, it can only read the rest of that.
   */
  reach: Reach;
  /** What of the rest it copies. */
  copies?: string[] | undefined;
  /** What it gets of its owner's files, if it works with these. */
  owners?: OwnersFiles | undefined;
  /** Where programs lie that didn't come with the system. */
  programs: string[];
  /** What of the system's settings only root may read. */
  secrets: string[];
  /** The one port of this computer that a command with the network may connect to. */
  doorPort?: number;
}

export const HOME_PREFIX = 'kelvo-command-';

/** The words that start a command behind a fence; none where the system has no such program. */
export function fenceWords(place: FencedPlace): string[] {
  if (operatingSystem === 'linux') {
    const start = place.reach === 'files' ? ['bash', '-c', WITHOUT_SOCKETS] : [];
    return [...start, 'bwrap', ...bubblewrapOptions(place)];
  }
  if (operatingSystem === 'darwin') return ['sandbox-exec', '-p', seatbeltProfile(place)];
  return [];
}

/**
 * By a socket that lies among the owner's files, a command could give orders to the program behind it, and none has to know where. So
 * the kernel makes it no socket of that kind. Each row of this filter is an operation, where to go on if it holds or doesn't, and a value.
 */
const NO_SOCKETS = [
  [0x20, 0, 0, 4],
  // 32-bit programs count in other ways.
  [0x15, 8, 0, 0x40000003],
  [0x15, 7, 0, 0x40000028],
  [0x20, 0, 0, 0],
  [0x35, 5, 0, 0x40000000],
  // io_uring_setup, by which one could be made, too
  [0x15, 4, 0, 425],
  // socket(AF_UNIX), by its number on Intel's and on all other processors
  [0x15, 1, 0, 41],
  [0x15, 0, 3, 198],
  [0x20, 0, 0, 16],
  [0x15, 0, 1, 1],
  // "Permission denied", or done
  [0x06, 0, 0, 0x5000d],
  [0x06, 0, 0, 0x7fff0000],
] as const;
const FILTER = NO_SOCKETS.flatMap(([operation, yes, no, value]) => [
  ...[operation, 0, yes, no],
  ...[0, 8, 16, 24].map((shift) => (value >>> shift) & 255),
]);
const WITHOUT_SOCKETS = `exec "$0" --seccomp 9 "$@" 9< <(printf '${FILTER.map((byte) => `\\x${byte.toString(16)}`).join('')}')`;

export const SYSTEM_FOLDERS = ['/usr', '/bin', '/sbin', '/lib', '/lib64', '/etc', '/opt', '/nix'];

/** With any of these, root could look behind what is laid over a folder. */
const FENCE_BREAKING_RIGHTS = ['SYS_ADMIN', 'SYS_PTRACE', 'SYS_MODULE', 'SYS_RAWIO', 'DAC_READ_SEARCH'];

/** Later options lie over earlier ones. The processes of others stay out of sight: they could be asked for their keys. */
function bubblewrapOptions(place: FencedPlace): string[] {
  const { workspace, home, hidden, packages, reach } = place;
  return [
    '--die-with-parent',
    ...(reach === 'computer'
      ? wholeWorld(place)
      : reach === 'files'
        ? ownersWorld(place)
        : sealedWorld(place)),
    ...['--proc', '/proc', '--ro-bind', '/proc/sys', '/proc/sys'],
    ...[
      '--dev',
      '/dev',
      ...(reach === 'files' ? kept('/dev/shm', place) : inMemory('/dev/shm', ROOMY)),
      ...unchanged('/dev'),
    ],
    ...inMemory(hidden, EMPTY),
    ...(packages ? [packages.isOpen ? '--bind' : '--ro-bind', packages.folder, packages.folder] : []),
    ...['--bind', home, home, '--bind', workspace, workspace, '--chdir', workspace],
    // What is moved to these would be gone.
    ...[hidden, ...(reach === 'files' ? ['/run', ...closedTo(place).filter(isFolder)] : [])].flatMap(
      unchanged,
    ),
    ...(reach === 'computer' ? [] : unchanged('/')),
  ];
}

const unchanged = (folder: string): string[] => ['--remount-ro', folder];

/** No limit on a command counts what it writes there. */
const inMemory = (folder: string, bytes: number): string[] => ['--size', String(bytes), '--tmpfs', folder];
const ROOMY = 2 ** 30;
const EMPTY = 4096;

const SEALED = ['--unshare-all', '--cap-drop', 'ALL'];

const readOnly = (folders: string[]): string[] => folders.flatMap((path) => ['--ro-bind-try', path, path]);

function sealedWorld({ programs, secrets, copies = [] }: FencedPlace): string[] {
  // Kelvo's own Node may lie in /tmp.
  const seen = readOnly([...readableFolders(programs), ...copies]);
  return [...SEALED, ...inMemory('/tmp', ROOMY), ...seen, ...secrets.flatMap(cover)];
}

/** The disk as it is: what can't be changed there fails, and nothing gets lost. A program in it may be a stranger's. */
function ownersWorld(place: FencedPlace): string[] {
  const { programs, owners = NOTHING, hidden, code } = place;
  const open = [...OPEN_FOLDERS, ...owners.open];
  const isOpen = (path: string) => open.some((folder) => isWithin(path, folder));
  const own = [hidden, ...(code ? [code] : [])].filter(isOpen);
  const isInstalled = (path: string) => !SYSTEM_FOLDERS.some((folder) => isWithin(path, folder));
  return [
    ...[...SEALED, '--ro-bind', '/', '/', ...inMemory('/run', EMPTY)],
    ...[...kept('/tmp', place), ...readOnly(owners.homes)],
    ...open.flatMap((path) => ['--bind-try', path, path]),
    ...[...pinned(own.flatMap(foldersAbove).filter(isOpen)), ...closedTo(place).flatMap(cover)],
    ...readOnly([...readableFolders(programs).filter(isInstalled), ...(code ? [code] : [])]),
  ];
}
const closedTo = ({ secrets, owners = NOTHING }: FencedPlace): string[] => [...secrets, ...owners.covered];
/** By what lies there, others give orders to open programs. What is moved there may be the owner's only copy. */
const kept = (folder: string, { home }: Pick<FencedPlace, 'home'>): string[] => [
  '--bind',
  `${home}/tmp`,
  folder,
];
const NOTHING: OwnersFiles = { homes: [], open: [], covered: [] };
/** Drives, and what a server keeps */
const OPEN_FOLDERS = ['/media', '/mnt', '/run/media', '/srv'];

const isFolder = (path: string): boolean => path.endsWith('/');
/** Neither can be read, so no backup passes for whole without them. A program may lie in such a folder. */
const cover = (path: string): string[] =>
  isFolder(path) ? ['--perms', '0111', ...inMemory(path, EMPTY)] : ['--ro-bind', '/dev/null', path];

function wholeWorld(place: FencedPlace): string[] {
  const { code, hidden } = place;
  const lost = FENCE_BREAKING_RIGHTS.flatMap((right) => ['--cap-drop', `CAP_${right}`]);
  if (isOnlyRead(place)) return ['--unshare-pid', ...lost, '--ro-bind', '/', '/'];
  const above = pinned([...(code ? [code] : []), hidden].flatMap(foldersAbove));
  return ['--unshare-pid', ...lost, '--bind', '/', '/', ...above, ...readOnly(code ? [code] : [])];
}

/** What is mounted can't be renamed: so no command moves Kelvo's folders out from under what is laid over them. */
const pinned = (folders: string[]): string[] =>
  [...new Set(folders.sort())].flatMap((folder) => ['--bind-try', folder, folder]);

/** A link in the workspace could lead what is copied there to anywhere. So who sees both changes nothing but the workspace. */
const isOnlyRead = ({ workspace, home }: FencedPlace): boolean => workspace !== home;

function foldersAbove(path: string): string[] {
  const parent = parentFolder(path);
  return parent === '/' ? [] : [...foldersAbove(parent), parent];
}

function readableFolders(programs: string[]): string[] {
  return [...SYSTEM_FOLDERS, ...programs.flatMap((folder) => [folder, libraryOf(folder)])];
}

function libraryOf(folder: string): string {
  return resolvePath(folder, '../lib');
}

/**
 * Prints the folders for `programs`: the first, which holds our Node, and whatever was installed whole, say in the
 * owner's home. What only stands in for a program elsewhere would fail where that one is out of sight.
 */
export const FIND_PROGRAMS = `first=\${PATH%%:*}; IFS=:
for folder in $PATH; do
  if [ -x "$folder/../lib" ] || [ "$folder" = "$first" ]; then
    case $folder in /*) [ -x "$folder" ] && printf '%s\\n' "$folder" ;; esac
  fi
done; true`;

/** Prints `secrets`, folders with a slash at their end; nothing unless Kelvo is root, since others can't read them anyway. */
export const FIND_SECRETS = `[ "$(id -u)" != 0 ] || find /etc \\
  -type d ! -perm -o=x -printf '%p/\\n' -prune -o -type f ! -perm -o=r -print`;

/** The last rule that fits counts. That a path exists isn't hidden: Node looks at every folder above a script. */
const TEMPORARY = '(subpath "/private/tmp") (subpath "/private/var/folders")';
function seatbeltProfile(place: FencedPlace): string {
  const {
    workspace,
    home,
    hidden,
    packages,
    code,
    reach,
    programs,
    copies = [],
    owners = NOTHING,
    doorPort,
  } = place;
  const below = (path: string) => `(subpath ${JSON.stringify(path)})`;
  const onlyRead = ['(deny file-write*)', '(allow file-write* (subpath "/dev"))'];
  const ownersHome = homeFolder() ?? '/Users';
  // What other programs open or start for the command would have the whole network.
  const alone = '(deny network* lsopen appleevent-send job-creation)';
  const working = [
    ...[
      alone,
      ...onlyRead,
      `(allow file-write* (subpath "/Volumes") ${TEMPORARY} ${owners.open.map(below).join(' ')})`,
    ],
    ...owners.covered.map((path) => `(deny file-read-data file-write* ${below(path.replace(/\/$/, ''))})`),
  ];
  const sealing = [
    alone,
    doorPort ? `(allow network-outbound (remote ip "localhost:${doorPort}"))` : '',
    ...onlyRead,
    `(allow file-write* ${TEMPORARY})`,
    `(deny file-write* (regex #"/${HOME_PREFIX}"))`,
    `(deny file-read-data ${below(ownersHome)})`,
    `(allow file-read-data ${[...readableFolders(programs), ...copies].map(below).join(' ')})`,
  ];
  return [
    '(version 1)(allow default)',
    ...(reach === 'computer' ? [] : reach === 'files' ? working : sealing),
    ...(reach === 'computer' && isOnlyRead(place) ? onlyRead : []),
    code ? `(deny file-write* ${below(code)})` : '',
    `(deny file-read-data file-write* ${below(hidden)})`,
    packages
      ? `(allow file-read-data ${packages.isOpen ? 'file-write* ' : ''}${below(packages.folder)})`
      : '',
    `(allow file-read-data file-write* ${below(workspace)} ${below(home)})`,
  ].join('');
}
