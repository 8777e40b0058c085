// What a model server said about a failure, as the owner and the log may read it.

import { redactSecrets } from '../../foundation/text/sensitive-data.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';

const LONGEST_WORDS = 300;

/** Some servers repeat the key. It is blanked first: once cut, a piece of it would no longer be recognised. */
export function serverWords(error: unknown, apiKey: string | null | undefined): string {
  return truncate(redactSecrets(errorMessage(error), apiKey ? [apiKey.trim()] : []), LONGEST_WORDS);
}

/** The API clients begin their messages with the status; a sentence that names it doesn't need it twice. */
export function withoutStatus(words: string): string {
  return words.replace(/^\d{3} /, '');
}
