// What an owner asks their vorl to do, and what they ask whether it was done. The first words of a sentence decide.

const COURTESIES = [
  '(?:hi|hey|hello|good (?:night|morning|evening)|thanks?(?: you)?|ok(?:ay)?|yes|and|also|then|now|please|just)',
  "(?:(?:can|could|would|will) you|i(?:'d| would) like you to|i (?:want|need) you to)",
  '(?:hallo|danke|gute nacht|bitte|und|dann|salut|merci|bonne nuit|et|hola|gracias|buenas noches|por favor|y|olá|obrigad[oa]|boa noite|e)',
  // Whom they talk to: "Pip, wake me at 7."
  '\\p{L}+(?=,)',
].join('|');

/** Longer ones are hard to tell from what an owner pasted. */
const LONGEST_REQUEST = 600;

/** What follows one of these in a sentence is somebody else's order, or a text. */
const SPEAKS_OF_WORDS = /\b(?:says?|said|write|translate|story|song|poem|lyrics|scene|line|list|means?)\b/i;

const CALLED_OFF = /\b(?:never ?mind|forget it)\b/i;

/** Matches where a sentence, or a part of it, begins with `what`. */
export function startingWith(what: string): RegExp {
  const start = `(?:^[\\s¿¡]*|[,;–—] | (?:so|and|also|also|und|et|y|e) )(?:(?:${COURTESIES}),? )*`;
  return new RegExp(`${start}(?<order>${what})(?![\\p{L}\\p{N}-])`, 'giu');
}

/** Each order that begins so, up to the next one or the end of its sentence. */
export function ordersIn(text: string, pattern: RegExp): string[] {
  const own = ownWords(text);
  if (own.length > LONGEST_REQUEST || CALLED_OFF.test(own)) return [];
  return own.split(/(?<=[.!?…])\s+|\n+/).flatMap((sentence) => {
    const found = [...sentence.matchAll(pattern)].filter(
      ({ index }) => !SPEAKS_OF_WORDS.test(sentence.slice(0, index)),
    );
    return found.map(({ 0: match, index, groups }, at) => {
      const start = index + match.length - (groups?.order?.length ?? 0);
      return sentence.slice(start, found[at + 1]?.index).trim();
    });
  });
}

/** Without what is quoted, pasted or dictated. */
function ownWords(text: string): string {
  return text
    .replaceAll('’', "'")
    .replace(/["“”„«»`].*?(?:["“”„«»`]|$)/gs, '_')
    .replace(/:\s.*$/s, '')
    .trim();
}

const PROJECT = startingWith(
  [
    '(?:start|begin|create|open|launch|make|set up)(?: me)? (?:an?|another|this|it|that)(?: \\S+){0,2}? project(?=$|[,.!?]| (?:to|for|about|on|that|which|where|and|called))',
    '(?:starte?|beginne?|mache?) (?:\\S+ ){1,3}?projekt',
    '(?:lance|commence|démarre|crée) (?:\\S+ ){1,3}?projet',
    '(?:empieza|inicia|crea|comienza) (?:\\S+ ){1,3}?proyecto',
    '(?:começ[ae]|inici[ae]|cri[ae]) (?:\\S+ ){1,3}?projeto',
  ].join('|'),
);

const REMEMBER = startingWith(
  [
    'remember (?:this|that(?! (?:time|day|night|one|guy|song|film|movie)))',
    "merke? dir|retiens que|souviens-toi que|n'oublie pas que|(?:recuerda|acuérdate de) que",
    '(?:lembra-te|lembre-se|não te esqueças|não se esqueça)(?: de)? que',
  ].join('|'),
);

const WORK = startingWith(
  'find|research|look (?:up|into|for)|search|check|compare|book|order|buy|plan|prepare|organi[sz]e|sort|monitor|track|investigate|arrange|get me|build|put together|figure out',
);

const WAS_IT_SENT = startingWith(
  [
    '(?:did|have) you (?:already )?(?:sen[dt]|e-?mail(?:ed)?|text(?:ed)?|messaged?|tell|told|forward(?:ed)?|(?:write|written|repl(?:y|ied)) to|let \\S+ know)',
    '(?:is|was|has) (?:it|that|the \\S+|my \\S+) (?:already |been )*sent',
    'hast du .*(?:geschickt|gesendet|geschrieben|bescheid)|(?:as-tu|tu as) .*(?:envoyé|écrit|répondu)',
    '(?:enviaste|mandaste|escribiste|escreveste|has (?:enviado|mandado|escrito))',
  ].join('|'),
);

const begins = (pattern: RegExp) => (text: string) => ordersIn(text, pattern).length > 0;

/** "Start a project to compare e-bikes": the owner calls it by that name. */
export const asksForProject = begins(PROJECT);

/** Work of any kind that a vorl can't do by talking. */
export const asksForWork = begins(WORK);

export const asksWhetherSent = begins(WAS_IT_SENT);

/** "Remember that my sister is called Ana". "Remember that I told you?" is a question. */
export const asksToRemember = (text: string) => !text.trim().endsWith('?') && begins(REMEMBER)(text);
