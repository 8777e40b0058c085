// How a link begins and ends.

import { DAY_MS } from '../../../foundation/clock.ts';
import { randomBytes } from '../../../foundation/crypto.ts';
import { fromBase64url, KEY_BYTES, toBase64url } from '../../sealed-box.ts';
import type { FamilyContext } from '../context.ts';
import { AGE_BANDS, type AgeBand, cleanFamilyName, defaultPolicy, FamilyError } from '../policy.ts';
import { helloWay, linkSecret } from '../relay/messages.ts';
import { parseFamilyCode } from './family-code.ts';
import { isWaitingForHello, newFamilyId, type StoredLink } from './links.ts';

const INVITE_TTL_MS = 2 * DAY_MS;
/**
 * The text in `remove` also says three weeks, so both have to change together.
 */
const MAY_LEAVE_AFTER_MS = 21 * DAY_MS;

export interface Invitation {
  childName: string;
  ageBand: AgeBand;
  /** The owner's own name when left out. */
  guardianName?: string;
}

/** Answers the new link's id. */
export function invite(context: FamilyContext, { ageBand, ...names }: Invitation): string {
  const { links, store, clock, owner } = context;
  requireNoGuardian(context);
  const childName = cleanFamilyName(names.childName);
  if (!childName) throw new FamilyError("What's your child's name?");
  if (!AGE_BANDS.includes(ageBand)) throw new FamilyError('How old is your child?');
  // Three steps: the name given, else the owner's, else `A parent`. The inner call cleans the
  // owner's name, since a fallback is returned as it is.
  const guardianName = cleanFamilyName(names.guardianName, cleanFamilyName(owner?.displayName, 'A parent'));

  const id = newFamilyId('fam');
  const now = clock.now();
  // One transaction, so no link is left without its policy or invitation. The row comes first
  // because the other two steps only update it.
  store.transaction(() => {
    links.add(
      { id, role: 'guardian', peerName: childName, createdAt: now.toISOString() },
      { relay: links.relay },
    );
    links.setState({
      ...links.require(id),
      policy: defaultPolicy({ ageBand, childName, guardianName }, now),
    });
    renewInvite(context, id);
  });
  return id;
}

/**
 * Also makes the first invitation. The new secret has another mailbox, so a code shown earlier no
 * longer reaches this device.
 */
export function renewInvite({ links, clock }: FamilyContext, linkId: string): void {
  if (!isWaitingForHello(links.require(linkId)))
    throw new FamilyError('That invitation has already been used.', 409);
  const expiresAt = new Date(clock.now().getTime() + INVITE_TTL_MS).toISOString();
  links.setInvitation(linkId, randomBytes(KEY_BYTES), expiresAt);
}

/** Says hello to the guardian and answers the link's id. When the relay doesn't take it, nothing is stored. */
export async function join(context: FamilyContext, code: string): Promise<string> {
  const { links, store, clock, deviceName, appVersion } = context;
  const { linkId: id, secret, relay, guardianName, expiresAt } = parseFamilyCode(code);
  if (Date.parse(expiresAt) < clock.now().getTime())
    throw new FamilyError(`That code has run out. Ask ${guardianName || 'your parent'} to show a new one.`);
  requireNoLinks(context);

  const inviteSecret = fromBase64url(secret);
  const part = randomBytes(KEY_BYTES);
  const hello = { t: 'hello', name: deviceName, part: toBase64url(part), protocol: 1, appVersion } as const;
  // The relay is passed because no link is stored yet: `send` would otherwise fall back on this
  // device's own.
  await context.send(helloWay(id, inviteSecret), hello, relay);

  // Another join may have finished during the send, and a child's device holds at most one link.
  // From here on nothing waits, so the answer still holds when the link is written.
  requireNoLinks(context);
  const link = { id, role: 'child', peerName: guardianName, createdAt: clock.now().toISOString() } as const;
  store.transaction(() => {
    links.add(link, { relay });
    links.setSecret(link, linkSecret(inviteSecret, part));
  });
  return id;
}

/** A guardian's link stays when the child can't be told, unless forced: the child's limits would outlive it. */
export async function remove(context: FamilyContext, linkId: string, force: boolean): Promise<void> {
  const link = context.links.require(linkId);
  const isChild = link.role === 'child';
  if (isChild && !canLeave(link, context.clock.now())) {
    throw new FamilyError(
      `${link.policy?.guardianName || 'your parent'} looks after your Vorls. Ask them to remove the link. (If they can't, you'll be able to leave once they've been out of touch for three weeks.)`,
      403,
    );
  }
  try {
    // Without a key there is no mailbox to write to, as while an invitation waits.
    if (link.key) await context.send(context.links.ways(link).writes, { t: 'bye' });
  } catch (error) {
    // A child who may leave goes even if the guardian can't be told.
    if (!isChild && !force) throw error;
  }
  context.deleteLink(linkId);
}

/** Joining can always be given up; a guardian only when they have been out of touch for long. */
export function canLeave({ role, policy, lastSeenAt, createdAt }: StoredLink, now: Date): boolean {
  if (role !== 'child') return false;
  // Without a policy there is nothing to wait out. Silence counts from the last contact, or from
  // joining if there was none: heard on day 20, the child may leave on day 41, not on day 40.
  return !policy || now.getTime() - Date.parse(lastSeenAt ?? createdAt) >= MAY_LEAVE_AFTER_MS;
}

/**
 * Links to other children are no hindrance. The policy is checked first because a child's link
 * that has one would also match the second test, which says the device is still joining.
 */
function requireNoGuardian({ links }: FamilyContext): void {
  const cant = "so it can't manage other people's Vorls.";
  const policy = links.policyInForce();
  if (policy)
    throw new FamilyError(
      `${policy.guardianName || 'A parent'} looks after this device's Vorls, ${cant}`,
      403,
    );
  if (links.all().some(({ role }) => role === 'child'))
    throw new FamilyError(`This device is joining a family, ${cant}`, 409);
}

/**
 * `links.all()` includes limits synced from the child's other device, so these block a join as
 * well. A link that still waits does too.
 */
function requireNoLinks({ links }: FamilyContext): void {
  const roles = links.all().map(({ role }) => role);
  if (roles.includes('guardian')) {
    throw new FamilyError(
      "This device looks after other people's Vorls, so it can't also be looked after. Use the child's own device.",
      409,
    );
  }
  if (roles.includes('child'))
    throw new FamilyError(
      'This device is already linked to a parent. They can remove the link on their side.',
      409,
    );
}
