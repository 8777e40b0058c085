import type { DocumentView } from '../../../api/views.ts';
import type { DocumentItem } from '../../../core/foundation/vocabulary/records.ts';
import { path, request } from '../request.ts';

export const documentsApi = {
  list: (vorlId: string) => request<DocumentItem[]>('GET', path`/api/vorls/${vorlId}/documents`),
  get: (documentId: string) => request<DocumentView>('GET', path`/api/documents/${documentId}`),
  remove: (documentId: string) => request('DELETE', path`/api/documents/${documentId}`),
};
