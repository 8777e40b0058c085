import { fileName, isLink, parentFolder, realPath, resolvePath } from '#platform/files';

/** The real path of what is there, or of where it would be made; null behind a link to nothing. */
export async function whereItLeads(path: string): Promise<string | null> {
  const there = await realPath(path);
  if (there) return there;
  if (path === parentFolder(path) || (await isLink(path))) return null;
  const folder = await whereItLeads(parentFolder(path));
  return folder && resolvePath(folder, fileName(path));
}
