import type { AttachmentStore } from '../files/attachments.ts';
import type { HandedIn } from '../files/documents/document-tools.ts';
import type { Logger } from '../foundation/logger.ts';
import type { CallEnder } from '../foundation/vocabulary/call-card.ts';
import type { Document, Message, Task } from '../foundation/vocabulary/records.ts';
import type { WebmailProvider } from '../foundation/vocabulary/webmail-providers.ts';
import type { ReplySpeed } from '../models/model.ts';
import type { ModelRouter } from '../models/router.ts';
import type { CallContext } from '../tools/context.ts';
import type { ToolServices } from '../tools/tool.ts';
import type { MemoryService } from './memory/memory-service.ts';
import type { AppCatalog } from './prompts/project-prompt.ts';

/** The operations of the runtime that engines call. */
export interface EngineServices extends ToolServices {
  isThinking(vorlId: string): boolean;
  endCall(vorlId: string, callId: string, endedBy?: CallEnder, why?: string): Message;
  handIn(input: HandedIn): Document;
  webSearchEnabled(): boolean;
}

/** What the engines need of the runtime: a chat's turn, a group's turn, a project's loop. */
export interface RuntimeContext extends CallContext {
  readonly router: ModelRouter;
  readonly memory: MemoryService;
  readonly log: Logger;
  readonly services: EngineServices;
  readonly family: CallContext['family'] & { safetyNote(short: boolean): string | null };
  readonly attachments: AttachmentStore | null;
  /** `short` is true while a small local brain needs short prompts. */
  readonly brain: { readonly short: boolean };
  readonly chat: {
    /** Resolves when no conversation runs and none waits. */
    quiet(signal?: AbortSignal): Promise<void>;
    /** Aborted by the next owner message. */
    interruptions(): AbortSignal;
  };

  saveTask(task: Task): Task;
  onTaskFinished(task: Task): void;
  onTaskWaiting(task: Task): void;
  recordReply(vorlId: string, timing: ReplySpeed): void;

  catalog(vorlId: string): AppCatalog;

  canSignIn(): boolean;

  mailAddresses(vorlId: string): string[];
  mailReadable(vorlId: string): boolean;
  mailWaits(vorlId: string, timeZone: string, locale?: string): string | null;
  webmail(vorlId: string): WebmailProvider[];

  vorlsNote(vorlId: string): string | null;

  whatsappFor(vorlId: string): { on: boolean; state: string } | null;
  warmWhatsApp(vorlId: string): void;
}
