import type { Effect, Level } from '../../../core/foundation/vocabulary/effects.ts';
import type { Note, Routine, Rule, Trigger } from '../../../core/foundation/vocabulary/records.ts';
import { path, request } from '../request.ts';

export const routinesApi = {
  list: (vorlId: string) => request<Routine[]>('GET', path`/api/vorls/${vorlId}/routines`),
  add: (vorlId: string, routine: Pick<Routine, 'title' | 'instructions' | 'schedule'>) =>
    request<Routine>('POST', path`/api/vorls/${vorlId}/routines`, routine),
  setStatus: ({ vorlId, id }: Routine, status: 'active' | 'paused') =>
    request<Routine>('PATCH', path`/api/vorls/${vorlId}/routines/${id}`, { status }),
  remove: ({ vorlId, id }: Routine) => request('DELETE', path`/api/vorls/${vorlId}/routines/${id}`),
};

/** Here a trigger comes with its secret as a caller has to send it. */
export const triggersApi = {
  list: (vorlId: string) => request<Trigger[]>('GET', path`/api/vorls/${vorlId}/triggers`),
  add: (vorlId: string, trigger: Pick<Trigger, 'title' | 'instructions'>) =>
    request<Trigger>('POST', path`/api/vorls/${vorlId}/triggers`, trigger),
  remove: ({ vorlId, id }: Trigger) => request('DELETE', path`/api/vorls/${vorlId}/triggers/${id}`),
};

export const rulesApi = {
  list: (vorlId: string) => request<Rule[]>('GET', path`/api/vorls/${vorlId}/rules`),
  add: (vorlId: string, effect: Effect, level: Level) =>
    request<Rule>('POST', path`/api/vorls/${vorlId}/rules`, { effect, level }),
  setLevel: ({ vorlId, id }: Rule, level: Level) =>
    request<Rule>('PATCH', path`/api/vorls/${vorlId}/rules/${id}`, { level }),
  remove: ({ vorlId, id }: Rule) => request('DELETE', path`/api/vorls/${vorlId}/rules/${id}`),
};

/** After years there are thousands, which take long to draw. */
export const NEWEST_NOTES = 200;

export const notesApi = {
  list: (vorlId: string) => request<Note[]>('GET', path`/api/vorls/${vorlId}/notes`),
  newest: (vorlId: string) =>
    request<Note[]>('GET', path`/api/vorls/${vorlId}/notes?limit=${`${NEWEST_NOTES}`}`),
  add: (vorlId: string, note: Pick<Note, 'kind' | 'content'>) =>
    request<Note>('POST', path`/api/vorls/${vorlId}/notes`, note),
  forget: ({ vorlId, id }: Note) => request('DELETE', path`/api/vorls/${vorlId}/notes/${id}`),
};
