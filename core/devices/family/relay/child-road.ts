// What a child's device does at the relay: it hears the guardian's limits, and says how things are.

import { MINUTE_MS } from '../../../foundation/clock.ts';
import { firstChars } from '../../../foundation/text/text.ts';
import { FAMILY_NAME_LENGTH, MOST_CHILD_VORLS } from '../../../foundation/vocabulary/family.ts';
import type { FamilyGround } from '../ground.ts';
import type { StoredLink } from '../links/links.ts';
import type { FamilyPolicy } from '../policy.ts';
import { replaceChildReminders } from '../reminders/child-reminders.ts';
import { type FamilyMessage, type FamilyStatus, LONGEST, MOST_COUNTED_VORLS } from './messages.ts';

const STATUS_AGAIN_MS = 30 * MINUTE_MS;
const STATUS_AT_MOST_EVERY_MS = MINUTE_MS;

export async function childRoad(ground: FamilyGround, linkId: string, force: boolean): Promise<void> {
  await hearFromGuardian(ground, linkId);
  await sendStatus(ground, linkId, force);
}

export function isStatusDue(ground: FamilyGround, { id, policy }: StoredLink, force: boolean): boolean {
  if (!policy) return false;
  const { statusAt, statusSig } = ground.links.notes(id);
  if (ground.pace.hasPassed(STATUS_AGAIN_MS, statusAt)) return true;
  if (!force && !ground.pace.hasPassed(STATUS_AT_MOST_EVERY_MS, statusAt)) return false;
  return JSON.stringify(howThingsAre(ground, id, policy)) !== statusSig;
}

async function hearFromGuardian(ground: FamilyGround, linkId: string): Promise<void> {
  const { links, store } = ground;
  const asked = links.require(linkId);
  const { messages, place } = await ground.receive(asked, links.ways(asked).reads);
  const link = links.get(linkId);
  // The child has left meanwhile, and may have joined again.
  if (link?.key !== asked.key) return;

  // By version, not by order: the relay could hand out an old one again.
  const states = messages.filter((message) => message.t === 'state');
  const newest = states.sort((one, other) => one.policy.v - other.policy.v).at(-1);
  store.db.transaction(() => {
    links.readUpTo(link, place);
    if (messages.some(({ t }) => t === 'bye')) setFree(ground, link);
    else if (newest) applyChildState(ground, link, newest);
  });
}

function setFree(ground: FamilyGround, { id, policy, peerName }: StoredLink): void {
  ground.deleteLink(id);
  const [oldest] = ground.store.listVorls();
  if (!oldest) return;
  const guardian = policy?.guardianName || peerName || 'Your parent';
  const text = `${guardian} stopped looking after your Vorls. They're all yours now.`;
  ground.writing.postMessage({ vorlId: oldest.id, kind: 'notice', text });
}

function applyChildState(
  ground: FamilyGround,
  link: StoredLink,
  { policy, reminders }: Extract<FamilyMessage, { t: 'state' }>,
): void {
  ground.links.heardFrom(link.id, ground.clock.now());
  if (link.policy && policy.v <= link.policy.v) return;
  ground.links.setState({ ...link, policy, peerName: policy.guardianName || link.peerName });
  replaceChildReminders(ground, link.id, reminders);
  ground.pace.openChangeWindow();
  ground.announce('policy', 'family');
}

async function sendStatus(ground: FamilyGround, linkId: string, force: boolean): Promise<void> {
  const { links, store, clock } = ground;
  const link = links.get(linkId);
  if (!link?.policy || !isStatusDue(ground, link, force)) return;

  const statusStamp = Math.max(clock.now().getTime(), (links.notes(linkId).statusStamp ?? 0) + 1);
  links.note(linkId, { statusStamp });
  const facts = howThingsAre(ground, linkId, link.policy);
  const status = {
    ...facts,
    at: new Date(statusStamp).toISOString(),
    lastActiveAt: store.lastOwnerMessageAt(),
  };
  await ground.send(links.ways(link).writes, { t: 'status', status });
  links.note(linkId, { statusAt: clock.now().getTime(), statusSig: JSON.stringify(facts) });
}

/** The part of a status whose change is worth a message. That the child has chatted again isn't. */
function howThingsAre(
  { store, links, owner, timeZone, appVersion }: FamilyGround,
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
