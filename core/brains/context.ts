import type { AppCatalog } from '../apps/plugin-manager.ts';
import type { ConnectedAccounts } from '../channels/mail/connected-accounts.ts';
import type { WhatsAppService } from '../channels/whatsapp/whatsapp-service.ts';
import type { AttachmentStore } from '../files/attachments.ts';
import type { DocumentServices } from '../files/documents/document-tools.ts';
import type { Logger } from '../foundation/logger.ts';
import type { CallEnder } from '../foundation/vocabulary/cards/call-card.ts';
import type { Message, Schedule, Task } from '../foundation/vocabulary/records.ts';
import type { WebmailProvider } from '../foundation/vocabulary/webmail-providers.ts';
import type { ReplySpeed } from '../models/model.ts';
import type { ModelRouter } from '../models/router.ts';
import type { CallContext } from '../tools/context.ts';
import type { WebsiteAccounts } from '../web/browser/sign-in/website-accounts.ts';
import type { WebServices } from '../web/web-services.ts';
import type { MemoryService } from './memory/memory-service.ts';

/**
 * What a turn in a chat or a group, and a project's loop, need of the runtime. Each service goes by its own name; of
 * those that stand above, it says what is called.
 */
export interface RuntimeContext extends CallContext {
  readonly router: ModelRouter;
  readonly memory: MemoryService;
  readonly log: Logger;
  readonly family: CallContext['family'] & { safetyNote(short: boolean): string | null };
  readonly attachments: AttachmentStore | null;
  readonly web: Pick<WebServices['web'], 'searchEnabled'>;
  readonly documents: DocumentServices['documents'];
  readonly websiteAccounts: Pick<WebsiteAccounts, 'canSignIn'>;
  readonly mail: { accounts: Pick<ConnectedAccounts, 'has' | 'canRead'> };
  readonly whatsapp: Pick<WhatsAppService, 'warm'>;

  /** `short` is true while a small local brain needs short prompts. */
  readonly shortMode: { readonly short: boolean };
  readonly replySpeeds: { record(vorlId: string, timing: ReplySpeed): void };
  readonly state: {
    /** Resolves when no conversation runs and none waits. */
    untilNotBusy(signal?: AbortSignal): Promise<void>;
    /** Aborted by the next owner message. */
    interruptions(): AbortSignal;
  };
  /** Whether a brain that had gone has come back. Resolves only then, or when it never went. */
  readonly brainWait: { hasReturned(taskId: string, signal: AbortSignal): Promise<boolean> };
  readonly conversations: { isThinking(vorlId: string): boolean };
  readonly calls: { end(vorlId: string, callId: string, endedBy?: CallEnder, why?: string): Message };
  readonly relay: { note(vorlId: string): string | null };
  readonly projects: { save(task: Task): Task; onFinished(task: Task): void };
  readonly routines: {
    spokenTime(vorlId: string, words: string, message: Message | null, was?: Schedule): Schedule | null;
  };
  readonly waitingCalls: { lookAgain(taskId: string): void };
  readonly plugins: { catalog(vorlId: string): AppCatalog };
  readonly signIns: { webmail(vorlId: string): WebmailProvider[] };
  readonly mailUpkeep: { waitsNote(vorlId: string, timeZone: string, locale?: string): string | null };
  readonly whatsappOnDemand: { factsFor(vorlId: string): { on: boolean; state: string } | null };
}
