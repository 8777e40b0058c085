/*
 * Calls for the folders shared with a vorl and the files in them. Most go through `request`, but a
 * download is only an address for the page to use, so it carries a pass, once the core has given a
 * key for it, and not the token.
 */
import type { FolderAccess } from '../../../core/foundation/vocabulary/records.ts';
import { linkToShow, request } from '../request.ts';

export const foldersApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/folders', { id: vorlId }),
  add: (vorlId: string, share: { path: string; access: FolderAccess }) =>
    request('POST /api/vorls/:id/folders', { id: vorlId }, share),
  setAccess: (vorlId: string, folderId: string, access: FolderAccess) =>
    request('PATCH /api/vorls/:id/folders/:folderId', { id: vorlId, folderId }, { access }),
  remove: (vorlId: string, folderId: string) =>
    request('DELETE /api/vorls/:id/folders/:folderId', { id: vorlId, folderId }),
  // `path` isn't an open part of the route, so it goes into the query, where its slashes are
  // encoded.
  fileInfo: (vorlId: string, file: string) =>
    request('GET /api/vorls/:id/files/info', { id: vorlId, path: file }),
};

/** Where a file of a shared folder is downloaded from. */
export const folderFileUrl = (vorlId: string, file: string): string =>
  linkToShow('GET /api/vorls/:id/files', { id: vorlId, path: file, download: 1 });
