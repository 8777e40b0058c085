import { sleep } from '../../foundation/clock.ts';
import { errorMessage } from '../../foundation/text/text.ts';

/** What went wrong in the browser. The lines after it log every step, with whatever was typed. */
export function firstLine(error: unknown): string {
  return (errorMessage(error).split('\n')[0] ?? '').replace(/^\w+\.\w+: /, '').trim();
}

/** The answer, or undefined when it takes longer: a page's own script can keep it from ever answering. */
export async function within<Answer>(ms: number, work: Promise<Answer>): Promise<Answer | undefined> {
  const answered = new AbortController();
  try {
    return await Promise.race([work, sleep(ms, answered.signal).then(() => undefined)]);
  } finally {
    answered.abort();
  }
}
