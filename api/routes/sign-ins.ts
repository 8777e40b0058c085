// The owner signs in to websites in a vorl's browser, and out again.

import { z } from 'zod';
import { MAX_INPUT_EVENTS, MAX_INPUT_TEXT, sendableKey } from '../../core/foundation/vocabulary/live-view.ts';
import { WEBMAIL_IDS } from '../../core/foundation/vocabulary/webmail-providers.ts';
import { HttpError, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import { liveStream } from '../streams/live-stream.ts';

/**
 * Positions may be negative or fractional, within these bounds.
 */
const place = z.number().min(-10_000).max(10_000);
const scroll = z.number().min(-5000).max(5000);
const flag = z.boolean().optional();

/**
 * The type field picks the one shape that an event is checked against, so a wheel event without dx
 * fails, however well it would fit another shape.
 */
const inputSchema = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('mouse'),
    action: z.enum(['move', 'down', 'up']),
    x: place,
    y: place,
    button: z.enum(['left', 'middle', 'right']).optional(),
    clicks: z.int().min(1).max(3).optional(),
  }),
  z.object({ type: z.literal('wheel'), x: place, y: place, dx: scroll, dy: scroll }),
  z.object({
    type: z.literal('key'),
    key: z.string().min(1).max(16).refine(sendableKey, "That isn't a key."),
    ctrl: flag,
    alt: flag,
    shift: flag,
    meta: flag,
  }),
  z.object({ type: z.literal('text'), text: z.string().min(1).max(MAX_INPUT_TEXT), paste: flag }),
  z.object({ type: z.literal('nav'), action: z.enum(['back', 'forward', 'reload']) }),
]);
/**
 * Both sides check the same event and zod merges what they keep. The shapes above drop a document
 * field, and this second object brings it back for each kind of event.
 */
const inputEventSchema = inputSchema.and(z.object({ document: z.int().optional() }));

/**
 * Trimming comes before the length check, so an address of spaces fails. It needn't be a full URL:
 * example.com passes.
 */
const address = z.string().trim().min(1).max(2000);
export const openBody = z.object({ url: address, live: flag });
/**
 * Both fields may be missing, so an empty object gets through to chooseWebmail.
 */
export const choiceBody = z.object({ provider: z.enum(WEBMAIL_IDS).optional(), url: address.optional() });
/**
 * One event that doesn't fit fails the whole batch, and then none of it reaches the browser. An
 * empty batch fails too.
 */
export const inputBody = z.object({ events: z.array(inputEventSchema).min(1).max(MAX_INPUT_EVENTS) });

export function signInRoutes({ app, runtime, vorlOf }: RouteContext): void {
  const { websiteAccounts, signIns } = runtime;

  app.get('/api/vorls/:id/accounts', async (c) => c.json(await websiteAccounts.view(vorlOf(c).id)));

  app.post('/api/vorls/:id/accounts/open', async (c) => {
    const vorl = vorlOf(c);
    const { url, live } = await readJsonBody(c, openBody);
    return c.json(await websiteAccounts.open(vorl.id, url, live), 202);
  });

  // No vorl is named here: the approval's id is all that openForApproval gets.
  app.post('/api/approvals/:id/open', async (c) =>
    c.json(await websiteAccounts.openForApproval(c.req.param('id')), 202),
  );

  app.post('/api/vorls/:id/accounts/connect/:messageId', async (c) => {
    const vorl = vorlOf(c);
    const choice = await readJsonBody(c, choiceBody);
    return c.json(await signIns.chooseWebmail(vorl.id, c.req.param('messageId'), choice));
  });

  app.get('/api/vorls/:id/accounts/:handoffId/live', (c) =>
    liveStream(c, websiteAccounts.live(vorlOf(c).id, c.req.param('handoffId'))),
  );

  app.post('/api/vorls/:id/accounts/:handoffId/input', async (c) => {
    const vorl = vorlOf(c);
    const { events } = await readJsonBody(c, inputBody);
    // The 204 is sent after the input has been handled, so a client that waits for each answer
    // keeps its batches in order.
    await websiteAccounts.input(vorl.id, c.req.param('handoffId'), events);
    return c.body(null, 204);
  });

  app.post('/api/vorls/:id/accounts/:handoffId/done', async (c) => {
    await websiteAccounts.done(vorlOf(c).id, c.req.param('handoffId'));
    return c.json({ ok: true });
  });

  app.post('/api/vorls/:id/accounts/:handoffId/close', async (c) => {
    await websiteAccounts.close(vorlOf(c).id, c.req.param('handoffId'));
    return c.json({ ok: true });
  });

  app.delete('/api/vorls/:id/accounts/:site', async (c) => {
    const vorl = vorlOf(c);
    // Lower case comes first because the pattern below knows no capitals: Example.com is taken as
    // example.com.
    const site = c.req.param('site').toLowerCase();
    // One to 253 characters, starting with a letter or digit, then also dots and hyphens. A
    // scheme, port or path fails, since colons and slashes don't fit.
    if (!/^[a-z\d][a-z\d.-]{0,252}$/.test(site)) throw new HttpError("That isn't the name of a website.");
    return c.json({ ok: true, ...(await websiteAccounts.signOut(vorl.id, site)) });
  });

  // Without a site in the path, the vorl is signed out everywhere at once.
  app.delete('/api/vorls/:id/accounts', async (c) =>
    c.json({ ok: true, ...(await websiteAccounts.signOutAll(vorlOf(c).id)) }),
  );
}
