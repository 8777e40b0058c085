import type { MemoryService } from '../../brains/memory/memory-service.ts';
import type { DocumentServices } from '../../files/documents/document-tools.ts';
import type { CallEnder } from '../../foundation/vocabulary/call-card.ts';
import type { Message, Routine, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import type { WebmailProvider } from '../../foundation/vocabulary/webmail-providers.ts';
import type { ToolMaker } from '../../tools/tool.ts';
import { defineTool } from '../../tools/tool.ts';
import type { SignInTarget } from '../../web/browser/sign-in/sign-in-address.ts';
import type { Computer } from '../../web/computers/computer.ts';
import type { FetchedText } from '../../web/fetching/guarded-fetch.ts';
import type { WebServices } from '../../web/web-services.ts';
import type { NewRoutine } from '../standing/routines.ts';
import type { NewTask } from '../work/projects.ts';

/** The operations of the runtime that the tools of every vorl may call. */
export interface RuntimeServices extends WebServices, DocumentServices {
  readonly memory: MemoryService;

  endCall(vorlId: string, callId: string, endedBy?: CallEnder, why?: string): Message;
  react(messageId: string, who: string, emoji: string | null): Message;
  updateVorlProfile(vorlId: string, changes: { bio: string }): Vorl;

  startTask(input: NewTask): Task;
  cancelTask(taskId: string, reason?: string): Task | null;
  getTask(taskId: string): Task | null;
  askQuestion(task: Task, callId: string, question: string, options: string[]): Message;
  answerQuestion(questionId: string, answer: string, vorlId: string): boolean;

  createRoutine(input: NewRoutine): Routine;
  setRoutineStatus(
    vorlId: string,
    routineId: string,
    status: 'active' | 'paused' | 'deleted',
  ): Routine | null;

  computerFor(vorlId: string): Computer;
  fetchUrl(url: string, signal?: AbortSignal): Promise<FetchedText>;
  signInTarget(vorlId: string, url: string): Promise<SignInTarget>;

  mailAddresses(vorlId: string): string[];
  webmail(vorlId: string): WebmailProvider[];
}

export const defineBuiltInTool: ToolMaker<RuntimeServices> = defineTool;
