// Which pages an owner's own words have a vorl open.

import { withoutPasted } from '../foundation/text/pasted.ts';
import { isFrontPage } from './made-up-addresses.ts';
import { keepsOut } from './policy/owners-say.ts';
import { beginningWith, clausesOf, QUESTION, sentencesOf, withoutCourtesies } from './policy/requests.ts';
import { Links, linksIn } from './web-links.ts';

/** The addresses that stand in a request. */
export const linksGiven = (request: string): string[] => [...new Links(request).addresses.keys()];

/**
 * Those that the owner wants opened: alone, or with an order to look. Else they may ask just whether a link is safe, and only a front
 * page doesn't tell who got it.
 */
export function linksToOpen(written: string): string[] {
  const typed = withoutPasted(written);
  const words = linksIn(typed).reduce((text, link) => text.replace(link, ''), typed);
  const isToOpen = !/\p{L}/u.test(words) || isToLook(words);
  return linksGiven(typed).filter((link) => isToOpen || (isFrontPage(link) && !keepsOut(words)));
}

const LOOK = [
  'open|read|look at|(?:have|take) a look|check out|sum|summari[sz]e|translate|explain|show|go to|visit',
  'öffne|lies|fass|übersetz|ouvre|lis|résume|traduis|abre|lee|lê|resume|tradu[cz]|apri|leggi|riassumi|lees|vat|vertaal',
].join('|');
const LOOKS = beginningWith(`(?:${LOOK})(?!\\p{L})`);

function isToLook(text: string): boolean {
  const clauses = sentencesOf(text).flatMap(clausesOf).map(withoutCourtesies);
  const isElse = (clause: string) => QUESTION.test(clause) && !LOOKS.test(clause);
  return clauses.some((clause) => LOOKS.test(clause)) && !clauses.some(isElse) && !keepsOut(text);
}
