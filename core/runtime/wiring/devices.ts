// The owner's other devices, their family, and what they earn by playing.

import type { FamilyDeviceOptions } from '../../devices/family/context.ts';
import { FamilyService } from '../../devices/family/service.ts';
import { PlayService } from '../../play/play-service.ts';
import { RelationshipService } from '../../play/relationship-service.ts';
import { ShopService } from '../../play/shop-service.ts';
import { type AccountOptions, keepInStep } from '../devices/sync-and-account.ts';
import type { Ground } from './ground.ts';

export type DevicesOptions = AccountOptions & FamilyDeviceOptions;

export type Devices = ReturnType<typeof buildDevices>;

/**
 * The family is built first because sync, play, shop and relationship are all handed it; the shop
 * also needs play.
 */
export function buildDevices(ground: Ground, options: DevicesOptions) {
  const { later } = ground;
  // `relationship` is declared further down, so calling this before that line has run throws a
  // ReferenceError. FamilyService may keep the function while it is constructed, but must not call
  // it then.
  const lastActiveAt = (): string | null => relationship.lastActiveAt();
  const family = new FamilyService({ ...ground, lastActiveAt }, options);
  const { sync, account } = keepInStep(
    {
      ...ground,
      family,
      // These four callbacks ask `later()` each time they are called. Reading the services here
      // instead would ask for removal, groups and projects before they are built.
      forgetVorl: (vorlId) => later().removal.forget(vorlId),
      forgetGroup: (groupId) => later().groups.forget(groupId),
      projectChanged: (task) => later().projects.letGoIfEnded(task),
      vorlChanged: (vorl) => later().projects.interruptIfPaused(vorl),
    },
    options,
  );
  const play = new PlayService({ ...ground, family });
  const shop = new ShopService({ ...ground, family, play });
  const relationship = new RelationshipService({ ...ground, family });

  ground.services.join(account, family);
  return { sync, account, family, play, shop, relationship };
}
