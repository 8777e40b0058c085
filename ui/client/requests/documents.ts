/*
 * Lists a vorl's documents by the vorl's id, but reads and removes one by its own id.
 */
import { request } from '../request.ts';

export const documentsApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/documents', { id: vorlId }),
  get: (documentId: string) => request('GET /api/documents/:id', { id: documentId }),
  remove: (documentId: string) => request('DELETE /api/documents/:id', { id: documentId }),
};
