// Files of a workspace, read and written by the shell that also runs the vorl's commands: so they can't lead anywhere
// that a command couldn't.

import { isWithin, resolvePath } from '#platform/files';
import type { ProgramOutcome } from '#platform/processes';
import { concatBytes, fromBase64 } from '../../foundation/crypto.ts';
import { sizeText } from '../../foundation/text/text.ts';
import type { WorkspaceEntry } from './computer.ts';

/** No list is longer. */
export const MOST_ENTRIES = 1000;

export const HAS_FILES = 'Your workspace has files already. Delete them first, and then try again.';

const NO_PLAIN_FILE = 3;

const PIECE_BYTES = 600_000;

/** Runs a script in the workspace's folder. */
export type RunScript = (script: string, args: string[], input?: string) => Promise<ProgramOutcome>;

/** A path as it reads from the workspace's folder, whichever way it was written. */
export function pathInside(root: string, path: string): string {
  const folder = resolvePath(root);
  const whole = resolvePath(folder, path);
  if (!isWithin(whole, folder)) throw new Error(`Path "${path}" is outside the workspace.`);
  return whole.slice(folder.length + 1).replaceAll('\\', '/') || '.';
}

/** Of a very long file the start and the end. A pipe is no file: it could be read for ever. */
export async function readFile(run: RunScript, path: string): Promise<string> {
  const { exitCode, stdout, stderr } = await run('[ -f "$1" ] && cat -- "$1"', [path]);
  if (exitCode !== 0) throw new Error(stderr.trim() || `There's no file "${path}" in the workspace.`);
  return stdout;
}

/** Comes in pieces, since a script's output is cut when it is long. */
export async function readBytes(run: RunScript, path: string, limit: number): Promise<Uint8Array> {
  const script = '[ -f "$1" ] && [ -r "$1" ] && tail -c "+$2" -- "$1" | head -c "$3" | base64';
  let bytes: Uint8Array = new Uint8Array();
  while (bytes.length <= limit) {
    const { exitCode, stdout, stderr } = await run(script, [
      path,
      String(bytes.length + 1),
      String(PIECE_BYTES),
    ]);
    if (exitCode !== 0) throw new Error(stderr.trim() || `There's no file "${path}" in the workspace.`);
    if (!stdout.trim()) return bytes;
    bytes = concatBytes(bytes, fromBase64(stdout));
  }
  throw new Error(`"${path}" is more than ${sizeText(limit)}, which is the most that can be sent.`);
}

/** Links are left out: they may lead anywhere, or in a circle. So is what has a line break in its name. */
const LIST_FILES = `format='-c%F %s %n'; stat "$format" . >/dev/null 2>&1 || format='-f%HT %z %N'
cd -- "$1" 2>/dev/null &&
find . -mindepth 1 -maxdepth "$2" '(' -type d -o -type f ')' ! -path '*[[:cntrl:]]*' -exec stat "$format" {} + |
LC_ALL=C sort -t/ -k2 | head -n ${MOST_ENTRIES}`;

/** What is in a folder, and in those in it down to a depth. */
export async function listFiles(run: RunScript, folder: string, depth: number): Promise<WorkspaceEntry[]> {
  const { exitCode, stdout, stderr } = await run(LIST_FILES, [folder, String(depth)]);
  if (exitCode !== 0) throw new Error(stderr.trim() || `There's no folder "${folder}" in the workspace.`);
  const before = folder === '.' ? '' : `${folder}/`;
  return [...stdout.matchAll(/^(\D+) (\d+) \.\/(.+)$/gm)].map(([, kind = '', size, path]) =>
    /^d/i.test(kind)
      ? { path: before + path, type: 'dir', size: 0 }
      : { path: before + path, type: 'file', size: Number(size) },
  );
}

/** Not into a pipe, which waits for a reader. */
export async function writeFile(
  run: RunScript,
  path: string,
  text: string,
): Promise<{ path: string; bytes: number }> {
  const script = `[ -f "$1" ] || [ ! -e "$1" ] || exit ${NO_PLAIN_FILE}; mkdir -p -- "$(dirname -- "$1")" && cat > "$1"`;
  const { exitCode, stderr } = await run(script, [path], text);
  if (exitCode === NO_PLAIN_FILE) throw new Error(`"${path}" is there already, and is no plain file.`);
  if (exitCode !== 0) throw new Error(stderr.trim() || `Couldn't write "${path}".`);
  return { path, bytes: new TextEncoder().encode(text).length };
}
