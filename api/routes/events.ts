/*
 * Offers events in two ways: as a stream, for everything or for one vorl, and as a poll answered
 * from a buffer on the runtime's bus.
 */
import { queryOf } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import { EventBuffer } from '../streams/event-buffer.ts';

export function eventRoutes({ app, runtime, vorlOf, events }: RouteContext): void {
  // Made once at registration, so all polls share it.
  const buffer = new EventBuffer(runtime.bus);

  app.get('/api/events', (c) => events(c, null));
  app.get('/api/vorls/:id/events', (c) => events(c, vorlOf(c).id));

  app.get('/api/events/poll', async (c) => {
    const after = numberFrom(queryOf(c, 'after'));
    const waitMs = numberFrom(queryOf(c, 'wait')) ?? 0;
    // Waits only if the caller names a position and a time. The request's signal goes along, so
    // the wait can end with the request.
    if (after !== null && waitMs > 0) await buffer.waitAfter(after, waitMs, c.req.raw.signal);
    return c.json(buffer.since(after), 200, { 'cache-control': 'no-store' });
  });
}

function numberFrom(text: string | undefined): number | null {
  // `Number('')` would be 0, so an empty value is made NaN first: `after=` gives null, while
  // `after=0` gives 0.
  const number = Number(text || Number.NaN);
  return Number.isFinite(number) ? number : null;
}
