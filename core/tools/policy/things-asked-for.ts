import { peopleIn } from './orders.ts';
import { telling } from './owner-words.ts';
import { says, sentencesOf, withoutCourtesies } from './requests.ts';

/** "It" is what the vorl has just told: "Send that to Bob", "Schick es Bob". */
const PASS_IT_ON = [
  `(?:send|forward|e-?mail|mail|text|pass|give|share|show|save|put|add|note) (?:\\S+ )?(?:it|this|that|these|those|them|both)(?! \\S+ing)`,
  '(?:schick|sende|leite|gib|speicher|trag|setz)\\p{L}* (?:\\S+ )?(?:es|das|sie|beides)|envoie-(?:l[ea]s?|lui)',
  '(?:m[aá]nda|env[ií]a|invia)(?:se|glie)?l[oaei]s?',
].join('|');

/** Whether a text asks for what was just said to be passed on: "Send it to Ana" */
export const passesItOn = says(PASS_IT_ON);

/** Shorter words stand in every letter, and so do these. */
const SHORTEST_THING = 3;
const EVERYWHERE =
  /^(?:wh(?:at|en|ere|ich)|time|date|place|name|wrote|sa(?:ys|id)|there|some|details|address|contact|links?|(?:tele)?phone|codes?|password|passwort|numbers?|nummer|adresse|telefon|n[uú]mero|numéro)$/;
/** "I lost my phone" in "Tell Bob I lost my phone" */
const TOLD = / (?:i|we|he|she|they|ich|wir|dass|je|yo|que|io|che|eu|ik|dat)(?!\p{L}).*/iu;

/** What the owner asks to be passed on: "plumber" in "Send Bob the plumber's number", nothing in "Tell Ana when I land". */
export const thingsOrdered = (text: string): string[] =>
  sentencesOf(text).flatMap((sentence) => thingsIn(withoutCourtesies(sentence).replace(TOLD, '')));

function thingsIn(order: string): string[] {
  const people = telling(peopleIn(order, true)?.join(' ') ?? '');
  // An order begins with what is to be done.
  return telling(order.replace(/^\S+/, '')).filter(
    (word) => word.length >= SHORTEST_THING && !EVERYWHERE.test(word) && !people.includes(word),
  );
}
