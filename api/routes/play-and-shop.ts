import type { RouteContext } from '../route-context.ts';

export function relationshipRoutes({ app, runtime: { store, clock } }: RouteContext): void {
  /** The owner's page says that somebody looks at it. */
  app.post('/api/seen', (c) => {
    store.setKv('presence.seenAt', clock.now().toISOString());
    return c.json({ ok: true });
  });
}
