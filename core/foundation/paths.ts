import { fileName, isLink, parentFolder, realPath, resolvePath } from '#platform/files';

/**
 * Where a vorl keeps its browser profile, its workspace and what its apps save. There is none for an id that could
 * lead elsewhere: a deletion from another device brings its id unchecked, and this folder is then removed with
 * everything in it.
 */
export function vorlFolder(dataDir: string, vorlId: string): string {
  if (!isPlainId(vorlId)) throw new Error(`"${vorlId}" is no vorl's id.`);
  return `${dataDir}/vorls/${vorlId}`;
}

/** Whether an id can be a folder's name as it is. */
export function isPlainId(id: string): boolean {
  return /^[A-Za-z0-9_-]+$/.test(id);
}

/** The real path of what is there, or of where it would be made; null behind a link to nothing. */
export async function whereItLeads(path: string): Promise<string | null> {
  const there = await realPath(path);
  if (there) return there;
  if (path === parentFolder(path) || (await isLink(path))) return null;
  const folder = await whereItLeads(parentFolder(path));
  return folder && resolvePath(folder, fileName(path));
}
