// What an owner asks their vorl to do, and what they ask whether it was done. The first words of a sentence decide.

import { COURTESIES, KANNST_DU } from '../../tools/policy/order-words.ts';
import { sentencesOf, withoutQuotes } from '../../tools/policy/orders.ts';

/** Longer ones are hard to tell from what an owner pasted. */
const LONGEST_REQUEST = 600;

/** What follows one of these in a sentence is somebody else's order, or a text. */
const SPEAKS_OF_WORDS =
  /\b(?:says?|said|write|translate|story|song|poem|scene|script|sentence|line|list|means?)\b/i;

/** Whether the owner wants a text, in which "How can I help you?" is no filler. */
export const asksForText = (text: string) => SPEAKS_OF_WORDS.test(text);

const CALLED_OFF = /\b(?:never ?mind|forget it)\b/i;

/** Matches where a sentence, or a part of it, begins with `what`. */
export function startingWith(what: string): RegExp {
  const start = `(?:^[\\s¿¡]*|[,;–—] | (?:so|and|und|et|y|e) )(?:(?:${COURTESIES}|${KANNST_DU}),? )*`;
  return new RegExp(`${start}(?<request>${what})(?![\\p{L}\\p{N}-])`, 'giu');
}

/** Each request that begins so, up to the next one or the end of its sentence. */
export function requestsIn(text: string, pattern: RegExp): string[] {
  const [own = ''] = withoutQuotes(text).split(/:(?:\s|$)/, 1);
  if (own.length > LONGEST_REQUEST || CALLED_OFF.test(own)) return [];
  return sentencesOf(own).flatMap((sentence) => {
    const found = [...sentence.matchAll(pattern)].filter(
      ({ index }) => !SPEAKS_OF_WORDS.test(sentence.slice(0, index)),
    );
    return found.map(({ 0: match, index, groups }, at) => {
      const start = index + match.length - (groups?.request?.length ?? 0);
      return sentence.slice(start, found[at + 1]?.index).trim();
    });
  });
}

const begins = (what: string) => {
  const pattern = startingWith(what);
  return (text: string) => requestsIn(text, pattern).length > 0;
};

/** "Start a project to compare e-bikes": the owner calls it by that name. */
export const asksForProject = begins(
  '(?:start|begin|create|open|launch|make|set up|starte?|beginne?|mache?|lance|commence|crée|empieza|inici[ae]|crea|cria|começ[ae]) ' +
    '(?:\\S+ ){1,3}?(?:project|projekt|projet|proyecto|projeto)(?=$|[,.!?]| (?:to|for|about|on|that|which|where|and|called|um|für|pour|para) )',
);

/** Work of any kind that a vorl can't do by talking, and how it goes. */
export const asksForWork = begins(
  'find|research|look (?:up|into|for)|search|check|compare|book|order|buy|plan|prepare|organi[sz]e|sort|monitor|track|investigate|arrange|get me|build|put together|figure out|(?:did|have) you (?:start|beg[iu]n|find|found)\\w*',
);

export const asksWhetherSent = begins(
  '(?:did|have) you (?:already )?(?:(?:sen[dt]|e-?mail|text|message|forward)\\w*|(?:tell|told)(?! (?:me|us|any))|(?:write|written|repl(?:y|ied)) to|let \\S+ know)|(?:is|was|has) (?:\\S+ ){1,3}sent(?=\\W*$| (?:yet|to))|' +
    'hast du .*(?:geschickt|gesendet|geschrieben|bescheid)|(?:as-tu|tu as) .*(?:envoyé|écrit|répondu)|(?:has )?(?:envi|mand|escri)\\w+(?:aste|iste|ado|ito)',
);

const KEEP = startingWith(
  "(?:remember|keep in mind|don't forget|(?:make a )?note)(?: this| that| my| our| i| we)|merke? dir|retiens que|souviens-toi que|n'oublie pas que|(?:recuerda|acuérdate de) que|(?:lembra-te|lembre-se|lembra)(?: de)? que",
);

/** "Remember that my sister is called Ana". "Remember that I told you?" is a question. */
export const asksToRemember = (text: string) => requestsIn(text, KEEP).some((words) => !words.endsWith('?'));
