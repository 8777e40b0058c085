import {
  fileInfo,
  isWithin,
  listFolder,
  makeFolder,
  realPath,
  removeFolder,
  resolvePath,
} from '#platform/files';
import { whereItLeads } from '../../foundation/paths.ts';
import type { CommandOptions, CommandOutcome, Computer, WorkspaceEntry } from './computer.ts';
import type { FencedShell } from './fenced-shell.ts';
import {
  HAS_FILES,
  MOST_ENTRIES,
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

  constructor(root: string, shell: FencedShell, packages = `${root}-packages`) {
    this.root = root;
    this.#shell = shell;
    this.#packages = packages;
  }

  inFolder(name: string): Computer {
    return new LocalComputer(resolvePath(this.root, name), this.#shell, this.#packages);
  }

  async copyFolder(from: string, to: string, files: string[]): Promise<void> {
    const names = files.map((name) => `${name}\0`).join('');
    const { exitCode, stderr } = await this.#runScript(COPY_FOLDER, [from, to], names);
    if (exitCode !== 0) throw new Error(stderr.trim() || HAS_FILES);
  }

  async exec(command: string, { reach = 'workspace', ...how }: CommandOptions): Promise<CommandOutcome> {
    await this.#makeRoot();
    return this.#shell.run(command, { workspace: this.root, packages: this.#packages, reach, ...how });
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
    const folder = await this.#find(path);
    if ((await fileInfo(resolvePath(this.root, folder)))?.kind !== 'folder')
      throw new Error(`There's no folder "${path}" in the workspace.`);
    const entries: WorkspaceEntry[] = [];
    await this.#addEntries(entries, folder === '.' ? '' : `${folder}/`, depth);
    return entries;
  }

  async reset(): Promise<void> {
    for (const path of [this.#packages, this.root]) await removeFolder(path);
  }

  readonly #runScript: RunScript = (script, args, input) =>
    this.#shell.run(script, {
      workspace: this.root,
      packages: this.#packages,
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
    const root = await realPath(this.root);
    const leadsTo = await whereItLeads(resolvePath(this.root, inside));
    if (!root || !leadsTo || !isWithin(leadsTo, root))
      throw new Error(`Path "${path}" resolves outside the workspace.`);
    return inside;
  }

  /** Links are left out: they may lead anywhere, or in a circle. */
  async #addEntries(entries: WorkspaceEntry[], folder: string, depth: number): Promise<void> {
    const found = await listFolder(resolvePath(this.root, folder));
    for (const { name, kind } of found.sort((a, b) => (a.name < b.name ? -1 : 1))) {
      if (entries.length >= MOST_ENTRIES) return;
      const path = folder + name;
      if (kind === 'folder') {
        entries.push({ path, type: 'dir', size: 0 });
        if (depth > 1) await this.#addEntries(entries, `${path}/`, depth - 1);
      } else if (kind === 'file') {
        const info = await fileInfo(resolvePath(this.root, path));
        entries.push({ path, type: 'file', size: info?.bytes ?? 0 });
      }
    }
  }
}
