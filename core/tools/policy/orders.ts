// Whom the owner orders a message to be sent to. An order counts only where it can't be misread: in doubt the owner is
// asked, since a needless card costs a tap, and a needless message can't be taken back.

import { LANGUAGES, NO_ELSEWHERE, NO_IN_ENGLISH } from './order-words.ts';

const OF = 'of|from|about|for|in|on|with|von|über|für|de|del|du|des|sobre|di|da|do|van|over';
const ADDRESS = '[\\w.%+-]+@[\\w-]+(?:\\.[\\w-]+)+';
const NUMBER = '\\+?\\d[\\d ()-]{5,}\\d';
const NAME = '\\p{L}[\\p{L}\\p{M}\\p{N}-]*';
const NO_NAME =
  'for|from|to|with|about|down|up|out|off|if|whether|that|what|who|how|everyone|everybody|anyone|nobody|someone';
const PERSON = `(?!(?:${NO_NAME})(?![\\p{L}\\p{N}]))(?:${ADDRESS}|${NUMBER}|${NAME})(?![\\p{L}\\p{N}'@-])`;

const AND = 'and|&|und|et|y|e|en';

const [IN_ENGLISH = [], ...ELSEWHERE] = LANGUAGES.map(({ the, a, to, orders }) => {
  const word = `(?!(?:${the}|${a}|${to}) )[^\\s,;]+ `;
  const what = `(?:${the}|${a}) ${word}(?:(?:${OF}) (?:(?:${the}|${a}) )?${word}|${word}){0,8}?`;
  const person = `(?:(?:${the}) )?(?!(?:${a})(?![\\p{L}\\p{N}]))${PERSON}`;
  const whom = `(?<whom>${person}(?:(?:, (?=${ADDRESS})|,? (?:${AND}) )${person})*)`;
  const patternOf = (order: string) =>
    order
      .replace(/WHAT ?/, what)
      .replaceAll('THE', `(?:${the})`)
      .replaceAll(/\bA\b/g, `(?:${a})`)
      .replace('WHOM', whom);
  return orders.map((order) => new RegExp(patternOf(order), 'iuy'));
});

const anyOf = (words: string) => new RegExp(`(?<![\\p{L}\\p{N}'])(?:${words})(?![\\p{L}\\p{N}'])`, 'iu');
const FORBIDS = anyOf(NO_IN_ENGLISH);
const FORBIDS_ELSEWHERE = anyOf(NO_ELSEWHERE);

const AND_OR_COMMA = new RegExp(`,? (?:${AND}) |, `, 'i');

/** Where an order may begin. */
const START = new RegExp(
  `(?:^|[,;–—] |(?<=\\s)(?:and|then|but|so|und|dann|et|puis|y|luego|e|poi|depois|en|dan) )(?:(?:${[
    'please|now|then|also|just|ok(?:ay)?|yes|sure|thanks|hi|hey|hello|(?:can|could|would|will) you',
    "i(?:'d| would) like you to|i (?:want|need) you to|bitte|por favor|per favore|per piacere",
  ].join('|')}),? )*`,
  'giu',
);

/** Longer ones are hard to tell from what an owner pasted. */
const LONGEST_ORDER = 600;

/** "Did Eve reply?", also without its mark. "Can you tell Bob?" is no question. */
const QUESTION =
  /^(?:what|how|who|whom|whose|why|which|should|shall|is|are|was|were|did|does|has|(?:do|have|am) i)\b|\?$/i;
const POLITE = /(?:^|[,.] |\band )(?:(?:can|could|would|will) you|ask)\b/i;

/** After these may come a text that the owner only shows, and that text may order anything. */
const SHOWS = /\b(?:read|check|summari[sz]e|summary|translate|explain|look at|this|these|below|following)\b/i;

/** "I can't come" and "tell him not to wait" forbid nothing. */
const ONLY_TOLD =
  /\b(?:i|we|he|she|it|they|there)(?:'\w+)?(?: \w+)? (?:\w+n't|cannot|not|never)\b(?! (?:want|need|think) (?:you|it|this|that|to send)\b)|\b(?:tell|ask|remind) (?:my |our )?\S+ not to\b/gi;

/** The owner wants to see the message before it goes, or to send it later. */
const ON_HOLD =
  /\b(?:draft|prepare|show me|let me (?:see|check|read|look|approve)|check with me|ask me|before (?:you|it|sending)\b|to (?:see|read|check) it)\b|\b(?:not|never|\w+n't)\b[^.!?\n]{0,60}\b(?:sen[dt]|sending|yet)\b/i;

const CALLED_OFF = /^\s*(?:no|stop|wait|cancel|never ?mind|forget|leave|nein|halt)\b/i;

/**
 * The people to whom a text orders a message to be sent, as it names them. Empty when the order names nobody, and null
 * without an order. `confirmed` when the owner has said since that what they wanted to see may go.
 */
export function orderedPeople(text: string, { confirmed = false } = {}): string[] | null {
  const plain = text.replaceAll('’', "'");
  const own = ownWords(plain);
  if (own.length > LONGEST_ORDER || (!confirmed && isOnHold(plain))) return null;

  const orders = [
    ...(forbids(own) ? [] : IN_ENGLISH),
    ...(FORBIDS_ELSEWHERE.test(plain) ? [] : ELSEWHERE.flat()),
  ];
  const found: string[][] = [];
  for (const sentence of own.split(/(?<=[.!?…])\s+/)) {
    if (QUESTION.test(sentence) && !POLITE.test(sentence)) break;
    for (const start of sentence.matchAll(START)) {
      const people = peopleAt(start.index + start[0].length, sentence, orders);
      if (people) found.push(people);
    }
    if (SHOWS.test(sentence)) break;
  }
  return found.length > 0 ? found.flat() : null;
}

/** Whether a text holds messages back: "Don't answer Eve", "Show me first", "No, stop!" */
export function forbidsSending(text: string): boolean {
  const plain = text.replaceAll('’', "'");
  const own = ownWords(plain);
  return CALLED_OFF.test(plain) || isOnHold(plain) || forbids(own) || FORBIDS_ELSEWHERE.test(own);
}

const isOnHold = (text: string) => ON_HOLD.test(text.replace(ONLY_TOLD, ''));
const forbids = (text: string) => FORBIDS.test(text.replace(ONLY_TOLD, ''));

/** Without what is quoted, pasted or dictated: those words aren't the owner's own to their vorl. */
function ownWords(text: string): string {
  const [line = ''] = text.trim().split('\n', 1);
  return line
    .replace(/["“”„«»`].*?(?:["“”„«»`]|$)/g, '_')
    .replace(/:(?:\s.*|$)/, '')
    .trim();
}

function peopleAt(place: number, sentence: string, orders: RegExp[]): string[] | null {
  for (const order of orders) {
    order.lastIndex = place;
    const found = order.exec(sentence);
    if (found) return namesIn(found.groups?.whom);
  }
  return null;
}

/** "Bob and Ana" are two, but in "Bob and print it" only the first is a person. */
function namesIn(whom: string | undefined): string[] {
  if (!whom) return [];
  const [first = '', ...others] = whom.split(AND_OR_COMMA);
  return [first, ...others.filter((name) => /^[\p{Lu}\d+]|@/u.test(name))];
}
