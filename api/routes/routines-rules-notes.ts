// What a vorl keeps to: its owner's rules, its routines and its notes.

import { z } from 'zod';
import { WRITTEN_NOTE_KINDS } from '../../core/foundation/vocabulary/note-kinds.ts';
import { found, HttpError, queryOf, readJsonBody, readLimit } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import { effectSchema, levelSchema, scheduleSchema } from '../schemas.ts';

export const rule = z.object({
  effect: effectSchema.nullish(),
  app: z.string().max(64).nullish(),
  tool: z.string().max(64).nullish(),
  level: levelSchema,
  note: z.string().max(300).optional(),
  match: z.object({ to: z.array(z.string().max(254)).min(1).max(20) }).nullish(),
});
export const ruleChange = rule.partial();

export const routine = z.object({
  title: z.string().min(1).max(80),
  instructions: z.string().min(1).max(8000),
  schedule: scheduleSchema,
  notify: z.boolean().optional(),
});
export const routineChange = routine.extend({ status: z.enum(['active', 'paused']) }).partial();

export const noteChange = z.object({ content: z.string().trim().min(1).max(2000) });
export const note = noteChange.extend({ kind: z.enum(WRITTEN_NOTE_KINDS) });

const FOUND_NOTES = 50;

export function ruleRoutes({ app, runtime, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/rules', (c) => c.json(runtime.store.listRules(vorlOf(c).id)));

  app.post('/api/vorls/:id/rules', async (c) => {
    const { id } = vorlOf(c);
    return c.json(runtime.rules.add(id, await readJsonBody(c, rule)), 201);
  });

  app.patch('/api/vorls/:id/rules/:ruleId', async (c) => {
    const { id } = vorlOf(c);
    const change = await readJsonBody(c, ruleChange);
    return c.json(runtime.rules.update(id, c.req.param('ruleId'), change));
  });

  app.delete('/api/vorls/:id/rules/:ruleId', (c) => {
    runtime.rules.delete(vorlOf(c).id, c.req.param('ruleId'));
    return c.json({ ok: true });
  });
}

export function routineRoutes({ app, runtime, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/routines', (c) => c.json(runtime.routines.list(vorlOf(c).id)));

  app.post('/api/vorls/:id/routines', async (c) => {
    const { id } = vorlOf(c);
    const wanted = await readJsonBody(c, routine);
    return c.json(runtime.routines.create({ ...wanted, vorlId: id, ownerRequest: wanted.instructions }), 201);
  });

  app.patch('/api/vorls/:id/routines/:routineId', async (c) => {
    const { id } = vorlOf(c);
    const change = await readJsonBody(c, routineChange);
    return c.json(runtime.routines.update(id, c.req.param('routineId'), change));
  });

  app.delete('/api/vorls/:id/routines/:routineId', (c) => {
    runtime.routines.delete(vorlOf(c).id, c.req.param('routineId'));
    return c.json({ ok: true });
  });
}

export function noteRoutes({ app, runtime: { memory }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/notes', (c) => {
    const { id } = vorlOf(c);
    const [query, limit] = [queryOf(c, 'q'), queryOf(c, 'limit')];
    if (query) return c.json(memory.search(id, query, FOUND_NOTES));
    return c.json(memory.list(id, undefined, limit ? readLimit(c, 200, 1000) : undefined));
  });

  app.post('/api/vorls/:id/notes', async (c) => {
    const { id } = vorlOf(c);
    const { kind, content } = await readJsonBody(c, note);
    return c.json(memory.add(id, kind, content, 'owner').note, 201);
  });

  app.patch('/api/vorls/:id/notes/:noteId', async (c) => {
    const { id } = vorlOf(c);
    const { content } = await readJsonBody(c, noteChange);
    return c.json(found(memory.update(id, c.req.param('noteId'), content), 'Note not found.'));
  });

  app.delete('/api/vorls/:id/notes/:noteId', (c) => {
    const isForgotten = memory.forget(vorlOf(c).id, c.req.param('noteId'));
    if (!isForgotten) throw new HttpError('Note not found.', 404);
    return c.json({ ok: true });
  });
}
