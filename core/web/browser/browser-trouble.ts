import { errorMessage } from '../../foundation/text/text.ts';

/** What went wrong in the browser. The lines after it log every step, with whatever was typed. */
export function firstLine(error: unknown): string {
  return (errorMessage(error).split('\n')[0] ?? '').replace(/^\w+\.\w+: /, '').trim();
}
