// What to make of a brain that gives no answer.

import { HOUR_MS } from '../../foundation/clock.ts';
import { truncate } from '../../foundation/text/text.ts';
import { ModelError } from '../../models/model.ts';

/** Pauses before a failed call is tried again. Nobody waits for a project as they do in a chat. */
const RETRY_AFTER_MS = { chat: [2000, 4000], project: [2000, 4000, 8000] };

/** A project can come back to its work much later; a chat can't. */
const LONGEST_PROJECT_WAIT_MS = 3 * HOUR_MS;

/** How long to wait before the next try; nothing when another one would not help. */
export function pauseBeforeRetry(
  error: unknown,
  triesBefore: number,
  where: keyof typeof RETRY_AFTER_MS = 'chat',
): number | undefined {
  const pause = RETRY_AFTER_MS[where][triesBefore];
  if (!(error instanceof ModelError) || pause === undefined) return undefined;
  const { retryable, waitMs = Number.POSITIVE_INFINITY } = error;
  if (where === 'project' && waitMs <= LONGEST_PROJECT_WAIT_MS) return waitMs;
  return retryable ? pause : undefined;
}

/** Why the brain can't think, in words for the owner. */
export function whyNoAnswer(error: unknown): string {
  return truncate(error instanceof ModelError ? error.message : 'Something went wrong.', 300);
}
