// What the mail tools have in common.

import { z } from 'zod';
import { errorMessage, truncate } from '../../../foundation/text/text.ts';
import type { SessionKind } from '../../../foundation/vocabulary/records.ts';
import {
  type DescribeContext,
  failed,
  type ToolContext,
  type ToolResult,
  undone,
} from '../../../tools/tool.ts';
import type { MailCard } from '../mail-cards.ts';
import type { MailService } from '../mail-service.ts';
import type { MailWatch } from '../mail-watches.ts';
import type { Reader } from '../reading/email-as-text.ts';
import { MailProblem } from '../transport.ts';

export const IN_CHATS_AND_PROJECTS: SessionKind[] = ['conversation', 'task'];

export const idField = z.string().min(3).max(400);
export const accountField = z
  .string()
  .max(254)
  .optional()
  .describe('Which account, if they have more than one');

/**
 * Goes only with a MailProblem of kind "unsure", where a second try could deliver the same mail
 * twice.
 */
const NO_SECOND_TRY = "Don't try to send it again yourself: tell them, and let them look.";

/** To the brain, a failure is an answer like any other. */
export async function mailAnswer(work: () => Promise<ToolResult | string>): Promise<ToolResult> {
  try {
    // The await has to stay inside the try: a promise that was returned as it is and rejected
    // later would pass the catch by.
    const answer = await work();
    return typeof answer === 'string' ? { content: answer } : answer;
  } catch (error) {
    if (!(error instanceof MailProblem))
      return failed(`Something went wrong with the email: ${truncate(errorMessage(error), 200)}`);
    // Kinds other than "unsure" come back through undone with nothing but their message. The test
    // in which the server is away counts on that: after a "connect" problem, the same order can
    // still send.
    return error.kind === 'unsure' ? failed(`${error.message} ${NO_SECOND_TRY}`) : undone(error.message);
  }
}

export function ownerOf({ services, vorl }: DescribeContext): Reader {
  return services.store.getOwner(vorl.ownerId);
}

/** The card then changes with the wait. */
export function postCard(
  mail: MailService,
  { services, vorl, task }: ToolContext,
  card: MailCard,
  watch: MailWatch | null,
): void {
  // The message comes first because the watch needs its id. In one transaction, no card stays
  // behind without its watch if the second step throws.
  services.store.transaction(() => {
    const message = services.writing.postMessage({ vorlId: vorl.id, taskId: task?.id, ...card });
    if (watch) mail.watches.setCard(watch.id, message.id);
  });
}
