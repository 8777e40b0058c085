// What a guardian's device does at the relay. Its owner may change or remove a link during any wait, so after each
// the link is read again.

import { DAY_MS } from '../../../foundation/clock.ts';
import { fromBase64url } from '../../sealed-box.ts';
import type { FamilyContext } from '../context.ts';
import { isWaitingForHello, type StoredLink } from '../links/links.ts';
import { applyReminderEvents } from '../reminders/guardian-reminders.ts';
import { type FamilyStatus, helloWay, linkSecret } from './messages.ts';

/** Unchanged it is sent too: a child who hears nothing for three weeks may leave. */
const PUSH_AGAIN_MS = 7 * DAY_MS;

export async function guardianRoad(context: FamilyContext, linkId: string): Promise<void> {
  await pickUpHello(context, linkId);
  // First, since what the child is under decides which version is new to it.
  await hearFromChild(context, linkId);
  await pushState(context, linkId);
}

export function isPushDue(context: FamilyContext, link: StoredLink): boolean {
  if (isWaitingForHello(link) || !link.policy) return false;
  const { pushedV = 0, pushedAt } = context.links.notes(link.id);
  return pushedV < newestVersion(context, link) || context.pace.hasPassed(PUSH_AGAIN_MS, pushedAt);
}

/**
 * A child under a version that this device never sent had it before this device was restored from a backup, and takes
 * only what is above it.
 */
function newestVersion({ links }: FamilyContext, { id, policy, status }: StoredLink): number {
  const { pushedV = 0 } = links.notes(id);
  const reported = status?.policyV ?? 0;
  return Math.max(policy?.v ?? 0, reported > pushedV ? reported + 1 : 0);
}

/** The first hello makes the link; whoever else has the code is never heard. */
async function pickUpHello(context: FamilyContext, linkId: string): Promise<void> {
  const { links, store, clock, pace } = context;
  const link = links.get(linkId);
  if (!link?.invite) return;
  const secret = links.open(link.invite);
  const { messages, place } = await context.receive(link, helloWay(linkId, secret));
  // The code was renewed or withdrawn meanwhile.
  if (links.get(linkId)?.invite !== link.invite) return;

  const hello = messages.find((message) => message.t === 'hello');
  store.transaction(() => {
    if (!hello) return links.readUpTo(link, place);
    links.setSecret(link, linkSecret(secret, fromBase64url(hello.part)));
    links.heardFrom(linkId, clock.now());
    links.note(linkId, { device: hello.name });
    pace.openChangeWindow();
    context.announce('family');
  });
}

async function pushState(context: FamilyContext, linkId: string): Promise<void> {
  const { links, reminders, clock } = context;
  const link = links.get(linkId);
  if (!link?.policy || !isPushDue(context, link)) return;
  const policy = { ...link.policy, v: newestVersion(context, link) };
  if (policy.v > link.policy.v) links.setState({ ...link, policy });
  await context.send(links.ways(link).writes, { t: 'state', policy, reminders: reminders.of(linkId) });
  links.note(linkId, { pushedV: policy.v, pushedAt: clock.now().getTime() });
  context.announce('family');
}

async function hearFromChild(context: FamilyContext, linkId: string): Promise<void> {
  const { links, store, clock } = context;
  const asked = links.get(linkId);
  if (!asked?.key) return;
  const { messages, place } = await context.receive(asked, links.ways(asked).reads);
  const link = links.get(linkId);
  if (!link) return;
  if (messages.some(({ t }) => t === 'bye')) return context.deleteLink(linkId);

  const status = messages
    .flatMap((message) => (message.t === 'status' ? message.status : []))
    .reduce(later, link.status);
  store.transaction(() => {
    links.readUpTo(link, place);
    if (!status || status === link.status) return;
    applyReminderEvents(context, linkId, status.reminders);
    links.setState({ ...link, status });
    links.heardFrom(linkId, clock.now());
    context.announce('family');
  });
}

/** A status that the relay hands out again is no news. */
const later = (known: FamilyStatus | null, heard: FamilyStatus) =>
  known && known.at >= heard.at ? known : heard;
