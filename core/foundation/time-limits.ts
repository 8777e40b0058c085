// Ways to stop waiting. With each of them the work itself goes on, and its answer is dropped.

/** What the work gives, or the fallback once it has taken too long. */
export async function within<Result, Fallback = undefined>(
  ms: number,
  work: Promise<Result>,
  fallback?: Fallback,
): Promise<Result | Fallback> {
  const late = Promise.withResolvers<Fallback>();
  const timer = setTimeout(late.resolve, ms, fallback);
  try {
    return await Promise.race([work, late.promise]);
  } finally {
    clearTimeout(timer);
  }
}

const LATE = Symbol('late');

/** Fails with this sentence when the work takes longer. */
export async function failAfter<Result>(
  ms: number,
  work: Promise<Result>,
  sentence: string,
): Promise<Result> {
  const result = await within<Result, typeof LATE>(ms, work, LATE);
  if (result === LATE) throw new Error(sentence);
  return result;
}

/** Fails when the work takes longer. `what` ends the sentence that says so. */
export function withTimeLimit<Result>(work: Promise<Result>, ms: number, what: string): Promise<Result> {
  return failAfter(ms, work, `Timed out after ${Math.round(ms / 1000)}s ${what}.`);
}

/** Fails with that error as soon as the signal fires, whether or not the work notices. */
export async function unlessAborted<Result>(
  signal: AbortSignal,
  work: Promise<Result>,
  error: () => unknown,
): Promise<Result> {
  const aborted = Promise.withResolvers<never>();
  const abort = () => aborted.reject(error());
  if (signal.aborted) abort();
  signal.addEventListener('abort', abort);
  try {
    return await Promise.race([aborted.promise, work]);
  } finally {
    signal.removeEventListener('abort', abort);
  }
}
