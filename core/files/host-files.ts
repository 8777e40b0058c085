import type { FolderAccess } from '../foundation/vocabulary/records.ts';

/** What a vorl may do in a shared folder, in words. */
export function accessWords(access: FolderAccess): string {
  return access === 'readwrite' ? 'read and write' : 'read';
}
