// A yes of the owner's makes the vorl's question their own words. So it has to be a yes, to what they saw or heard.

import { withoutLinks } from '../../foundation/text/markdown/shown-text.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { sentencesOf, withoutCourtesies, withoutQuotes } from './requests.ts';
import { YES } from './routine-words.ts';

/** It asks itself, or goes on in a script in which no courtesies are known. */
const SAYS_MORE = /\?|(?=[^\0-\u1fff])\p{L}/u;

const ADDRESS = /https?:\/\/\S*/g;
/** Begins what the chat or a voice may leave out or strike out: code, a tag, a picture or an unusual link. */
const HIDES = /```|~\S(?:[^~\n]*[^~\s])?~|\]\(|<[/a-z]/i;
const LONGEST_SENTENCE = 200;

/** What may stand behind a yes. Others often mean the opposite: "ok 👎", "sure 🙄" */
const GLAD = /[👍👌✅✔🙏❤♥💚💙💛🧡💜😊☺🙂😀😃😄😁😍🥰🤗🎉🙌👏💪🤝💯🚀]/gu;
const PICTURE = /\p{Extended_Pictographic}/u;
/** "Yeah, right", "Ja, ja" */
const IS_IRONY = /^(?:oh[, ]+)?(?:(?:yeah|yes|sure|ok|okay)[, ]+right|ja(?:[, ]*ja)+)(?!\p{L})/iu;

/** "Yes please", "OK, do it", but not "OK, what's the weather?" */
export function isYes(text: string): boolean {
  if (text.length > LONGEST_SENTENCE || SAYS_MORE.test(text)) return false;
  if (IS_IRONY.test(text) || PICTURE.test(text.replace(GLAD, ''))) return false;
  const said = YES.test(text) ? text : withoutCourtesies(text);
  const rest = said.replace(YES, '').replace(/^[\s,.!]+/, '');
  return rest !== said && (!withoutCourtesies(rest) || isYes(rest));
}

/** What the vorl asked, if this is a yes to it and nothing else. */
export const agreedTo = (text: string, question: string): string => (isYes(text) ? askedIn(question) : '');

/** A text without what stands behind its links, and with "_" for its addresses. */
export const wordsShown = (text: string): string => withoutLinks(text).replace(ADDRESS, '_');

/** The question that a text ends with. Nothing where the owner may have seen or heard another one. */
export function askedIn(text: string): string {
  const shown = wordsShown(text);
  const own = withoutQuotes(shown);
  if (HIDES.test(shown) || !/\?[^?\p{L}\p{N}_]*$/u.test(own)) return '';
  const asked = sentencesOf(own).findLast((sentence) => sentence.includes('?')) ?? '';
  return asked.length <= LONGEST_SENTENCE ? asked : '';
}

const FILLERS = wordSet(
  `ok okay sure alright ooh good question one sec second moment let me ll i m will just now on it hang hold a quick while and
  go check checking look looking read reading search searching find out up into at through that this for you your the
  mail mails inbox messages calendar files web take see get`,
);
/** "Let me look that up. One moment!" offers nothing, and is no draft. */
export const onlyFills = (text: string): boolean =>
  !text.includes('?') && wordsOf(text).every((word) => FILLERS.has(word));

/** A voice says letters like these. */
const LATIN_OR_GREEK = /[a-z\u00aa-\u024f\u0370-\u03ff\u1e00-\u1fff]/i;
/** It passes over many other signs, such as pictures and what is struck out. */
const SAID = /^[\p{L}\p{M}\s\d½¼¾.,:;!?'"’‘“”„«»()*_#%&@/+=×−$€£°¿¡…–—‑،؛؟、。！，：？-]*$/u;
/** Nor does it say an address, or the number of a line, here the question's. */
const UNSAID = /https?:|\n *\d+[.)] .*\?/;
/** Whether a voice says all of a text. It passes over letters of another script among those that it knows. */
export function isSpoken(text: string): boolean {
  const letters = text.match(/\p{L}/gu) ?? [];
  return (
    SAID.test(text) &&
    !UNSAID.test(text) &&
    new Set(letters.map((letter) => LATIN_OR_GREEK.test(letter))).size < 2
  );
}
