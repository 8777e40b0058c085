import { z } from 'zod';
import { readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

export const playBody = z.object({ enabled: z.boolean() });

export function playRoutes({ app, runtime }: RouteContext): void {
  app.get('/api/play', (c) => c.json(runtime.play.view()));
  app.post('/api/play', async (c) => {
    const { enabled } = await readJsonBody(c, playBody);
    return c.json(runtime.play.setEnabled(enabled));
  });
}

export function shopRoutes({ app, runtime: { shop } }: RouteContext): void {
  app.get('/api/shop', (c) => c.json(shop.view()));
  app.post('/api/shop/:itemId/unlock', (c) => c.json(shop.unlock(c.req.param('itemId'))));
}

export function relationshipRoutes({ app, runtime: { relationship }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/relationship', (c) => c.json(relationship.view(vorlOf(c))));
  /** The owner's page says that somebody looks at it. */
  app.post('/api/seen', (c) => {
    relationship.seen();
    return c.json({ ok: true });
  });
}
