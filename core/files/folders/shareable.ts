// Which folders an owner can share.

import { fileInfo, isWholePath, isWithin, listFolder, realPath, resolvePath } from '#platform/files';
import { homeFolder, temporaryFolder } from '#platform/system';
import type { FolderGrant } from '../../foundation/vocabulary/records.ts';
import { FilesError, isDenied } from './files-error.ts';
import { isPrivateAtHome, isPrivateName, isSystemFolder, namesBelow } from './private-places.ts';

/** The real path of a folder as the owner typed or pasted it; refuses one that isn't safe to share. */
export async function shareableFolder(typed: string, dataDir: string): Promise<string> {
  const folder = await findFolder(wholePath(typed));
  const [home, temporary, data] = await Promise.all([homeFolder(), temporaryFolder(), dataDir].map(real));

  if (folder === home) {
    throw new FilesError(
      "That's your whole home folder. Choose a folder inside it, like Documents or Desktop.",
    );
  }
  if (home && isWithin(home, folder)) {
    throw new FilesError(
      'That folder holds your whole home folder. Choose a smaller one, like Documents or Desktop.',
    );
  }
  if (data && isWithin(folder, data)) {
    throw new FilesError("That's where Kelvo keeps its own data (chats and keys), so it can't be shared.");
  }
  const isAtHome = home && isWithin(folder, home);
  if (!isAtHome && (isSystemFolder(folder) || (temporary && isWithin(folder, temporary)))) {
    throw new FilesError("That folder belongs to the computer's system, so it can't be shared.");
  }
  if (await holdsPrivate(folder)) {
    throw new FilesError(
      "That folder holds private things (hidden or system files, keys, passwords or browser data), so it can't be shared.",
    );
  }
  return folder;
}

/** Whether a place has more than anybody would hand over: a whole home, or what is hidden, keys and passwords. */
export async function holdsPrivate(path: string): Promise<boolean> {
  const home = await real(homeFolder());
  if (home !== null && isWithin(home, path)) return true;
  const isAtHome = home !== null && isWithin(path, home);
  const names = namesBelow(isAtHome ? home : '', path);
  return names.some(isPrivateName) || (isAtHome && isPrivateAtHome(names[0] ?? ''));
}

/** Every file has one name and one access: no share lies in another. */
export function refuseOverlap(folder: string, grants: FolderGrant[]): void {
  for (const { path, label } of grants) {
    if (path === folder) throw new FilesError(`That folder is already shared, as "${label}".`);
    if (isWithin(folder, path)) {
      throw new FilesError(`That folder is inside "${label}", which is shared with this vorl.`);
    }
    if (isWithin(path, folder)) {
      throw new FilesError(`That folder holds "${label}", which is already shared with this vorl.`);
    }
  }
}

function wholePath(typed: string): string {
  const unquoted = typed
    .trim()
    .replace(/^(["'])(.*)\1$/s, '$2')
    .trim();
  if (!unquoted) throw new FilesError('Choose a folder.');
  const path = unquoted.replace(/^~(?=$|[/\\])/, () => homeFolder() ?? '~');
  if (isWholePath(path)) return resolvePath(path);
  throw new FilesError(
    'Give the whole path of the folder, like /Users/you/Documents or C:\\Users\\you\\Documents.',
  );
}

async function findFolder(path: string): Promise<string> {
  try {
    const folder = await realPath(path);
    if (!folder)
      throw new FilesError("I can't find that folder. Check the path, and that the drive is connected.");
    if ((await fileInfo(folder))?.kind !== 'folder') throw new FilesError("That's a file, not a folder.");
    await listFolder(folder);
    return folder;
  } catch (error) {
    if (error instanceof FilesError) throw error;
    throw new FilesError(
      isDenied(error)
        ? "This computer won't let Kelvo open that folder (permission denied)."
        : "That folder can't be opened.",
    );
  }
}

async function real(path: string | null): Promise<string | null> {
  return path && realPath(path);
}
