/*
 * Registers the routes a guardian uses to invite a child, change or remove what is set for them
 * and plan reminders, and the one a device uses to join with a code. The schemas check the shape
 * of each body; `runtime.family` does the work and its result is the answer. The path's `:id`
 * picks the family entry, and `:rid` a reminder within it.
 */
import { z } from 'zod';
import { AGE_BANDS, instantSchema, nameSchema, policySchema } from '../../core/devices/family/policy.ts';
import { CLOCK_TIME } from '../../core/foundation/text/local-time.ts';
import { queryOf, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

const time = z.string().regex(CLOCK_TIME, 'Pick a time, like 16:00.');

/**
 * A change to a policy, with any field left out. `v` and `updatedAt` aren't among the fields a
 * caller may send. For `quietHours`, null is a value of its own and differs from leaving it out.
 */
export const familyPolicySchema = policySchema
  .omit({ v: true, updatedAt: true })
  .extend({ quietHours: z.object({ start: time, end: time }).nullable() })
  .partial();

/**
 * `kind` decides which other fields are needed: a moment for 'once', a clock time for 'daily', and
 * days from 1 to 7 with a time for 'weekly'. The closing sentence answers an unknown kind; a bad
 * time keeps its own message.
 */
const reminderScheduleSchema = z.discriminatedUnion(
  'kind',
  [
    z.object({ kind: z.literal('once'), at: instantSchema }),
    z.object({ kind: z.literal('daily'), time }),
    z.object({ kind: z.literal('weekly'), days: z.array(z.int().min(1).max(7)).max(7), time }),
  ],
  'When should it remind?',
);

export const inviteBody = z.object({
  childName: nameSchema,
  ageBand: z.enum(AGE_BANDS),
  guardianName: nameSchema.optional(),
});
export const joinBody = z.object({ code: z.string().max(2000) });
export const reminderBody = z.object({
  text: z.string().max(400),
  schedule: reminderScheduleSchema,
  vorlId: z.string().max(64).nullish(),
});
/**
 * `status` exists only for changes, so a new reminder can't be sent as paused. As everything is
 * optional here, `{ status: 'paused' }` is enough to pause one.
 */
export const reminderChangeBody = reminderBody.extend({ status: z.enum(['active', 'paused']) }).partial();

export function familyRoutes({ app, runtime }: RouteContext): void {
  const { family } = runtime;

  /** What a guardian allows on this device. */
  app.get('/api/limits', (c) => c.json(runtime.vorls.limits()));

  app.get('/api/family', (c) => c.json(family.view()));
  app.post('/api/family/refresh', async (c) => {
    // A problem that `tick` reports is sent beside the view with a normal status, so the caller
    // can show both.
    const { problem } = await family.tick({ force: true });
    return c.json({ ...family.view(), problem });
  });

  app.post('/api/family/invite', async (c) => c.json(family.invite(await readJsonBody(c, inviteBody))));
  app.post('/api/family/:id/invite', (c) => c.json(family.renewInvite(c.req.param('id'))));
  app.post('/api/family/join', async (c) => {
    const { code } = await readJsonBody(c, joinBody);
    return c.json(await family.join(code));
  });
  app.patch('/api/family/:id', async (c) => {
    const change = await readJsonBody(c, familyPolicySchema);
    return c.json(family.updatePolicy(c.req.param('id'), change));
  });
  app.delete('/api/family/:id', async (c) => {
    // Only exactly `force=1` forces the removal; `force=true` or a missing value doesn't.
    await family.remove(c.req.param('id'), { force: queryOf(c, 'force') === '1' });
    return c.json(family.view());
  });

  app.post('/api/family/:id/reminders', async (c) => {
    const reminder = await readJsonBody(c, reminderBody);
    return c.json(family.addReminder(c.req.param('id'), reminder));
  });
  app.patch('/api/family/:id/reminders/:rid', async (c) => {
    const change = await readJsonBody(c, reminderChangeBody);
    return c.json(family.updateReminder(c.req.param('id'), c.req.param('rid'), change));
  });
  app.delete('/api/family/:id/reminders/:rid', (c) =>
    c.json(family.removeReminder(c.req.param('id'), c.req.param('rid'))),
  );
}
