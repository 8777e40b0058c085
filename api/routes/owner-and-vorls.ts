// The owner, their vorls and the list of chats.

import { z } from 'zod';
import { isBeingDeleted } from '../../core/foundation/storage/delete-in-slices.ts';
import { OPEN_STATUSES } from '../../core/foundation/vocabulary/project-statuses.ts';
import type { Owner } from '../../core/foundation/vocabulary/records.ts';
import { countryFromText } from '../../core/foundation/vocabulary/region.ts';
import { VORL_VOICES } from '../../core/foundation/vocabulary/voices.ts';
import { chatSummary } from '../chat-summary.ts';
import { HttpError, queryOf, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import {
  instructionsSchema,
  lookSchema,
  newVorlSchema,
  onboardingSchema,
  proactiveSchema,
  regionSchema,
  responsibilitiesSchema,
  toneSchema,
} from '../schemas.ts';

const MOST_VORLS = 20;

export const vorlChange = z
  .object({
    name: z.string().min(1).max(40),
    look: lookSchema,
    tone: toneSchema,
    instructions: instructionsSchema,
    responsibilities: responsibilitiesSchema,
    bio: z.string().max(280),
    proactive: proactiveSchema,
    boost: z.boolean(),
    /** "" leaves the choice to Kelvo. */
    voice: z.enum(['', ...VORL_VOICES.map(({ id }) => id)]),
  })
  .partial();
export type VorlChange = z.input<typeof vorlChange>;

export function ownerAndVorlRoutes({ app, runtime, vorlOf }: RouteContext): void {
  const { store } = runtime;
  const theOwner = (): Owner | undefined => store.listOwners()[0];
  const vorlsOf = (owner?: Owner) =>
    owner ? store.listVorls(owner.id).filter(({ id }) => !isBeingDeleted(store, id)) : [];

  app.get('/api/state', (c) => {
    const owner = theOwner();
    const { sync, account } = runtime;
    const hasSource = account.signedIn || sync.peers('computer').length > 0;
    return c.json({
      owner: owner ?? null,
      vorls: vorlsOf(owner),
      awaitsVorls: (sync.awaitsVorls && hasSource) || undefined,
    });
  });

  app.post('/api/onboard', async (c) => {
    const body = await readJsonBody(c, onboardingSchema);
    const owner = theOwner();
    if (!owner) return c.json(runtime.owners.onboard(body), 201);
    if (vorlsOf(owner).length > 0) throw new HttpError('You already have a vorl.', 409);
    return c.json({ owner, vorl: runtime.vorls.create(owner.id, body) }, 201);
  });

  app.patch('/api/owner', async (c) => {
    const { country, ...change } = await readJsonBody(c, regionSchema);
    const owner = theOwner();
    if (!owner) throw new HttpError('Set up your first vorl first.', 404);
    const code = country && countryFromText(country);
    if (country != null && !code) throw new HttpError("That isn't a country I know.");
    return c.json({ owner: runtime.owners.setRegion(owner.id, { ...change, country: code }) });
  });

  app.get('/api/chats', (c) => c.json(vorlsOf(theOwner()).map((vorl) => chatSummary(runtime, vorl))));

  app.post('/api/vorls', async (c) => {
    const owner = theOwner();
    if (!owner) throw new HttpError('Set yourself up first.', 409);
    if (vorlsOf(owner).length >= MOST_VORLS) throw new HttpError("That's plenty of vorls!", 409);
    return c.json(runtime.vorls.create(owner.id, await readJsonBody(c, newVorlSchema)), 201);
  });

  app.get('/api/vorls/:id', (c) => {
    const vorl = vorlOf(c);
    const open = store.tasksWithStatus(OPEN_STATUSES).filter(({ vorlId }) => vorlId === vorl.id);
    return c.json({
      vorl,
      owner: store.getOwner(vorl.ownerId),
      counts: {
        pendingApprovals: store.listApprovals(vorl.id, 'pending').length,
        openTasks: open.length,
        running: open.filter(({ status }) => status === 'running').length,
      },
      thinking: runtime.conversations.isThinking(vorl.id),
    });
  });

  app.patch('/api/vorls/:id', async (c) => {
    const { id } = vorlOf(c);
    return c.json(runtime.vorls.update(id, await readJsonBody(c, vorlChange)));
  });

  app.delete('/api/vorls/:id', async (c) => {
    await runtime.removal.begin(vorlOf(c).id);
    return c.json({ ok: true });
  });

  app.post('/api/vorls/:id/read', (c) => {
    const vorl = vorlOf(c);
    runtime.writing.markRead(vorl.id);
    return c.json(chatSummary(runtime, vorl));
  });

  app.post('/api/vorls/:id/warm', (c) => {
    runtime.upkeep.warm(vorlOf(c).id, { call: queryOf(c, 'call') === '1' });
    return c.body(null, 204);
  });

  app.post('/api/vorls/:id/introduce', (c) => {
    runtime.conversations.introduce(vorlOf(c).id);
    return c.json({ ok: true }, 202);
  });

  app.post('/api/vorls/:id/calls', (c) => c.json(runtime.calls.open(vorlOf(c).id), 201));
  app.post('/api/vorls/:id/calls/:callId/end', (c) =>
    c.json(runtime.calls.end(vorlOf(c).id, c.req.param('callId'))),
  );
  app.get('/api/vorls/:id/calls/:callId/line', async (c) => {
    await runtime.calls.hold(vorlOf(c).id, c.req.param('callId'), c.req.raw.signal);
    return c.body(null, 204);
  });
  app.post('/api/vorls/:id/interrupt', (c) =>
    c.json({ interrupted: runtime.conversations.interrupt(vorlOf(c).id) }),
  );
  app.post('/api/vorls/:id/pause', (c) => c.json(runtime.vorls.pause(vorlOf(c).id)));
  app.post('/api/vorls/:id/resume', (c) => c.json(runtime.vorls.resume(vorlOf(c).id)));
}
