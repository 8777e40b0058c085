// What an owner asks their vorl for, and whether it was done. A request is a sentence, or a part of one, that begins with
// it, after courtesies.

import { LONGEST_REQUEST } from '../../tools/policy/deeds.ts';
import { wantsDraft } from '../../tools/policy/held-back.ts';
import { peopleIn } from '../../tools/policy/orders.ts';
import { clausesOf, sentencesOf, withoutCourtesies, withoutQuotes } from '../../tools/policy/requests.ts';

/** What follows one of these in a sentence is somebody else's order, or a text. */
export const SPEAKS_OF_WORDS =
  /\b(?:says?|said|write|translate|story|song|poem|scene|script|sentence|line|list|means?)\b/i;

/** Whether the owner wants a text, in which "How can I help you?" is no filler. */
export const asksForText = (text: string) => SPEAKS_OF_WORDS.test(text);

/** But not in "six heures et demie" */
const BEFORE_NEXT = / (?=(?:so|and|then|und|et|y|e) (?!a half|demie|quart|media|cuarto|meia|um quarto))/;

/** The clauses of each sentence, as a request may begin any of them. */
export function partsOf(text: string): string[][] {
  const [own = ''] = withoutQuotes(text).split(/:(?:\s|$)/, 1);
  if (own.length > LONGEST_REQUEST) return [];
  return sentencesOf(own).map((sentence) => {
    const parts = clausesOf(sentence).flatMap((clause) => clause.split(BEFORE_NEXT));
    const words = parts.findIndex((part) => SPEAKS_OF_WORDS.test(part));
    return parts.slice(0, words < 0 ? undefined : words + 1);
  });
}

export const requests = (text: string): string[] => partsOf(text).flat().map(withoutCourtesies);

const begins = (what: string) => {
  const pattern = new RegExp(`^(?:${what})(?![\\p{L}\\p{N}-])`, 'iu');
  return (text: string) => requests(text).some((request) => pattern.test(request));
};

/** Also what isn't plain enough to be sent unasked: "Text Ana: I'm late. Start without me." Beside a question it is a text. */
export function asksToWrite(text: string): boolean {
  const asked = requests(text);
  return (
    !wantsDraft(text) &&
    !asked.some((request) => request.includes('?')) &&
    asked.some((request) => !IN_LANGUAGE.test(request) && peopleIn(request)?.some(Boolean))
  );
}

/** "Answer in German" */
const IN_LANGUAGE = /^\S+ in \p{Lu}\p{L}+\W*$/u;

/** "Write a guide to Vienna", "Schreib Butter auf die Liste": it may be for nobody but the owner. */
export const writesDown = begins('(?:write(?! to )|schreib\\p{L}*|écri\\p{L}+|escr\\p{L}+|scriv\\p{L}+)');

/** "Write a text to my landlord", "Tell my daughter why the sky is blue": the reply may be all that they want. */
export const wantsWords = begins('write (?:an?|.* as)|tell .* (?:why|how|what)');

/** "Start a project to compare e-bikes": the owner calls it by that name. */
export const asksForProject = begins(
  '(?:start|begin|create|open|launch|make|set up|starte?|beginne?|mache?|lance|commence|crée|empieza|inici[ae]|crea|cria|começ[ae]) ' +
    '(?:\\S+ ){1,3}?(?:project|projekt|projet|proyecto|projeto)(?=\\W*$| (?:to|for|about|on|that|called|and|um|für|pour|para) )',
);

/** Work of any kind that a vorl can't do by talking, and how it goes. */
export const asksForWork = begins(
  '(?:find|research|look (?:up|into|for)|search|check|compare|book|order|buy|plan|prepare|organi[sz]e|sort|monitor|track|investigate|arrange|get me(?! up)|build|put together|figure out)(?!.*\\?)|(?:did|have) you (?:start|beg[iu]n|find|found)\\w*',
);

/** "Call an ambulance", "Call 112", but not "Call me Sam" */
export const asksToCall = begins('(?:call|phone|dial) (?:(?:an?|the|my|our) \\S+|some(?:body|one)|\\d+)');

export const asksWhetherSent = begins(
  '(?:did|have) you (?:already )?(?:(?:sen[dt]|e-?mail|text|message|forward)\\w*|(?:tell|told)(?! (?:me|us|any))|(?:write|written|repl(?:y|ied)) to|let \\S+ know)|(?:is|was|has) (?:\\S+ ){1,3}sent(?=\\W*$| (?:yet|to))|' +
    'hast du .*(?:geschickt|gesendet|geschrieben|bescheid)|(?:as-tu|tu as) .*(?:envoyé|écrit|répondu)|(?:has )?(?:envi|mand|escri)\\w+(?:aste|iste|ado|ito)',
);

/** How an owner has something noted: "Remember that my sister is called Ana" */
export const REMEMBER =
  "(?:remember|keep in mind|don't forget|(?:make a )?note)(?: this| that| my| our| i| we| \\S+'s)|merke? dir|retiens que|souviens-toi que|n'oublie pas que|(?:recuerda|acuérdate de) que|(?:lembra-te|lembre-se|lembra)(?: de)? que";
/** "Remember that I told you?" is a question. */
export const asksToRemember = begins(`(?:${REMEMBER})(?!.*\\?)`);

const CURRENT_INFO =
  /\b(?:search (?:for|online|up|it|that|the (?:web|internet|net))|look (?:(?:it|that|this|them) )?up|google|check (?:online|the (?:web|internet|net|news))|find out|on the (?:web|internet|net)|can you search|weather|forecast|(?<!\b(?:bad|good|great|sad|some) )news|headlines?|scores?|(?:stock|share) price|exchange rate|release date|opening hours|trending|in stock|how much (?:is|are|does|do|did|would)|prices? (?:of|for)|cost of|who won|latest|newest|near me|nearby|open (?:now|today|tomorrow|late|on \w*day)|what time (?:does|is)[\p{L}\p{N}' ]{1,30}\b(?:open|close|start|kick off)|when (?:does|is|do|will)[\p{L}\p{N}' ]{1,34}\b(?:come out|release|launch|start|open|close|air|play))\b/iu;

/** Whether the owner asks for something that a brain can't know by heart. */
export const needsCurrentInfo = (text: string) =>
  text.trim().length >= 8 && CURRENT_INFO.test(text.replaceAll('’', "'"));
