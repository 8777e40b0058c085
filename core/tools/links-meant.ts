// Which pages an owner's own words have a vorl open.

import { withoutPasted } from '../foundation/text/pasted.ts';
import { wordsOf } from '../foundation/text/text.ts';
import { CONFIRMS, isFrontPage } from './made-up-addresses.ts';
import { keepsOut } from './policy/owners-say.ts';
import {
  beginningWith,
  clausesOf,
  QUESTION,
  says,
  sentencesOf,
  withoutCourtesies,
} from './policy/requests.ts';
import { Links, linksIn } from './web-links.ts';
import { chatOf, type Read } from './what-was-read.ts';

/** The addresses that stand in a request. */
export const linksGiven = (request: string): string[] => [...new Links(request).addresses.keys()];

/**
 * Those that the owner wants opened: alone, with an order to look, or with a question that the page may answer. If they ask whether a link
 * is safe, only a front page doesn't tell who got it.
 */
export function linksToOpen(written: string): string[] {
  const typed = withoutPasted(written);
  const words = linksIn(typed).reduce((text, link) => text.replace(link, ''), typed);
  const isToOpen = !/\p{L}/u.test(words) || isToLook(words) || asksOfPage(words);
  return linksGiven(typed).filter((link) => isToOpen || (isFrontPage(link) && !keepsOut(words)));
}

/** "Tldr", "Any good?", "How long does this take to cook": more words may be pasted where nothing tells. */
function asksOfPage(words: string): boolean {
  const count = wordsOf(words).length;
  const asks = words.includes('?') || sentencesOf(words).some((one) => QUESTION.test(withoutCourtesies(one)));
  const isMeant = count < 3 || (count < 16 && asks);
  return isMeant && !doubts(words) && !CONFIRMS.test(words) && !keepsOut(words);
}
const doubts = says(
  [
    'safe|secure|real|really|legit\\p{L}*|genuine|true|scam\\p{L}*|fake|phish\\p{L}*|spam|fraud\\p{L}*|virus|malware|hack\\p{L}*|dodgy|suspicious|click\\p{L}*|tap|(?:do|should|shall|can|may|must) i',
    'sicher|echt|seriös|betrug|(?:soll|kann|darf|muss) ich|sûr|fiable|vrai|arnaque|segur[oa]|verdad\\p{L}*|estafa|sicuro|ver[oa]|affidabile|truffa|fiável|burla|golpe|veilig|nep|betrouwbaar|oplichting',
  ].join('|'),
);

/** "Mum sent me a link, what is it?": the last one in the chat that they name. */
export function linkSent(written: string, reads: Read[]): string | undefined {
  const typed = withoutPasted(written);
  const said = wordsOf(typed);
  if (!said.some((word) => /^(?:links?|enlace|lien)$/.test(word)) || !isToLook(typed)) return;
  const named = reads.filter((read) => said.includes(wordsOf(chatOf(read) ?? '')[0] ?? ''));
  // Which of several it is would be the brain's choice.
  if (new Set(named.map(chatOf)).size !== 1) return;
  return [...(named[0]?.links.addresses.keys() ?? [])].at(-1);
}

const LOOK = [
  'open|read|look at|(?:have|take) a look|check out|sum|summari[sz]e|translate|explain|show|go to|visit',
  'öffne|lies|fass|übersetz|ouvre|lis|résume|traduis|abre|lee|lê|resume|tradu[cz]|apri|leggi|riassumi|lees|vat|vertaal',
  "(?:what(?:['’]s| is) (?:it|this|that)|was ist das|c['’]est quoi|qu['’]est-ce que c['’]est|qué es(?: esto)?|o que é(?: isto| isso)?|cos['’]è|wat is (?:het|dit|dat))(?: about)?(?=\\P{L}*$)",
].join('|');
const LOOKS = beginningWith(`(?:${LOOK})(?!\\p{L})`);

function isToLook(text: string): boolean {
  const clauses = sentencesOf(text).flatMap(clausesOf).map(withoutCourtesies);
  const isElse = (clause: string) => QUESTION.test(clause) && !LOOKS.test(clause);
  return clauses.some((clause) => LOOKS.test(clause)) && !clauses.some(isElse) && !keepsOut(text);
}
