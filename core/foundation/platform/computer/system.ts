import { homedir, tmpdir, totalmem, userInfo } from 'node:os';
import { delimiter, dirname, isAbsolute, resolve } from 'node:path';

/** The operating system as the platform names it; "darwin" is macOS. */
export const operatingSystem: string = process.platform;

/** The processor architecture of this process, such as "arm64". */
export const architecture: string = process.arch;

export const memoryBytes = totalmem();

/** What programs can still get. Only Linux tells that. */
export const freeMemoryBytes = (): number =>
  process.platform === 'linux' ? process.availableMemory() : Number.POSITIVE_INFINITY;

/** Null on a phone, as is the temporary folder, and for a user without one, whom some containers send to "/". */
export function homeFolder(): string | null {
  try {
    const home = homedir();
    return dirname(home) === home ? null : home;
  } catch {
    return null;
  }
}

const TELLS_OF_OWNER =
  /^(?:HOME|USER|LOGNAME|SHELL|LANG|LC_\w+|TZ|TMPDIR|XDG_\w+|DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|DBUS_SESSION_BUS_ADDRESS|SSH_AUTH_SOCK)$/;

/** What tells programs whose they are, and where that person's things lie, also where no terminal started Kelvo. It holds no keys. */
export function ownersEnvironment(): Record<string, string> {
  const home = homeFolder();
  const own = home ? ['bin', '.local/bin'].map((folder) => resolve(home, folder)) : [];
  const told = Object.entries(process.env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && TELLS_OF_OWNER.test(entry[0]),
  );
  const PATH = [programPath, ...own, '/usr/local/bin', '/opt/homebrew/bin'].join(delimiter);
  try {
    const { username, shell, homedir } = userInfo();
    return {
      USER: username,
      LOGNAME: username,
      SHELL: shell ?? '',
      HOME: homedir,
      ...Object.fromEntries(told),
      PATH,
    };
  } catch {
    // A container may have no such user.
    return { ...Object.fromEntries(told), PATH };
  }
}

export function temporaryFolder(): string | null {
  return tmpdir();
}

/** Where programs are found, as PATH tells it; first of all the Node that Kelvo runs on, and never the folder one is in. */
export const programPath = [dirname(process.execPath), ...(process.env.PATH ?? '').split(delimiter)]
  .filter((folder) => isAbsolute(folder))
  .join(delimiter);

/** Where Kelvo's own code lies. */
export const codeFolder: string = resolve(import.meta.dirname, '../../../..');

/** Whether programs can be started as another user. */
export const isAdministrator: boolean = process.getuid?.() === 0;
