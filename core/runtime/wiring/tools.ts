// Every tool that a vorl can be offered: first those it always has, then those that come and go.

import { installTool } from '../../apps/install-tool.ts';
import { mailProvider } from '../../channels/mail/tools/mail-provider.ts';
import { AttachmentToolProvider } from '../../files/attachment-tools.ts';
import { DocumentToolProvider } from '../../files/documents/document-tools.ts';
import { FileToolProvider } from '../../files/folders/file-tools.ts';
import { LeadToolProvider } from '../../files/leads/lead-tools.ts';
import type { Tool } from '../../tools/tool.ts';
import { browserTools } from '../../web/browser/browser-tools.ts';
import { BUILTIN_TOOLS, toolGate } from '../built-in-tools/catalogue.ts';
import { vorlProvider } from '../talk/relay-tool.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { Talk } from './talk.ts';
import type { Thinking } from './thinking.ts';
import type { World } from './world.ts';

export interface ToolsOptions {
  /** Names of built-in tools to leave out. */
  withoutTools?: string[];
  extraTools?: Tool[];
}

/**
 * Fills the registry that thinking made and work already holds, so it returns nothing. It needs
 * the relay, and therefore runs after the talk part is built.
 */
export function offerTools(
  { config, store, router, vault, writing, background, services }: Ground,
  { sync, family }: Devices,
  { attachments, sharedFolders, browser, mail, whatsappOnDemand, computers, plugins }: World,
  { registry, shortMode }: Thinking,
  { relay }: Talk,
  { withoutTools = [], extraTools = [] }: ToolsOptions,
): void {
  // A function, so that a change of brain is noticed at the next call. A brain that doesn't state
  // its vision counts as one that can't see.
  const sees = () => router.brain.vision === true;
  const holdsLittle = () => shortMode.short;
  // Null where there are no attachments. The lead tools are then left out of the providers below,
  // and the join at the end gets null.
  const leads = attachments && new LeadToolProvider({ store, attachments });

  // `withoutTools` filters the built-in tools here and is handed to the file tools too, but it
  // does not touch browser tools or `extraTools`. The vault's values are read per vorl when
  // installTool asks for them, not now.
  const tools = [
    ...BUILTIN_TOOLS.filter(({ name }) => !withoutTools.includes(name)),
    ...(browser ? browserTools(browser, vault) : []),
    installTool(plugins, (vorlId) => vault.values(vorlId)),
    ...extraTools,
  ];
  const providers = [
    whatsappOnDemand,
    mailProvider(mail, { store, writing }),
    plugins,
    vorlProvider(relay),
    new FileToolProvider(sharedFolders, withoutTools),
    leads,
    attachments &&
      new AttachmentToolProvider({ attachments, dataDir: config.dataDir, sees, holdsLittle, computers }),
    new DocumentToolProvider(store),
  ];

  // Single tools are registered before the providers, in the order of the list above.
  for (const tool of tools) registry.register(tool);
  // Skips the entries that are null for want of attachments.
  for (const provider of providers) if (provider) registry.addProvider(provider);
  // The condition is a function because sync can be switched on or off while Kelvo runs. With
  // `background` false and sync enabled it gives true; with both off it gives false.
  registry.setGate(toolGate(family, () => background || sync.enabled));
  services.join(leads);
}
