import { z } from 'zod';
import { WRITTEN_NOTE_KINDS } from '../../core/foundation/message-data.ts';
import type { RouteContext } from '../app.ts';
import { found, HttpError, readJsonBody } from '../http.ts';

const noteChange = z.object({ content: z.string().min(1).max(2000) });
const newNote = noteChange.extend({ kind: z.enum(WRITTEN_NOTE_KINDS) });

const FOUND_NOTES = 50;

export function noteRoutes({ app, runtime: { memory }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/notes', (c) => {
    const { id } = vorlOf(c);
    const query = c.req.query('q');
    return c.json(query ? memory.search(id, query, FOUND_NOTES) : memory.list(id));
  });

  app.post('/api/vorls/:id/notes', async (c) => {
    const { id } = vorlOf(c);
    const { kind, content } = await readJsonBody(c, newNote);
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
