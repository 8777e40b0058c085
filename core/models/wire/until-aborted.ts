import { unlessAborted } from '../../foundation/time-limits.ts';
import { ModelError } from '../model.ts';

/** Fails at once when the signal fires: an API client may be pausing before its next try, and wouldn't notice. */
export function untilAborted<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  if (!signal) return work;
  return unlessAborted(signal, work, () => new ModelError('Request aborted.', false, signal.reason));
}
