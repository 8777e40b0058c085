/*
 * Sets up file access for the runtime: one HostFiles, returned to the caller, and the tool
 * providers registered around it. The file tools are added in every case, while the tools for
 * leads and attachments need an attachment store and are left out when it is null.
 */
import { AttachmentToolProvider } from '../files/attachment-tools.ts';
import type { AttachmentStore } from '../files/attachments.ts';
import { FileToolProvider } from '../files/folders/file-tools.ts';
import { HostFiles, type HostFilesOptions } from '../files/host-files.ts';
import { LeadToolProvider } from '../files/leads/lead-tools.ts';
import type { ModelRouter } from '../models/router.ts';
import type { ToolRegistry } from '../tools/registry.ts';
import type { Services } from './services.ts';
import type { Computers } from './work/computers.ts';

export interface FilesOptions extends HostFilesOptions {
  attachments: AttachmentStore | null;
  computers: Computers;
  router: ModelRouter;
  registry: ToolRegistry;
  services: Services;
  withoutTools: string[];
}

/** Builds the shared folders, and gives vorls their tools for those, for attachments and for business lists. */
export function buildFiles(options: FilesOptions): HostFiles {
  const { store, attachments, computers, router, registry, services } = options;
  const hostFiles = new HostFiles(options);
  registry.addProvider(new FileToolProvider(hostFiles, options.withoutTools));
  if (attachments) {
    // Handed over as functions, so that brain and computer can be looked up at the moment of use.
    // A brain that doesn't say whether it has vision counts as having none.
    const sees = () => router.brain.vision === true;
    const computerFor = (vorlId: string) => computers.for(vorlId);
    registry.addProvider(services.join(new LeadToolProvider({ store, attachments })));
    registry.addProvider(new AttachmentToolProvider({ attachments, sees, computerFor }));
  }
  return hostFiles;
}
