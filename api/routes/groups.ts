// Chats of several vorls with their owner.

import type { Context } from 'hono';
import { z } from 'zod';
import { GROUP_REPLY_MODES } from '../../core/foundation/vocabulary/group-names.ts';
import { LONGEST_MESSAGE } from '../../core/foundation/vocabulary/message-data.ts';
import type { Group } from '../../core/foundation/vocabulary/records.ts';
import { found, HttpError, readJsonBody, readPaging } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import { pastedParts } from './messages.ts';

/**
 * Shared by creating and changing a group; in both, the name may be left out.
 */
const name = z.string().max(80).optional();
/**
 * The limit of six counts the ids as sent, before repeated ones are merged: seven entries fail
 * even if two are the same.
 */
export const newGroup = z.object({ name, vorlIds: z.array(z.string().max(80)).max(6) });
export const groupChange = z.object({ name, replyMode: z.enum(GROUP_REPLY_MODES).optional() });
export const newMember = z.object({ vorlId: z.string().min(1).max(80) });
export const newMessage = z.object({
  text: z.string().min(1).max(LONGEST_MESSAGE),
  replyTo: z.string().max(80).nullish(),
  pasted: pastedParts,
});

export function groupRoutes({ app, runtime, events }: RouteContext): void {
  const { store, groups } = runtime;
  // Looked up on each call, not once at registration, because an owner may be set up after the
  // routes are. Undefined until then.
  const ownerId = () => store.listOwners()[0]?.id;

  // Another owner's group gets the same 404 as one that doesn't exist. If there is neither a group
  // nor an owner, the two undefined ids match, but the value passed on is then undefined and
  // `found` still refuses it.
  function groupOf(c: Context): Group {
    const group = store.getGroup(c.req.param('id') ?? '');
    return found(group?.ownerId === ownerId() ? group : null, 'Group not found.');
  }

  // Read afresh after a change, so the answer shows the group as it now stands.
  const summaryOf = (groupId: string) => found(groups.summary(groupId), 'Group not found.');

  app.get('/api/groups', (c) => {
    const owner = ownerId();
    // Before there is an owner, listing gives an empty list, while creating a group is refused
    // with 409.
    return c.json(owner ? groups.summaries(owner) : []);
  });

  app.post('/api/groups', async (c) => {
    const owner = ownerId();
    if (!owner) throw new HttpError('Set yourself up first.', 409);
    const { vorlIds, name } = await readJsonBody(c, newGroup);
    return c.json(summaryOf(groups.create(owner, vorlIds, name).id), 201);
  });

  app.get('/api/groups/:id', (c) => c.json(summaryOf(groupOf(c).id)));

  app.patch('/api/groups/:id', async (c) => {
    // The group is checked before the body is read, so an unknown group is a 404 whatever was
    // sent. The other routes that take a body for a group keep this order.
    const { id } = groupOf(c);
    const { name, replyMode } = await readJsonBody(c, groupChange);
    // A field that was left out arrives here as undefined.
    groups.update(id, name, replyMode);
    return c.json(summaryOf(id));
  });

  app.delete('/api/groups/:id', async (c) => {
    await groups.delete(groupOf(c).id);
    return c.json({ ok: true });
  });

  app.post('/api/groups/:id/members', async (c) => {
    const { id } = groupOf(c);
    const { vorlId } = await readJsonBody(c, newMember);
    groups.addMember(id, vorlId);
    return c.json(summaryOf(id));
  });

  app.delete('/api/groups/:id/members/:vorlId', (c) => {
    const { id } = groupOf(c);
    groups.removeMember(id, c.req.param('vorlId'));
    return c.json(summaryOf(id));
  });

  // Messages, interrupting and events all take the group's id where a conversation is meant. Going
  // through `groupOf` first keeps them to the owner's own groups.
  app.get('/api/groups/:id/messages', (c) => c.json(store.listMessages(groupOf(c).id, readPaging(c))));

  app.post('/api/groups/:id/messages', async (c) => {
    const { id } = groupOf(c);
    const { text, replyTo, pasted } = await readJsonBody(c, newMessage);
    // `replyTo` may be missing or null in the body; both are passed on as null.
    return c.json(runtime.groups.send(id, text, replyTo ?? null, pasted), 201);
  });

  // Answers with what `interrupt` returned, so the caller learns the outcome and not just that the
  // request arrived.
  app.post('/api/groups/:id/interrupt', (c) =>
    c.json({ interrupted: runtime.conversations.interrupt(groupOf(c).id) }),
  );
  app.post('/api/groups/:id/read', (c) => c.json(groups.markRead(groupOf(c).id)));
  app.get('/api/groups/:id/events', (c) => events(c, groupOf(c).id));
}
