// Which page an owner means where their words leave a vorl no choice: "Mum sent me a link, what is it?", "What else is in that
// guide?" Whoever has a page may put a thousand links there: then none is meant.

import { isGreatHost } from './great-sites.ts';
import { namesOneOf, thingsIn } from './spoken-of.ts';
import { Links, plainAddress } from './web-links.ts';
import type { Read } from './what-was-read.ts';

/** The addresses that stand in a request. */
export const linksGiven = (request: string): string[] => [...new Links(request).addresses.keys()];

/** The page that the newest of these texts means which says anything, by the chat or page that was read last of those it speaks of. */
export function linkMeant(texts: string[], reads: Read[]): string | undefined {
  const said = texts.map(thingsIn).find(({ length }) => length > 0) ?? [];
  return (
    reads
      // Anybody may send a thousand mails, and a brain choose which one it reads. What a site that everybody uses says may answer what
      // a brain looked up there.
      .filter(({ author, hosts: [host = ''] }) =>
        author === 'page' ? !isGreatHost(host) : author === 'letter' && !host,
      )
      .map((read) => linksMeantIn(read, namesOneOf(said)))
      .find(({ length }) => length === 1)?.[0]
  );
}

/** The link that came last in a chat, or all on a page, if that is spoken of; or else those that are called by words that are said. */
function linksMeantIn({ text, links }: Read, isSaid: (word: string) => boolean): string[] {
  const [, chat, address = '', title] = HEADING.exec(text) ?? [];
  const offered = [...links.addresses].filter(([link]) => link !== plainAddress(address));
  const candidates = chat ? offered.slice(-1) : offered;
  const isSpokenOf = thingsIn(`${chat ?? address} ${title}`).some(isSaid);
  const isCalled = ([, words]: [string, string]) =>
    thingsIn(words).length > 0 && thingsIn(words).every(isSaid);
  const meant = isSpokenOf && candidates.length === 1 ? candidates : offered.filter(isCalled);
  return meant.map(([link]) => link);
}

/** "Messages from “Mum”", or a page's address and title */
const HEADING = /^Messages from ([^(\n]*)|^(https?:.*)\n+(.*)/m;
