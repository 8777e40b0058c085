// Standing orders: what vorls do without being asked again.

import { InboxService } from '../../channels/inbox/inbox-service.ts';
import { mailInbox } from '../../channels/mail/mail-inbox.ts';
import { InboxWatch } from '../standing/inbox-watch.ts';
import { Research } from '../standing/research.ts';
import { Routines } from '../standing/routines.ts';
import { Triggers } from '../standing/triggers.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { Thinking } from './thinking.ts';
import type { Work } from './work.ts';
import type { World } from './world.ts';

export type Standing = ReturnType<typeof buildStanding>;

/**
 * Takes finished parts as arguments, so devices, world, thinking and work must be built before it.
 */
export function buildStanding(
  ground: Ground,
  { sync, account, family }: Devices,
  { mail, whatsappOnDemand }: World,
  { learning }: Thinking,
  { projects }: Work,
) {
  const routines = new Routines({ ...ground, sync, account, projects });
  const triggers = new Triggers({ ...ground, projects });
  const research = new Research({ ...ground, family, account, projects });
  const inbox = new InboxService({ ...ground, family, projects, learning });
  // Mail is wrapped as a provider, while WhatsApp on demand is passed as it is. Both are added
  // before InboxWatch gets the inbox, so the watch starts with a filled one.
  inbox.addProvider(mailInbox(mail));
  inbox.addProvider(whatsappOnDemand);
  const inboxWatch = new InboxWatch({ ...ground, inbox, learning });

  // The inbox itself does not join, nor do routines, triggers and research. Whoever calls this has
  // to keep them from the returned object.
  ground.services.join(inboxWatch);
  return { routines, triggers, research, inbox, inboxWatch };
}
