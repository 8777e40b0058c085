import type { Store } from '../../../foundation/storage/store.ts';
import { speakOf } from '../../../tools/chosen-sites.ts';
import { hasReadOthers } from '../../../tools/what-was-read.ts';

const OWNER_MESSAGES = 10;
const MAKE_SURE =
  " You didn't name this site, and something I read may have: sign in only if it's the one you mean.";

/** What a card says that asks the owner to sign in to a site, if a mail or a page may have led the vorl there. */
export async function warningOf(site: string, store: Store, vorlId: string): Promise<string> {
  if (!hasReadOthers(store, null)) return '';
  return (await speakOf(store.recentOwnerTexts(vorlId, OWNER_MESSAGES), site)) ? '' : MAKE_SURE;
}
