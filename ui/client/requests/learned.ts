/*
 * Calls to see, correct and delete what a vorl has learned, sent through `request`. Lessons are
 * picked by id, playbooks by name and senders by address, each within one vorl.
 */
import { request } from '../request.ts';

export const learnedApi = {
  view: (vorlId: string) => request('GET /api/vorls/:id/learned', { id: vorlId }),
  setLearning: (vorlId: string, enabled: boolean) =>
    request('PUT /api/vorls/:id/learning', { id: vorlId }, { enabled }),
  editLesson: (vorlId: string, id: string, change: { content?: string; pinned?: boolean }) =>
    request('PATCH /api/vorls/:id/learned/:noteId', { id: vorlId, noteId: id }, change),
  deleteLesson: (vorlId: string, id: string) =>
    request('DELETE /api/vorls/:id/learned/:noteId', { id: vorlId, noteId: id }),
  // The name is part of the path and is encoded there: `a/b` becomes `a%2Fb` and stays one
  // segment. It only picks the playbook; the body holds nothing but the content.
  editPlaybook: (vorlId: string, name: string, content: string) =>
    request('PATCH /api/vorls/:id/learned/playbooks/:name', { id: vorlId, name }, { content }),
  deletePlaybook: (vorlId: string, name: string) =>
    request('DELETE /api/vorls/:id/learned/playbooks/:name', { id: vorlId, name }),
  deleteSender: (vorlId: string, address: string) =>
    request('DELETE /api/vorls/:id/learned/senders/:address', { id: vorlId, address }),
  forgetAll: (vorlId: string) => request('POST /api/vorls/:id/learned/reset', { id: vorlId }),
};
