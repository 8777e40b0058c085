/*
 * Gives the tools of every vorl one typed set of services, a time zone and a way to be defined.
 * `RuntimeServices` adds to what `WebServices` and `DocumentServices` bring, and the `store` that
 * `timezoneFor` reads comes from those two. An owner who isn't found gives undefined, so
 * `timezoneOrUtc` settles the zone and callers get a string either way.
 */
import type { MemoryService } from '../../brains/memory/memory-service.ts';
import type { MailService } from '../../channels/mail/mail-service.ts';
import type { DocumentServices } from '../../files/documents/document-tools.ts';
import type { DescribeContext, ToolMaker } from '../../tools/tool.ts';
import { defineTool } from '../../tools/tool.ts';
import type { WebsiteAccounts } from '../../web/browser/sign-in/website-accounts.ts';
import type { WebServices } from '../../web/web-services.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import type { Reactions } from '../people/reactions.ts';
import type { Vorls } from '../people/vorls.ts';
import type { Routines } from '../standing/routines.ts';
import type { Calls } from '../talk/calls.ts';
import type { Projects } from '../work/projects.ts';
import type { WaitingCalls } from '../work/waiting-calls.ts';
import type { Computers } from '../world/computers.ts';
import type { SignIns } from '../world/sign-ins.ts';
import type { WebAccess } from '../world/web-access.ts';

/** The services that the tools of every vorl may call. */
export interface RuntimeServices extends WebServices, DocumentServices {
  readonly memory: MemoryService;
  readonly calls: Calls;
  readonly reactions: Reactions;
  readonly vorls: Vorls;
  readonly projects: Projects;
  readonly waitingCalls: WaitingCalls;
  readonly routines: Routines;
  readonly computers: Computers;
  readonly web: WebAccess;
  readonly websiteAccounts: WebsiteAccounts;
  readonly signIns: SignIns;
  readonly mail: MailService;
}

/** That of the vorl's owner */
export const timezoneFor = ({
  services,
  vorl,
}: Pick<DescribeContext<RuntimeServices>, 'services' | 'vorl'>): string =>
  timezoneOrUtc(services.store.getOwner(vorl.ownerId)?.timezone);

/**
 * At run time this is `defineTool` itself. Only the type is narrower, so the callbacks of a tool
 * see `RuntimeServices` in their context without naming it at each definition.
 */
export const defineBuiltInTool: ToolMaker<RuntimeServices> = defineTool;
