// What is said on a voice call: whether it was a goodbye, and whether the answer needs thought.

import { wholeWords, wordSet } from '../../foundation/text/text.ts';

/**
 * The g flag lets one replace take out every goodbye in the text. Keep this pattern to replace:
 * test() on a global pattern remembers where it stopped and could miss the next match.
 */
const GOODBYE = wholeWords(
  [
    'bye(?:[ -]?bye)?',
    'good[ -]?bye',
    'good ?night',
    'see (?:you|ya) (?:later|soon|tomorrow|then)',
    '(?:talk|speak)(?: to you)? (?:later|soon|tomorrow)',
    'catch you later',
    'ttyl',
    "that['’]?s all(?: for now| I needed| I wanted)?",
    "that['’]?s everything",
    'hang up',
    'end (?:the )?call',
  ],
  'gi',
);

/** All that may stand beside a goodbye: with any other word, the owner still wants something. */
const GOODBYE_COMPANY = wordSet(
  `thanks thank you so much very ok okay alright all right cool great perfect awesome nice good sure yes yep
  yeah cheers take care have a day one now for then the call that is it i m we ll well and love lovely`,
);

/** Whether both have said goodbye, so that the vorl can hang up. */
export function isCallGoodbye(ownerText: string, reply: string): boolean {
  return isShortStatement(ownerText, 10) && isShortStatement(reply, 30) && saysOnlyGoodbye(ownerText);
}

function saysOnlyGoodbye(text: string): boolean {
  // A space goes in for each goodbye so that the words around it don't run together.
  const rest = text.replace(GOODBYE, ' ');
  // An unchanged text held no goodbye, so "thanks" alone fails. A bare "bye" leaves no words,
  // which passes. "don't hang up" leaves "don" and "t", which aren't in the list, so the call goes
  // on. Letters are matched in runs, which is why the list has "ll" and "m" as words.
  return (
    rest !== text && (rest.toLowerCase().match(/\p{L}+/gu) ?? []).every((word) => GOODBYE_COMPANY.has(word))
  );
}

function isShortStatement(text: string, mostWords: number): boolean {
  const words = spokenWords(text);
  // Empty text is no statement, and a question mark anywhere rules it out.
  return words > 0 && words <= mostWords && !text.includes('?');
}

/**
 * Words that small talk uses too, such as "look", "call" or "tell", count only with what follows
 * them. Stems ending in \w* take in all their forms: "schedul" covers "schedule" and "scheduling".
 */
const REQUEST = wholeWords([
  'remind|reminders?|alarms?|timers?|appointments?|book|booked|bookings?|send|sending|sent|text|texting|reply|replies',
  'whatsapp|lookup|google|find|buy|bought|pay|paying|payments?|save|saving|remember|forget|set|ring|ping',
  'allow|deny|decline|accept',
  '(?:schedul|reserv|e-?mail|messag|forward|respond|search|check|track|research|investigat|summari[sz]|translat)\\w*',
  '(?:calculat|convert|compar|order|purchas|transfer|invoic|delet|remov|cancel|renam|creat|draft|confirm|approv)\\w*',
  'look(?:ing)? (?:up|into|for|at)',
  'add (?:to|it|this|that)',
  'writ(?:e|ing) (?:an?|the|to|up)',
  'call(?:ing)? (?:him|her|them|my|me|up|back|mum|mom|dad)',
  'tell (?:him|her|them|my|mum|mom|dad)',
  'let \\w+ know',
  'follow[ -]?up',
  'go ahead',
  'do (?:it|that)',
]);

const CURRENT_FACT = wholeWords([
  'weather|forecast|temperature|prices?|costs?|news|headlines?|scores?|elections?|stocks?|crypto|bitcoin|traffic',
  "flights?|directions|latest|current|currently|today['’]?s|tonight|tomorrow|yesterday|live",
  'how (?:much|many)|exchange rate|share price|opening hours|who won|who wins|who is winning|right now',
  'open (?:until|till)|clos(?:e|es|ing) (?:at|today|tonight)|what (?:time|date|day)',
  'when (?:is|are|does|did|will)|where (?:is|can|do)',
  'this (?:week|weekend|month|morning|afternoon|evening)|next (?:week|month)',
]);

const SOMETHING_OF_THEIRS = wholeWords([
  'my (?:calendar|inbox|e-?mails?|messages?|whatsapp|files?|documents?|notes?|projects?|tasks?|accounts?|bank|balance)',
  'my (?:schedule|reminders?|contacts?|photos?|folders?|invoices?|orders?|bookings?|diary|agenda|to-?do|list)',
]);

/** "Yes" to what? Such an answer means what the vorl said before it. */
const SHORT_ANSWER =
  /^(?:yes|yeah|yep|yup|ok|okay|sure|alright|no|nope|nah|cancel|stop|don['’]?t|do not|please|go on|go ahead|do it)\b/i;

/** Whether a call's next reply needs thought: everything but small talk does. */
export function needsThought({ text, lastVorl }: { text: string; lastVorl: string }): boolean {
  const said = text.trim();
  // Silence and digits go to the careful side: "table for 2" needs thought though no pattern below
  // knows it.
  if (!said || /\d/.test(said)) return true;
  if ([REQUEST, CURRENT_FACT, SOMETHING_OF_THEIRS].some((pattern) => pattern.test(said))) return true;
  const words = spokenWords(said);
  const answersSomething = SHORT_ANSWER.test(said) || lastVorl.trimEnd().endsWith('?');
  // Six words or fewer lean on what was said before, so "the blue one" needs thought after "Blue
  // or green?" but not after a statement. Between 7 and 40 words, only the checks above can ask
  // for thought.
  return words > 40 || (words <= 6 && answersSomething);
}

function spokenWords(text: string): number {
  return text.match(/\S+/g)?.length ?? 0;
}
