import { toBase64url } from '../../sealed-box.ts';
import type { FamilyContext } from '../context.ts';
import type { FamilyReminder } from '../relay/messages.ts';
import { encodeFamilyCode } from './family-code.ts';
import { canLeave } from './linking.ts';
import { isInvitationOpen, type Links, type StoredLink } from './links.ts';

/** A link as the screens show it. */
export interface FamilyLink
  extends Pick<StoredLink, 'id' | 'role' | 'peerName' | 'lastSeenAt' | 'policy' | 'status'> {
  /** What the child's device is called. */
  deviceName: string | null;
  state: 'waiting' | 'active';
  /** Null once it is used or has run out. */
  invite: { code: string; expiresAt: string } | null;
  /** Whether the child's device is under the newest policy. */
  policyApplied: boolean;
  canLeave: boolean;
  reminders: FamilyReminder[];
}

export interface FamilyView {
  links: FamilyLink[];
  relay: { url: string };
  /** Why nobody can begin a family here, in a sentence. Another's can still be joined. */
  missing: string | null;
}

export function linkView(context: FamilyContext, link: StoredLink): FamilyLink {
  const { id, role, peerName, lastSeenAt, policy, status } = link;
  const isChild = role === 'child';
  return {
    id,
    role,
    peerName,
    deviceName: context.links.notes(id).device ?? null,
    state: (isChild ? policy : link.key) ? 'active' : 'waiting',
    invite: openInvitation(context, link),
    lastSeenAt,
    status,
    policy,
    policyApplied: policy !== null && (isChild || status?.policyV === policy.v),
    canLeave: canLeave(link, context.clock.now()),
    reminders: context.reminders.of(id),
  };
}

function openInvitation({ links, clock }: FamilyContext, link: StoredLink): FamilyLink['invite'] {
  const { id, invite, inviteExpiresAt: expiresAt, peerName, policy } = link;
  if (!invite || !expiresAt || !isInvitationOpen(link, clock.now())) return null;
  const secret = secretIn(links, invite);
  if (!secret) return null;
  const code = encodeFamilyCode({
    relay: links.notes(id).relay,
    linkId: id,
    secret,
    guardianName: policy?.guardianName ?? '',
    childName: peerName,
    expiresAt,
  });
  return { code, expiresAt };
}

/** Null when the vault's key was lost: the guardian is then offered a new code, as for one that has run out. */
function secretIn(links: Links, invite: string): string | null {
  try {
    return toBase64url(links.open(invite));
  } catch {
    return null;
  }
}
