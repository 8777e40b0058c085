// What vorls can reach: files, the web, mail, WhatsApp, a computer of their own, and apps.

import { PluginManager } from '../../apps/plugin-manager.ts';
import { MailService } from '../../channels/mail/mail-service.ts';
import type { AttachmentStore } from '../../files/attachments.ts';
import { SharedFolders } from '../../files/folders/shared-folders.ts';
import type { BrowserPool } from '../../web/browser/browser-pool.ts';
import type { Computer } from '../../web/computers/computer.ts';
import type { DeviceFetch } from '../../web/fetching/open-address.ts';
import { Computers } from '../world/computers.ts';
import { MailUpkeep } from '../world/mail-upkeep.ts';
import { SignIns } from '../world/sign-ins.ts';
import { WebAccess } from '../world/web-access.ts';
import { WhatsAppOnDemand } from '../world/whatsapp-on-demand.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';

export interface WorldOptions {
  attachments?: AttachmentStore;
  /** Used only when it found a browser. */
  browser?: BrowserPool;
  /** How this device fetches from the web, where it can't be left to Kelvo. */
  deviceFetch?: DeviceFetch;
  /** A phone's vorls have no computers. */
  computerFactory?: (vorlId: string) => Computer;
}

export type World = ReturnType<typeof buildWorld>;

/**
 * Attachments and the browser can be missing, and are then null here, not undefined. The services
 * that take them have to cope with null.
 */
export function buildWorld(ground: Ground, { family }: Devices, options: WorldOptions) {
  const attachments = options.attachments ?? null;
  const sharedFolders = new SharedFolders(ground);
  const web = new WebAccess({ ...ground, family }, options.deviceFetch);
  // A pool that found no browser is treated as no pool at all: sign-ins, web mail and WhatsApp
  // then get null, so `available` need not be checked again.
  const browser = options.browser?.available ? options.browser : null;
  // Built before mail upkeep and WhatsApp on demand, which both use the same sign-ins.
  const signIns = new SignIns({ ...ground, family, pool: browser });
  const sites = { gmail: ground.config.webAddresses.gmail };
  // Null without a browser. MailService and MailUpkeep are given this same object, so they share
  // one pool and the same address for Gmail.
  const webMail = browser && { pool: browser, log: ground.log, sites };
  const mail = new MailService({ ...ground, webMail });
  const mailUpkeep = new MailUpkeep({ ...ground, mail, webMail, signIns });
  const whatsappOnDemand = new WhatsAppOnDemand({ ...ground, family, browser, signIns });
  // The factory is left undefined on a device whose vorls have no computers, and Computers is
  // built all the same.
  const computers = new Computers(ground, options.computerFactory);
  const plugins = new PluginManager({ ...ground, family });

  // Two parts are taken out of their owners so that they can join the services and be returned
  // under names of their own. They are the same instances, not copies.
  const { websiteAccounts } = signIns;
  const { whatsapp } = whatsappOnDemand;
  // Attachments and browser may be null in this call. Shared folders, web access, sign-ins and
  // WhatsApp on demand are not joined themselves.
  ground.services.join(attachments, browser, websiteAccounts, mail, mailUpkeep, whatsapp, computers, plugins);
  return {
    attachments,
    sharedFolders,
    web,
    browser,
    signIns,
    websiteAccounts,
    mail,
    mailUpkeep,
    whatsappOnDemand,
    whatsapp,
    computers,
    plugins,
  };
}
