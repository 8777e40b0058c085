// Projects that the owner's other systems start.

import { z } from 'zod';
import { queryOf, readBodyStart, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/** More than a project is ever given of it. Anyone may send something, so the rest isn't even received. */
const MOST_PAYLOAD_BYTES = 100_000;

export const trigger = z.object({
  title: z.string().min(1).max(80),
  instructions: z.string().min(1).max(8000),
});

export function webhookRoutes({ app, runtime, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/triggers', (c) => c.json(runtime.triggers.list(vorlOf(c).id)));

  app.post('/api/vorls/:id/triggers', async (c) => {
    const { id } = vorlOf(c);
    return c.json(runtime.triggers.create(id, await readJsonBody(c, trigger)), 201);
  });

  app.delete('/api/vorls/:id/triggers/:triggerId', (c) => {
    runtime.triggers.delete(vorlOf(c).id, c.req.param('triggerId'));
    return c.json({ ok: true });
  });

  app.post('/hooks/:triggerId', async (c) => {
    const secret = c.req.header('x-kelvo-secret') ?? queryOf(c, 'secret') ?? '';
    const { bytes } = await readBodyStart(c.req.raw, MOST_PAYLOAD_BYTES);
    const payload = new TextDecoder().decode(bytes);
    const task = runtime.triggers.fire(c.req.param('triggerId'), secret, payload);
    return c.json({ ok: true, taskId: task.id }, 202);
  });
}
