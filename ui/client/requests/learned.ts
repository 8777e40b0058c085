import type { Forgotten, LearnedView } from '../../../api/views.ts';
import { path, request } from '../request.ts';

export const learnedApi = {
  view: (vorlId: string) => request<LearnedView>('GET', path`/api/vorls/${vorlId}/learned`),
  setLearning: (vorlId: string, enabled: boolean) =>
    request('PUT', path`/api/vorls/${vorlId}/learning`, { enabled }),
  editLesson: (vorlId: string, id: string, change: { content?: string; pinned?: boolean }) =>
    request('PATCH', path`/api/vorls/${vorlId}/learned/${id}`, change),
  deleteLesson: (vorlId: string, id: string) => request('DELETE', path`/api/vorls/${vorlId}/learned/${id}`),
  editPlaybook: (vorlId: string, name: string, content: string) =>
    request('PATCH', path`/api/vorls/${vorlId}/learned/playbooks/${name}`, { content }),
  deletePlaybook: (vorlId: string, name: string) =>
    request('DELETE', path`/api/vorls/${vorlId}/learned/playbooks/${name}`),
  deleteSender: (vorlId: string, address: string) =>
    request('DELETE', path`/api/vorls/${vorlId}/learned/senders/${address}`),
  forgetAll: (vorlId: string) =>
    request<LearnedView & { forgot: Forgotten }>('POST', path`/api/vorls/${vorlId}/learned/reset`),
};
