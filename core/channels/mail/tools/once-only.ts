// A brain that was cut off tries again with another call id and other words. Here it meets its first try.

import { newId } from '../../../foundation/identifiers.ts';
import { toolResultsIn } from '../../../foundation/vocabulary/transcript.ts';
import { OUTCOME_UNKNOWN } from '../../../tools/call-records.ts';
import type { DescribeContext, ToolContext } from '../../../tools/tool.ts';
import type { ToolName } from '../../../tools/tool-names.ts';
import type { MailService } from '../mail-service.ts';
import { type OutgoingMail, recipientsOf } from '../transport.ts';

const SENDING_TOOLS: string[] = ['mail_send', 'mail_reply'] satisfies ToolName[];

/**
 * In a project, the key of its unsure send to the same people, if there is one. A chat turn begins anew, so there the
 * key is "the first mail to these people for this order of the owner's", then the second, and so on.
 */
export function callKey(mail: MailService, context: ToolContext, draft: OutgoingMail): string {
  const { task, callId } = context;
  // With the step: some brains number their calls from the start again once the transcript was summed up.
  if (task)
    return mail.keysOfSends(`${task.id}:`, draft, 'sending')[0] ?? `${task.id}:${task.steps}:${callId}`;
  const stem = `chat:${context.ownerMessage?.id ?? newId('call')}:${recipientsOf(draft).sort().join()}`;
  let count = 1;
  while (keysUsedIn(context).has(`${stem}:${count}`)) count += 1;
  return `${stem}:${count}`;
}

/** By the signal of the turn, which all of its calls share. */
const usedKeys = new WeakMap<AbortSignal, Set<string>>();

export function keysUsedIn({ signal }: ToolContext): Set<string> {
  const keys = usedKeys.get(signal) ?? new Set();
  usedKeys.set(signal, keys);
  return keys;
}

/**
 * Whether a mail of this project to these people went out and Kelvo stopped before the project heard so. A repeat can't
 * be told from a new mail, so like an unsure send it holds back every other to them while it is on record.
 */
export function wentOutUnheard(
  mail: MailService,
  { task, services }: DescribeContext,
  draft: OutgoingMail,
): boolean {
  const sent = task ? mail.keysOfSends(`${task.id}:`, draft, 'sent') : [];
  if (!task || sent.length === 0) return false;
  return toolResultsIn(services.store.getTaskTranscript(task.id))
    .filter(({ name, content }) => SENDING_TOOLS.includes(name) && content.includes(OUTCOME_UNKNOWN))
    .some(({ callId }) => sent.some((key) => key.endsWith(`:${callId}`)));
}
