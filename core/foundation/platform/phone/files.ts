// On a phone everything lives in the database: no file is ever there, and none can be written.

import type * as computer from '../computer/files.ts';

/**
 * Only joins: `/a` and `../b` give `/a/../b`, with nothing resolved.
 */
export const resolvePath: typeof computer.resolvePath = (...parts) => parts.join('/');
export const isWholePath: typeof computer.isWholePath = (path) => path.startsWith('/');
/**
 * Counts on a slash in the path: `/a/b.txt` gives `/a`, and `/b.txt` gives an empty text.
 */
export const parentFolder: typeof computer.parentFolder = (path) => path.slice(0, path.lastIndexOf('/'));
/**
 * Without a slash the index is -1, so the whole path is the name.
 */
export const fileName: typeof computer.fileName = (path) => path.slice(path.lastIndexOf('/') + 1);
/**
 * The added slashes keep `/ab` from counting as within `/a`, while a folder counts as within
 * itself.
 */
export const isWithin: typeof computer.isWithin = (path, folder) => `${path}/`.startsWith(`${folder}/`);

export const isLink: typeof computer.isLink = async () => false;
/**
 * Questions about a file get an empty answer, while opening or reading one below rejects with its
 * path.
 */
export const realPath: typeof computer.realPath = async () => null;
export const fileInfo: typeof computer.fileInfo = async () => null;
export const listFolder: typeof computer.listFolder = async () => [];
export const readText: typeof computer.readText = async (path) => missing(path);
export const readBytes: typeof computer.readBytes = async (path) => missing(path);
export const openFile: typeof computer.openFile = async (path) => missing(path);
export const readTextSync: typeof computer.readTextSync = () => null;

/**
 * `refuse` throws inside an async function, so callers get a rejected promise.
 */
export const writeFile: typeof computer.writeFile = async () => refuse();
export const createFile: typeof computer.createFile = async () => refuse();
export const replaceFile: typeof computer.replaceFile = async () => refuse();
export const moveFile: typeof computer.moveFile = async () => refuse();
export const moveToTrash: typeof computer.moveToTrash = async () => refuse();
export const makeFolder: typeof computer.makeFolder = async () => refuse();
export const makeTemporaryFolder: typeof computer.makeTemporaryFolder = async () => refuse();
export const giveFile: typeof computer.giveFile = async () => refuse();
/**
 * Not wrapped like the others: this one throws right at the call.
 */
export const createPrivateFileSync: typeof computer.createPrivateFileSync = refuse;

export const freeBytes: typeof computer.freeBytes = async () => 0;
/**
 * Removing succeeds quietly, since what should be gone was never there.
 */
export const removeFile: typeof computer.removeFile = async () => {};
export const removeFolder: typeof computer.removeFolder = async () => {};

function missing(path: string): never {
  throw new Error(`There's no file at ${path}.`);
}

function refuse(): never {
  throw new Error("Saving files isn't available on the phone.");
}
