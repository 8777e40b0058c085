import { accessSync, constants, mkdirSync, readFileSync, rmSync, type Stats, writeFileSync } from 'node:fs';
import * as fs from 'node:fs/promises';

import { tmpdir } from 'node:os';
import { basename, dirname, isAbsolute, join, resolve, sep } from 'node:path';

import { Readable } from 'node:stream';

export interface FileInfo {
  kind: 'file' | 'folder' | 'other';
  bytes: number;
  modifiedMs: number;
  /** Equal for two paths that lead to the same file. */
  identity: string;
}

export interface FolderEntry {
  name: string;
  /** A link is not followed. */
  kind: FileInfo['kind'] | 'link';
}

export interface OpenFile {
  info: FileInfo;
  /** The bytes from `start` up to, but not including, `end`; the file closes with the stream. */
  stream(start?: number, end?: number): ReadableStream<Uint8Array>;
  close(): Promise<void>;
}

/** One absolute path; a later part that is absolute itself replaces the earlier ones. */
export function resolvePath(...parts: string[]): string {
  return resolve(...parts);
}

export function isWholePath(path: string): boolean {
  return isAbsolute(path);
}

export function parentFolder(path: string): string {
  return dirname(path);
}

export function fileName(path: string): string {
  return basename(path);
}

/** Whether an absolute path is the folder itself or lies in it, going by its text alone. */
export function isWithin(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
}

/** Also for a link that leads nowhere. */
export async function isLink(path: string): Promise<boolean> {
  const stats = await fs.lstat(path).catch(nullWhenMissing);
  return stats?.isSymbolicLink() ?? false;
}

/** Where a path leads after all its links; null when nothing is there. */
export function realPath(path: string): Promise<string | null> {
  return fs.realpath(path).catch(nullWhenMissing);
}

/** What a path leads to, links followed; null when nothing is there. */
export async function fileInfo(path: string): Promise<FileInfo | null> {
  const stats = await fs.stat(path).catch(nullWhenMissing);
  return stats && infoFrom(stats);
}

export async function listFolder(path: string): Promise<FolderEntry[]> {
  const entries = await fs.readdir(path, { withFileTypes: true });
  return entries.map((entry) => ({
    name: entry.name,
    kind: entry.isSymbolicLink() ? 'link' : kindOf(entry),
  }));
}

export function readText(path: string): Promise<string> {
  return fs.readFile(path, 'utf8');
}

export function readBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
  return fs.readFile(path);
}

export async function openFile(path: string): Promise<OpenFile> {
  const handle = await fs.open(path);
  const info = infoFrom(await handle.stat());
  return {
    info,
    stream(start = 0, end = info.bytes) {
      if (start >= end) {
        void handle.close();
        return new Blob().stream();
      }
      const stream = handle.createReadStream({ start, end: end - 1, highWaterMark: 65_536 });
      return Readable.toWeb(stream) as ReadableStream<Uint8Array>;
    },
    close: () => handle.close(),
  };
}

/** Writes a whole file, making its folder when needed. */
export async function writeFile(path: string, content: string | Uint8Array): Promise<void> {
  await fs.mkdir(dirname(path), { recursive: true });
  await fs.writeFile(path, content);
}

/** Like `writeFile`, but fails where anything has that name already, a link too. */
export async function createFile(path: string, content: Uint8Array): Promise<void> {
  await fs.mkdir(dirname(path), { recursive: true });
  try {
    await fs.writeFile(path, content, { flag: 'wx', flush: true });
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') await removeFile(path);
    throw error;
  }
}

/** Keeps the file's permissions. The old one goes to the trash, once the new one is written whole. */
export async function replaceFile(path: string, content: Uint8Array): Promise<void> {
  await fs.access(path, constants.W_OK);
  const { mode } = await fs.stat(path);
  const beside = resolve(dirname(path), `.kelvo-${crypto.randomUUID()}`);
  try {
    await fs.writeFile(beside, content, { flag: 'wx', mode, flush: true });
    await fs.chmod(beside, mode);
    await moveToTrash([path]);
    await fs.rename(beside, path);
  } finally {
    await removeFile(beside);
  }
}

/** Moves a file or folder to a name that is free, also on another drive. */
export async function moveFile(from: string, to: string): Promise<void> {
  await fs.mkdir(dirname(to), { recursive: true });
  try {
    await fs.rename(from, to);
  } catch (error) {
    if (codeOf(error) !== 'EXDEV') throw error;
    const asItIs = { preserveTimestamps: true, verbatimSymlinks: true };
    await fs.cp(from, to, { recursive: true, force: false, errorOnExist: true, ...asItIs });
    await removeFolder(from);
  }
}

/** The system's own trash, from which the owner can take them back. */
export async function moveToTrash(paths: string[]): Promise<void> {
  const { default: trash } = await import('trash');
  // Otherwise a file named "*.txt" takes every text file along.
  await trash(paths, { glob: false });
}

/** Only an administrator can give it to somebody else, who alone may look into it then. */
export async function makeFolder(path: string, owner?: { uid: number; gid: number }): Promise<void> {
  await fs.mkdir(path, { recursive: true });
  if (!owner) return;
  await fs.chown(path, owner.uid, owner.gid);
  await fs.chmod(path, 0o700);
}

/** A new folder that only its owner can look into, by its real path. */
export async function makeTemporaryFolder(
  prefix: string,
  owner?: { uid: number; gid: number },
): Promise<string> {
  const path = await fs.realpath(await fs.mkdtemp(join(tmpdir(), prefix)));
  if (owner) await giveFile(path, owner);
  return path;
}

/** Only an administrator can give a file or folder to somebody else. A link isn't followed. */
export function giveFile(path: string, { uid, gid }: { uid: number; gid: number }): Promise<void> {
  return fs.lchown(path, uid, gid);
}

/** Nothing happens when the file is gone already. */
export function removeFile(path: string): Promise<void> {
  return fs.rm(path, { force: true });
}

/** Removes a folder with everything in it. */
export function removeFolder(path: string): Promise<void> {
  return fs.rm(path, { recursive: true, force: true });
}

/** What is left of the disk that a folder lies on. */
export async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize, files, ffree } = await fs.statfs(folder);
  // Each file takes a place, too, where those are counted.
  return bsize * (files > 0 ? Math.min(bavail, ffree) : bavail);
}

/** Null when there is no such file. */
export function readTextSync(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    return nullWhenMissing(error);
  }
}

/** Writes a file that only this user may read, making its folder. False, changing nothing, when it exists already. */
export function createPrivateFileSync(path: string, text: string): boolean {
  prepareFolder(dirname(path));
  try {
    writeFileSync(path, text, { flag: 'wx', mode: 0o600, flush: true });
    return true;
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return false;
    rmSync(path, { force: true });
    throw error;
  }
}

function prepareFolder(path: string): void {
  try {
    mkdirSync(path, { recursive: true });
    accessSync(path, constants.W_OK | constants.X_OK);
  } catch (cause) {
    throw new Error(`Kelvo can't write to the folder ${path}. Check that it's a folder you may change.`, {
      cause,
    });
  }
}

function infoFrom(stats: Stats): FileInfo {
  return {
    kind: kindOf(stats),
    bytes: stats.size,
    modifiedMs: stats.mtimeMs,
    identity: `${stats.dev}:${stats.ino}`,
  };
}

function kindOf(entry: { isFile(): boolean; isDirectory(): boolean }): FileInfo['kind'] {
  if (entry.isFile()) return 'file';
  return entry.isDirectory() ? 'folder' : 'other';
}

function nullWhenMissing(error: unknown): null {
  if (['ENOENT', 'ENOTDIR'].includes(codeOf(error))) return null;
  throw error;
}

function codeOf(error: unknown): string {
  return (error as NodeJS.ErrnoException).code ?? '';
}
