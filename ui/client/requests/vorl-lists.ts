/*
 * Turns what a screen wants to do with a vorl's routines, triggers, rules and notes into typed
 * requests to the core. Each function pairs a route with the ids that belong in it, and adds a
 * body where there is something to store. Listing and adding need the vorl's id; changing or
 * removing takes the record itself, whose own `vorlId` and `id` give the address. Nothing is kept
 * here, so the caller handles a failed request and loads a list again after a change.
 */
import type { Effect, Level } from '../../../core/foundation/vocabulary/effects.ts';
import type { WrittenNoteKind } from '../../../core/foundation/vocabulary/note-kinds.ts';
import type { Note, Routine, Rule, Trigger } from '../../../core/foundation/vocabulary/records.ts';
import { request } from '../request.ts';

export const routinesApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/routines', { id: vorlId }),
  add: (vorlId: string, routine: Pick<Routine, 'title' | 'instructions' | 'schedule'>) =>
    request('POST /api/vorls/:id/routines', { id: vorlId }, routine),
  // From the routine only the two ids are read. Its other fields, which may be out of date on the
  // page, are not sent along with the new status.
  setStatus: ({ vorlId, id }: Routine, status: 'active' | 'paused') =>
    request('PATCH /api/vorls/:id/routines/:routineId', { id: vorlId, routineId: id }, { status }),
  remove: ({ vorlId, id }: Routine) =>
    request('DELETE /api/vorls/:id/routines/:routineId', { id: vorlId, routineId: id }),
};

/** Here a trigger comes with its secret as a caller has to send it. */
export const triggersApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/triggers', { id: vorlId }),
  add: (vorlId: string, trigger: Pick<Trigger, 'title' | 'instructions'>) =>
    request('POST /api/vorls/:id/triggers', { id: vorlId }, trigger),
  remove: ({ vorlId, id }: Trigger) =>
    request('DELETE /api/vorls/:id/triggers/:triggerId', { id: vorlId, triggerId: id }),
};

export const rulesApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/rules', { id: vorlId }),
  add: (vorlId: string, effect: Effect, level: Level) =>
    request('POST /api/vorls/:id/rules', { id: vorlId }, { effect, level }),
  setLevel: ({ vorlId, id }: Rule, level: Level) =>
    request('PATCH /api/vorls/:id/rules/:ruleId', { id: vorlId, ruleId: id }, { level }),
  remove: ({ vorlId, id }: Rule) =>
    request('DELETE /api/vorls/:id/rules/:ruleId', { id: vorlId, ruleId: id }),
};

/** After years there are thousands, which take long to draw. */
export const NEWEST_NOTES = 200;

export const notesApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/notes', { id: vorlId }),
  // The same route as `list`, which sends no limit.
  newest: (vorlId: string) => request('GET /api/vorls/:id/notes', { id: vorlId, limit: NEWEST_NOTES }),
  add: (vorlId: string, note: { kind: WrittenNoteKind; content: string }) =>
    request('POST /api/vorls/:id/notes', { id: vorlId }, note),
  forget: ({ vorlId, id }: Note) =>
    request('DELETE /api/vorls/:id/notes/:noteId', { id: vorlId, noteId: id }),
};
