// A yes of the owner's makes the vorl's question their own words. So it has to be a yes, to what they saw or heard.

import { withoutUnseen } from '../../foundation/text/unseen.ts';
import { sentencesOf, withoutCourtesies, withoutQuotes } from './requests.ts';
import { SAYS_I, YES } from './routine-words.ts';

/** It asks itself, or goes on in a script in which no courtesies are known. */
const SAYS_MORE = /\?|(?=[^\0-\u1fff])\p{L}/u;

const LINK = /(?<!!)\[([^[\]]+)\]\(https?:\/\/[^\s()<>]+\)/g;
const ADDRESS = /https?:\/\/\S*/g;
/** Begins what the chat or a voice may leave out: code, a tag, a picture or an unusual link. */
const HIDES = /```|~~~|\]\(|<[/a-z]/i;
const LONGEST_SENTENCE = 200;

/** "Yes please", "OK, do it", but not "OK, what's the weather?" */
export function isYes(text: string): boolean {
  if (text.length > LONGEST_SENTENCE || SAYS_MORE.test(text)) return false;
  const said = YES.test(text) ? text : withoutCourtesies(text);
  const rest = said.replace(YES, '').replace(/^[\s,.!]+/, '');
  return rest !== said && (!withoutCourtesies(rest) || isYes(rest));
}

/** What the vorl asked, if this is a yes to it and nothing else. */
export const agreedTo = (text: string, question: string): string => (isYes(text) ? askedIn(question) : '');

/**
 * The question that a text ends with, with what the vorl said of itself before that: "I can delete that alarm. Shall I?"
 * Nothing where the owner may have seen or heard another one.
 */
export function askedIn(text: string): string {
  const shown = withoutUnseen(text).replace(LINK, '$1').replace(ADDRESS, '_');
  const own = withoutQuotes(shown);
  if (HIDES.test(shown) || !/\?[^\p{L}\p{N}_]*$/u.test(own)) return '';
  const sentences = sentencesOf(own);
  const asked = sentences.findLastIndex((sentence) => sentence.includes('?'));
  const offer = sentences.filter(
    (sentence, at) => at === asked || (at === asked - 1 && SAYS_I.test(sentence)),
  );
  return offer.every(({ length }) => length <= LONGEST_SENTENCE) ? offer.join(' ') : '';
}
