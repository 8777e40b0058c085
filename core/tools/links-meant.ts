// Which page an owner means where their words leave a vorl no choice: "Mum sent me a link, what is it?", "What else is in that
// guide?" Whoever has a page may put a thousand links there: then none is meant.

import { withoutPasted } from '../foundation/text/pasted.ts';
import { isGreatHost } from './great-sites.ts';
import { isFrontPage } from './made-up-addresses.ts';
import { keepsOut } from './policy/owners-say.ts';
import { beginningWith, clausesOf, QUESTION, sentencesOf, withoutCourtesies } from './policy/requests.ts';
import { namesOneOf, thingsIn } from './spoken-of.ts';
import { Links, linksIn, plainAddress } from './web-links.ts';
import type { Read } from './what-was-read.ts';

/** The addresses that stand in a request. */
export const linksGiven = (request: string): string[] => [...new Links(request).addresses.keys()];

/**
 * Those that the owner wants opened: alone, or with an order to look. Else they may ask just whether a link is safe, and only a front
 * page doesn't tell who got it.
 */
export function linksToOpen(written: string): string[] {
  const typed = withoutPasted(written);
  const words = linksIn(typed).reduce((text, link) => text.replace(link, ''), typed);
  const isToOpen = !/\p{L}/u.test(words) || isToLook(words, LOOKS);
  return linksGiven(typed).filter((link) => isToOpen || (isFrontPage(link) && !keepsOut(words)));
}

const LOOK = [
  'open|read|look at|(?:have|take) a look|check out|sum|summari[sz]e|translate|explain|show|go to|visit',
  'öffne|lies|fass|übersetz|ouvre|lis|résume|traduis|abre|lee|lê|resume|tradu[cz]|apri|leggi|riassumi|lees|vat|vertaal',
].join('|');
const LOOKS = beginningWith(`(?:${LOOK})(?!\\p{L})`);
const LOOKS_OR_ASKS = beginningWith(`(?:${LOOK}|what|was ist|was steht|qu['eé]|cosa|o que|wat)`);

function isToLook(text: string, looks: RegExp): boolean {
  const clauses = sentencesOf(text).flatMap(clausesOf).map(withoutCourtesies);
  const isElse = (clause: string) => QUESTION.test(clause) && !looks.test(clause);
  return clauses.some((clause) => looks.test(clause)) && !clauses.some(isElse) && !keepsOut(text);
}

/** The page that the newest of these texts means which says anything, by the chat or page that was read last of those it speaks of. */
export function linkMeant(texts: string[], reads: Read[]): string | undefined {
  if (!isToLook(texts.find(Boolean) ?? '', LOOKS_OR_ASKS)) return;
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
