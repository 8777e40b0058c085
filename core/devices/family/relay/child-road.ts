// What a child's device does at the relay: it hears the guardian's limits, and says how things are.

import { MINUTE_MS } from '../../../foundation/clock.ts';
import { firstChars } from '../../../foundation/text/text.ts';
import { FAMILY_NAME_LENGTH, MOST_CHILD_VORLS } from '../../../foundation/vocabulary/family.ts';
import type { FamilyContext } from '../context.ts';
import type { StoredLink } from '../links/links.ts';
import type { FamilyPolicy } from '../policy.ts';
import { replaceChildReminders } from '../reminders/child-reminders.ts';
import { type FamilyMessage, type FamilyStatus, LONGEST, MOST_COUNTED_VORLS } from './messages.ts';

/**
 * A poll of a child's link runs here in a fixed order: read the mailbox, apply what came, then
 * perhaps send a status. Reading may delete the link or replace its policy, so the sending half
 * fetches the link anew. The link's notes carry the memory from one status to the next: when it
 * went, what it said and its stamp. The cycle asks the same due check beforehand, as one reason to
 * go to the relay at all.
 */
const STATUS_AGAIN_MS = 30 * MINUTE_MS;
const STATUS_AT_MOST_EVERY_MS = MINUTE_MS;

export async function childRoad(context: FamilyContext, linkId: string, force: boolean): Promise<void> {
  await hearFromGuardian(context, linkId);
  await sendStatus(context, linkId, force);
}

/**
 * A status sent at 10:00 holds back a change made at 10:00:20 until 10:01, unless forced; from
 * 10:30 one is due even if nothing changed. A link that has never sent one is due at once.
 */
export function isStatusDue(context: FamilyContext, { id, policy }: StoredLink, force: boolean): boolean {
  if (!policy) return false;
  const { statusAt, statusSig } = context.links.notes(id);
  if (context.pace.hasPassed(STATUS_AGAIN_MS, statusAt)) return true;
  if (!force && !context.pace.hasPassed(STATUS_AT_MOST_EVERY_MS, statusAt)) return false;
  return JSON.stringify(howThingsAre(context, id, policy)) !== statusSig;
}

async function hearFromGuardian(context: FamilyContext, linkId: string): Promise<void> {
  const { links, store } = context;
  const asked = links.require(linkId);
  const { messages, place } = await context.receive(asked, links.ways(asked).reads);
  const link = links.get(linkId);
  // The child has left meanwhile, and may have joined again.
  if (link?.key !== asked.key) return;

  // By version, not by order: the relay could hand out an old one again.
  const states = messages.filter((message) => message.t === 'state');
  // Versions 3, 5 and 4 in one batch give 5; a batch without a state gives undefined.
  const newest = states.sort((one, other) => one.policy.v - other.policy.v).at(-1);
  store.transaction(() => {
    links.readUpTo(link, place);
    // A bye outranks any state in the same batch.
    if (messages.some(({ t }) => t === 'bye')) setFree(context, link);
    else if (newest) applyChildState(context, link, newest);
  });
}

function setFree(context: FamilyContext, { id, policy, peerName }: StoredLink): void {
  context.deleteLink(id);
  const [oldest] = context.store.listVorls();
  if (!oldest) return;
  const guardian = policy?.guardianName || peerName || 'Your parent';
  const text = `${guardian} stopped looking after your Vorls. They're all yours now.`;
  context.writing.postMessage({ vorlId: oldest.id, kind: 'notice', text });
}

function applyChildState(
  context: FamilyContext,
  link: StoredLink,
  { policy, reminders }: Extract<FamilyMessage, { t: 'state' }>,
): void {
  // Noted even when the version is old, since a guardian with nothing new still repeats its state
  // from time to time.
  context.links.heardFrom(link.id, context.clock.now());
  // An equal version changes nothing either, so reminders that come with it are dropped too.
  if (link.policy && policy.v <= link.policy.v) return;
  context.links.setState({ ...link, policy, peerName: policy.guardianName || link.peerName });
  replaceChildReminders(context, link.id, reminders);
  context.pace.openChangeWindow();
  context.announce('policy', 'family');
}

async function sendStatus(context: FamilyContext, linkId: string, force: boolean): Promise<void> {
  const { links, store, clock } = context;
  const link = links.get(linkId);
  if (!link?.policy || !isStatusDue(context, link, force)) return;

  // The guardian ignores a status that isn't later than the one it knows. If the last stamp was
  // 5000 and a clock set back now reads 3000, this one gets 5001.
  const statusStamp = Math.max(clock.now().getTime(), (links.notes(linkId).statusStamp ?? 0) + 1);
  links.note(linkId, { statusStamp });
  const facts = howThingsAre(context, linkId, link.policy);
  const status = {
    ...facts,
    at: new Date(statusStamp).toISOString(),
    lastActiveAt: store.lastOwnerMessageAt(),
  };
  await context.send(links.ways(link).writes, { t: 'status', status });
  // Reached only when the send succeeded, so a failed one isn't noted as told. The facts date from
  // before the wait, so a change made during it still differs from this signature.
  links.note(linkId, { statusAt: clock.now().getTime(), statusSig: JSON.stringify(facts) });
}

/** The part of a status whose change is worth a message. That the child has chatted again isn't. */
function howThingsAre(
  { store, links, owner, timeZone, appVersion }: FamilyContext,
  linkId: string,
  policy: FamilyPolicy,
): Omit<FamilyStatus, 'at' | 'lastActiveAt'> {
  const vorls = store.listVorls();
  return {
    childName: firstChars(owner?.displayName ?? policy.childName, FAMILY_NAME_LENGTH),
    timezone: firstChars(timeZone, LONGEST.timeZone),
    vorlCount: Math.min(vorls.length, MOST_COUNTED_VORLS),
    vorls: vorls.slice(0, MOST_CHILD_VORLS).map(({ id, name, look, status }) => ({
      id,
      name: firstChars(name, LONGEST.name),
      look,
      paused: status === 'paused',
    })),
    playMode: owner?.prefs.play === true && policy.allowPlay,
    appVersion,
    policyV: policy.v,
    reminders: links.notes(linkId).events ?? [],
  };
}
