import type { Reach } from '../../foundation/vocabulary/effects.ts';

/** A vorl's own computer: a workspace folder, or a container. */
export interface Computer {
  readonly kind: 'local' | 'docker';
  readonly root: string;
  exec(command: string, options: CommandOptions): Promise<CommandOutcome>;
  readFile(path: string): Promise<string>;
  /** The whole file as it is; refuses one with more than `limit` bytes. */
  readBytes(path: string, limit: number): Promise<Uint8Array>;
  writeFile(path: string, text: string): Promise<{ path: string; bytes: number }>;
  listFiles(path: string, depth: number): Promise<WorkspaceEntry[]>;
  reset(): Promise<void>;
  /** The folder in it that a project has for itself, maybe held for one action. A container has no such parts. */
  inFolder?(name: string, hold?: Hold): Computer;
  /** Begins such a folder with a copy of these files and folders of the one beside it. Refuses where anything lies already. */
  beginWith?(folder: string, files: string[]): Promise<void>;
}

/** From its first command in a workspace until this has ended, nobody else's runs there. */
export interface Hold {
  ended: Promise<void>;
  begun?: Promise<void>;
}

export interface CommandOptions {
  timeoutMs: number;
  signal?: AbortSignal;
  reach?: Reach;
  /** What has the whole computer doesn't see the workspace without this. */
  keepsWorkspace?: boolean | undefined;
  /** What of the owner's it copies, and gets to see of the computer for that. */
  copies?: string[] | undefined;
  /** True when it installs software, which the commands of later projects find, too. */
  installs?: boolean;
}

export interface CommandOutcome {
  /** Null when the process gave none. */
  exitCode: number | null;
  stdout: string;
  stderr: string;
  timedOut: boolean;
}

export interface WorkspaceEntry {
  path: string;
  type: 'dir' | 'file';
  size: number;
}
