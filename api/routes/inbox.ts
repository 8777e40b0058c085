/*
 * Registers the routes for a vorl's inbox: its settings, its sources and senders, a check on
 * demand, and what to do with single items. Each handler resolves the vorl with `vorlOf` before it
 * reads a body, then passes the vorl's id to `inbox` or its `choices`. The schemas catch malformed
 * input; rules that depend on the inbox's state, such as a check while it is off, are refused
 * further in.
 */
import { z } from 'zod';
import { INBOX_DECISIONS } from '../../core/foundation/vocabulary/inbox-words.ts';
import { HttpError, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/**
 * Checks the form only: `24:00` passes here and is refused later, when the settings are updated.
 */
const time = z.string().regex(/^\d\d:\d\d$/, 'Use a time like 21:00.');
/**
 * One sentence for all three ways to fail: not a whole number, below 0 or above 23.
 */
const hour = 'The summary hour is from 0 to 23.';

/**
 * Fields may be left out one by one. `quietHours` and `digestHour` also take null, which is sent
 * on as a value and isn't the same as leaving them out.
 */
export const inboxSettingsSchema = z
  .object({
    enabled: z.boolean(),
    quietHours: z.object({ start: time, end: time }).nullable(),
    digestHour: z.int(hour).min(0, hour).max(23, hour).nullable(),
    sensitivity: z.enum(['important', 'urgent'], 'Choose important or urgent.'),
  })
  .partial();

export const sourceBody = z.object({ enabled: z.boolean() });
export const decisionBody = z.object({ decision: z.enum(INBOX_DECISIONS) });

export const senderBody = z.object({
  key: z.string().trim().min(1).max(200),
  name: z.string().max(80).optional(),
  muted: z.boolean().optional(),
  vip: z.boolean().optional(),
});

export function inboxRoutes({ app, runtime: { inbox }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/inbox', async (c) => c.json(await inbox.view(vorlOf(c).id)));
  app.put('/api/vorls/:id/inbox', async (c) => {
    const vorl = vorlOf(c);
    return c.json(inbox.updateSettings(vorl.id, await readJsonBody(c, inboxSettingsSchema)));
  });
  // Answers 202 because the check is queued, not finished, when the reply goes out.
  app.post('/api/vorls/:id/inbox/check', async (c) =>
    c.json({ ok: true, queued: await inbox.checkNow(vorlOf(c).id) }, 202),
  );
  app.put('/api/vorls/:id/inbox/sources/:sourceId', async (c) => {
    const vorl = vorlOf(c);
    const { enabled } = await readJsonBody(c, sourceBody);
    return c.json(await inbox.setSourceEnabled(vorl.id, c.req.param('sourceId'), enabled));
  });
  app.put('/api/vorls/:id/inbox/senders', async (c) => {
    const vorl = vorlOf(c);
    const change = await readJsonBody(c, senderBody);
    // Compares with undefined so that false counts as a choice: `{ key: 'Ana', vip: false }` is
    // accepted, while a key with only a name is refused. Without a status of its own, this error
    // answers 400.
    if (change.muted === undefined && change.vip === undefined)
      throw new HttpError('Say whether to mute them or to mark them very important.');
    return c.json(inbox.choices.setSender(vorl.id, change));
  });

  app.get('/api/vorls/:id/inbox/items/:itemId', (c) =>
    c.json(inbox.choices.item(vorlOf(c).id, c.req.param('itemId'))),
  );
  app.post('/api/vorls/:id/inbox/items/:itemId/decision', async (c) => {
    const vorl = vorlOf(c);
    const { decision } = await readJsonBody(c, decisionBody);
    return c.json(await inbox.decide(vorl.id, c.req.param('itemId'), decision));
  });
  app.post('/api/vorls/:id/inbox/items/:itemId/reply', (c) =>
    c.json(inbox.choices.reply(vorlOf(c).id, c.req.param('itemId')), 201),
  );
}
