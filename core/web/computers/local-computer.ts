/*
 * Runs commands and handles files in one workspace folder of this machine. Commands and file work
 * both end in the same shell: a file method first has its path checked by #find, then passes a
 * script from workspace-files to #runScript. Both make the root folder first, so work can go on
 * right after a reset. Computers made for subfolders share the shell and the packages folder.
 */
import {
  fileName,
  isWithin,
  makeFolder,
  parentFolder,
  realPath,
  removeFolder,
  resolvePath,
} from '#platform/files';
import { whereItLeads } from '../../foundation/paths.ts';
import type { CommandOptions, CommandOutcome, Computer, Hold, WorkspaceEntry } from './computer.ts';
import type { FencedShell } from './fenced-shell.ts';
import {
  HAS_FILES,
  listFiles,
  pathInside,
  type RunScript,
  readBytes,
  readFile,
  writeFile,
} from './workspace-files.ts';

const FILE_TIMEOUT_MS = 60_000;
/** Made beside it, where no project sees it: a link that lies there already could lead anywhere. */
const COPY_FOLDER = `[ -z "$(ls -A "$2" 2>/dev/null)" ] && rm -rf ".$2" && mkdir ".$2" || exit 1
while IFS= read -rd '' file; do mkdir -p ".$2/$(dirname "./$file")" && cp -RPp "$1/$file" ".$2/$file" || exit 1; done
rm -rf "$2" && mv ".$2" "$2"`;

/** A folder on this computer where a vorl's commands run. */
export class LocalComputer implements Computer {
  readonly kind = 'local';
  readonly root: string;
  readonly #shell: FencedShell;
  /** Installed packages, which all projects share. They lie beside the workspace, where no other command can change them. */
  readonly #packages: string;
  readonly #hold: Hold | undefined;

  constructor(root: string, shell: FencedShell, packages = `${root}-packages`, hold?: Hold) {
    this.root = root;
    this.#shell = shell;
    this.#packages = packages;
    this.#hold = hold;
  }

  /**
   * With root "/w", the name "a" gives the root "/w/a" but keeps "/w-packages", where the default
   * would be "/w/a-packages". This computer's own hold isn't handed on.
   */
  inFolder(name: string, hold?: Hold): Computer {
    return new LocalComputer(resolvePath(this.root, name), this.#shell, this.#packages, hold);
  }

  /**
   * Runs in the parent folder, since the script replaces the workspace folder itself: for "/w/a"
   * it fills "/w/.a", then renames it to "a". Each name ends with a NUL, even the last, or the
   * script's read loop would skip that one.
   */
  async beginWith(folder: string, files: string[]): Promise<void> {
    await this.#makeRoot();
    const { exitCode, stderr } = await this.#shell.inTurn({ ...this.#place, isAlone: true }, () =>
      this.#shell.run(COPY_FOLDER, {
        workspace: parentFolder(this.root),
        packages: this.#packages,
        reach: 'workspace',
        args: [folder, fileName(this.root)],
        input: files.map((name) => `${name}\0`).join(''),
        timeoutMs: FILE_TIMEOUT_MS,
      }),
    );
    // The script exits without a word when the folder isn't empty, so an empty stderr is taken to
    // mean that.
    if (exitCode !== 0) throw new Error(stderr.trim() || HAS_FILES);
  }

  async exec(command: string, { reach = 'workspace', ...how }: CommandOptions): Promise<CommandOutcome> {
    await this.#makeRoot();
    return this.#shell.run(command, { ...this.#place, reach, ...how });
  }

  async readFile(path: string): Promise<string> {
    return readFile(this.#runScript, await this.#find(path));
  }

  async readBytes(path: string, limit: number): Promise<Uint8Array> {
    return readBytes(this.#runScript, await this.#find(path), limit);
  }

  async writeFile(path: string, text: string): Promise<{ path: string; bytes: number }> {
    return writeFile(this.#runScript, await this.#find(path), text);
  }

  async listFiles(path: string, depth: number): Promise<WorkspaceEntry[]> {
    return listFiles(this.#runScript, await this.#find(path), depth);
  }

  async reset(): Promise<void> {
    for (const path of [this.#packages, this.root]) await removeFolder(path);
  }

  get #place() {
    return { workspace: this.root, packages: this.#packages, hold: this.#hold };
  }

  /**
   * An arrow function, so that it keeps its "this" when workspace-files calls it.
   */
  readonly #runScript: RunScript = (script, args, input) =>
    this.#shell.run(script, {
      ...this.#place,
      reach: 'workspace',
      args,
      input,
      timeoutMs: FILE_TIMEOUT_MS,
    });

  #makeRoot(): Promise<void> {
    return makeFolder(this.root, this.#shell.user);
  }

  /** The path from the workspace's folder, or a refusal when it or a link in it leads out. */
  async #find(path: string): Promise<string> {
    const inside = pathInside(this.root, path);
    await this.#makeRoot();
    // The root's own links are followed, too: if "/tmp" leads to "/private/tmp", a file's real
    // path would never lie within "/tmp/w".
    const root = await realPath(this.root);
    const leadsTo = await whereItLeads(resolvePath(this.root, inside));
    if (!root || !leadsTo || !isWithin(leadsTo, root))
      throw new Error(`Path "${path}" resolves outside the workspace.`);
    // Relative, as the scripts start in the workspace: "x/../y" comes back as "y".
    return inside;
  }
}
