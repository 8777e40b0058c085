import type { Store } from '../../../foundation/storage/store.ts';
import { wordsOf } from '../../../foundation/text/text.ts';
import { hasReadOthers } from '../../../tools/what-was-read.ts';

const OWNER_MESSAGES = 10;
const MAKE_SURE =
  " You didn't name this site, and something I read may have: sign in only if it's the one you mean.";

/** What a card says that asks the owner to sign in to a site, if a mail or a page may have led the vorl there. */
export const warningOf = (site: string, store: Store, vorlId: string): string =>
  hasReadOthers(store, null) && !hasNamed(site, store, vorlId) ? MAKE_SURE : '';

/** Whether the owner's own words name the site: "Deutsche Bank" is deutsche-bank.de. */
function hasNamed(site: string, store: Store, vorlId: string): boolean {
  const name = wordsOf(site.replace(/\..*/, '')).join('');
  return store
    .recentOwnerTexts(vorlId, OWNER_MESSAGES)
    .map(wordsOf)
    .some((words) => words.includes(name) || (name.length > 4 && words.join('').includes(name)));
}
