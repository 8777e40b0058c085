// What a command gets to see and to change when it runs.

import { resolvePath } from '#platform/files';
import type { Reach } from '../../foundation/vocabulary/effects.ts';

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
   * Unless it gets the whole computer, a command sees only its workspace and programs, and none of its networks. With a workspace
   * other than its home, it can only read the rest of that.
   */
  reach: Reach;
  /** What of the rest it copies. */
  copies?: string[] | undefined;
  /** Where programs lie that didn't come with the system. */
  programs: string[];
  /** What of the system's settings only root may read. */
  secrets: string[];
  /** The one port of this computer that a command with the network may connect to. */
  doorPort?: number;
}

export const HOME_PREFIX = 'kelvo-command-';

export const SYSTEM_FOLDERS = ['/usr', '/bin', '/sbin', '/lib', '/lib64', '/etc', '/opt', '/nix'];

/** What every command can read, with the libraries of its programs. */
export const readableFolders = (programs: string[]): string[] => [
  ...SYSTEM_FOLDERS,
  ...programs.flatMap((folder) => [folder, resolvePath(folder, '../lib')]),
];

/** A link in the workspace could lead what is copied there to anywhere. So who sees both changes nothing but the workspace. */
export const changesOnlyWorkspace = ({ reach, workspace, home }: FencedPlace): boolean =>
  reach === 'computer' && workspace !== home;
