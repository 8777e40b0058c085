import type { Store } from '../../../foundation/storage/store.ts';
import { domainOf } from '../../../foundation/text/text.ts';
import { saidIn, speakOf } from '../../../tools/chosen-sites.ts';

const OWNER_MESSAGES = 10;
const FRONT_PAGE = 'It opens on the front page: find the sign-in there, or send me its address.';
const MAKE_SURE =
  "You didn't name this site, and something I read may have: sign in only if it's the one you mean.";

/**
 * Where the owner is to sign in when a vorl suggests that page, and what its card warns of. A mail or a page may have led the
 * vorl there, and on many sites anybody can have a form that asks for a password: then only the front page is surely theirs.
 */
export function suggestedPlace(url: string, store: Store, vorlId: string): { url: string; warning: string } {
  const texts = store.recentOwnerTexts(vorlId, OWNER_MESSAGES);
  const isWritten = texts.some((text) => saidIn(text).split(/\s+/).map(bare).includes(bare(url)));
  if (isWritten) return { url, warning: '' };
  const front = new URL('/', url).href;
  const isNamed = speakOf(texts, domainOf(url));
  return {
    url: front,
    warning: [front !== url && FRONT_PAGE, !isNamed && MAKE_SURE].filter(Boolean).join(' '),
  };
}

const bare = (address: string) => address.replace(/^https?:\/\//i, '').replace(/[/.,;:!?)]+$/, '');
