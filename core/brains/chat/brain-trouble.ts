// What to make of a brain that gives no answer.

import { truncate } from '../../foundation/text/text.ts';
import { ModelError } from '../../models/model.ts';

/** Pauses before a failed call is tried again. Nobody waits for a project as they do in a chat. */
const RETRY_AFTER_MS = { chat: [2000, 4000], project: [2000, 4000, 8000] };

/** How long to wait before the next try; nothing when another one would not help. */
export function pauseBeforeRetry(
  error: unknown,
  triesBefore: number,
  where: keyof typeof RETRY_AFTER_MS = 'chat',
): number | undefined {
  return error instanceof ModelError && error.retryable ? RETRY_AFTER_MS[where][triesBefore] : undefined;
}

/** Why the brain can't think, in words for the owner. */
export function whyNoAnswer(error: unknown): string {
  return truncate(error instanceof ModelError ? error.message : 'Something went wrong.', 300);
}
