import { errorMessage } from '../../foundation/text/text.ts';

/** Something on the page is in the way, which says this. */
export class PageTrouble extends Error {
  readonly words: string;

  constructor(message: string, words: string) {
    super(message);
    this.words = words;
  }
}

/** What went wrong in the browser. The lines after it log every step, with whatever was typed. */
export function firstLine(error: unknown): string {
  return (errorMessage(error).split('\n')[0] ?? '').replace(/^\w+\.\w+: /, '').trim();
}
