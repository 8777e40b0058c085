import type { FileInfoView, FoldersView } from '../../../api/routes/shared-folders.ts';
import type { FolderAccess, FolderGrant } from '../../../core/foundation/vocabulary/records.ts';
import { path, request, withToken } from '../request.ts';

export const foldersApi = {
  list: (vorlId: string) => request<FoldersView>('GET', path`/api/vorls/${vorlId}/folders`),
  add: (vorlId: string, share: { path: string; access: FolderAccess }) =>
    request<FolderGrant>('POST', path`/api/vorls/${vorlId}/folders`, share),
  setAccess: (vorlId: string, folderId: string, access: FolderAccess) =>
    request<FolderGrant>('PATCH', path`/api/vorls/${vorlId}/folders/${folderId}`, { access }),
  remove: (vorlId: string, folderId: string) =>
    request('DELETE', path`/api/vorls/${vorlId}/folders/${folderId}`),
  fileInfo: (vorlId: string, file: string) =>
    request<FileInfoView>('GET', path`/api/vorls/${vorlId}/files/info?path=${file}`),
};

/** Where a file of a shared folder is downloaded from. */
export const folderFileUrl = (vorlId: string, file: string): string =>
  withToken(path`/api/vorls/${vorlId}/files?path=${file}&download=1`);
