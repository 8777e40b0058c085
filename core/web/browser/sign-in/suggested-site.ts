import type { Store } from '../../../foundation/storage/store.ts';
import { isPrivateHostname } from '../../../foundation/text/private-hosts.ts';
import { domainOf } from '../../../foundation/text/text.ts';
import { knowsOwner, saidIn } from '../../../tools/chosen-sites.ts';

const OWNER_MESSAGES = 10;
const FRONT_PAGE = 'It opens on the front page: find the sign-in there.';
const MAKE_SURE =
  'Something I read may have led me there, and anybody can have a name like that: sign in only if this is exactly the address you know.';

/**
 * Where the owner is to sign in when a vorl suggests that page, and what its card warns of. A mail or a page may have led the
 * vorl there, and on many sites anybody can have a form that asks for a password: then only the front page is surely theirs.
 * Who speaks of "Banco Tejo" doesn't say whether that is bancotejo.com or bancotejo.online, and who sends a link may doubt it.
 * Without encryption, whoever is in the same network would get the password.
 */
export function suggestedPlace(page: string, store: Store, vorlId: string): { url: string; warning: string } {
  const url = isPrivateHostname(domainOf(page)) ? page : page.replace(/^http:/, 'https:');
  const texts = store.recentOwnerTexts(vorlId, OWNER_MESSAGES);
  const written = texts.flatMap((text) => saidIn(text).split(/\s+/).map(bare));
  const isKnown = knowsOwner(store, {}, domainOf(url));
  // With a login, a link could share or pay as soon as it is opened.
  const place = !isKnown && written.includes(bare(url)) ? url : new URL('/', url).href;
  return {
    url: place,
    warning: [place !== url && FRONT_PAGE, !isKnown && MAKE_SURE].filter(Boolean).join(' '),
  };
}

const bare = (address: string) =>
  address.replace(/^(?:https?:\/\/)?(?:www\.)?/i, '').replace(/[/.,;:!?)]+$/, '');
