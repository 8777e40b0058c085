// What the operating system offers to keep a vorl's commands in their place: programs that start another one with less
// of the computer in sight.

import { resolvePath } from '#platform/files';
import { homeFolder, operatingSystem } from '#platform/system';
import type { Reach } from '../foundation/vocabulary/effects.ts';

export interface FencedPlace {
  /** The vorl's workspace, which it may change. */
  workspace: string;
  /** Kelvo's own folder: out of sight, but for a workspace in it. */
  hidden: string;
  /** Unless it gets the whole computer, a command sees only its workspace and programs. */
  reach: Reach;
  /** Where programs lie that didn't come with the system. */
  programs: string[];
  /** What of the system's settings only root may read. */
  secrets: string[];
  /** Says who knows the addresses of the network; it may lie anywhere. */
  resolver: string;
}

/** The words that start a command behind a fence; none where the system has no such program. */
export function fenceWords(place: FencedPlace): string[] {
  if (operatingSystem === 'linux') return ['bwrap', ...bubblewrapOptions(place)];
  if (operatingSystem === 'darwin') return ['sandbox-exec', '-p', seatbeltProfile(place)];
  return [];
}

const SYSTEM_FOLDERS = ['/usr', '/bin', '/sbin', '/lib', '/lib64', '/etc', '/opt', '/nix'];

/** With any of these, root could look behind what is laid over a folder. */
const FENCE_BREAKING_RIGHTS = ['SYS_ADMIN', 'SYS_PTRACE', 'SYS_MODULE', 'SYS_RAWIO', 'DAC_READ_SEARCH'];

/** Later options lie over earlier ones. The processes of others stay out of sight: they could be asked for their keys. */
function bubblewrapOptions({ workspace, hidden, reach, ...place }: FencedPlace): string[] {
  const emptied = reach === 'computer' ? [hidden] : ['/tmp', hidden];
  return [
    '--die-with-parent',
    ...(reach === 'computer' ? wholeWorld() : sealedWorld(place)),
    ...(reach === 'network' ? ['--share-net', '--ro-bind-try', place.resolver, place.resolver] : []),
    ...['--proc', '/proc', '--dev', '/dev'],
    ...emptied.flatMap((folder) => ['--tmpfs', folder]),
    ...['--bind', workspace, workspace, '--chdir', workspace],
  ];
}

function sealedWorld({ programs, secrets }: Pick<FencedPlace, 'programs' | 'secrets'>): string[] {
  const readable = readableFolders(programs).flatMap((folder) => ['--ro-bind-try', folder, folder]);
  const covered = secrets.flatMap((path) =>
    path.endsWith('/') ? ['--tmpfs', path] : ['--ro-bind', '/dev/null', path],
  );
  return ['--unshare-all', '--cap-drop', 'ALL', ...readable, ...covered];
}

function wholeWorld(): string[] {
  const lost = FENCE_BREAKING_RIGHTS.flatMap((right) => ['--cap-drop', `CAP_${right}`]);
  return ['--unshare-pid', ...lost, '--bind', '/', '/'];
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
function seatbeltProfile({ workspace, hidden, reach, programs }: FencedPlace): string {
  const below = (path: string) => `(subpath ${JSON.stringify(path)})`;
  const sealing = [
    reach === 'workspace' ? '(deny network*)' : '',
    '(deny file-write*)',
    '(allow file-write* (subpath "/dev") (subpath "/private/tmp") (subpath "/private/var/folders"))',
    `(deny file-read-data ${below(homeFolder() ?? '/Users')})`,
    `(allow file-read-data ${readableFolders(programs).map(below).join(' ')})`,
  ];
  return [
    '(version 1)(allow default)',
    ...(reach === 'computer' ? [] : sealing),
    `(deny file-read-data file-write* ${below(hidden)})`,
    `(allow file-read-data file-write* ${below(workspace)})`,
  ].join('');
}
