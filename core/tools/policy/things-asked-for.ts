import { asksForNumbers, peopleIn } from './orders.ts';
import { telling } from './owner-words.ts';
import { sentencesOf, withoutCourtesies } from './requests.ts';

/** Shorter words stand in every letter, and so do these. */
const SHORTEST_THING = 3;
const EVERYWHERE =
  /^(?:wh(?:at|en|ere|ich)|wrote|sa(?:ys|id)|there|some|details|address|contact|links?|(?:tele)?phone|codes?|password|passwort|numbers?|nummer|adresse|telefon|n[uú]mero|numéro)$/;
/** "I lost my phone" in "Tell Bob I lost my phone" */
const TOLD = / (?:i|we|he|she|they|ich|wir|dass|je|yo|que|io|che|eu|ik|dat)(?!\p{L}).*/iu;

/**
 * What the owner asks to be passed on, where it holds a number or a code: "plumber" in "Send Bob the plumber's number".
 * Undefined when they don't ask for such a thing.
 */
export function thingsAskedFor(text: string): string[] | undefined {
  const orders = sentencesOf(text)
    .map((sentence) => withoutCourtesies(sentence).replace(TOLD, ''))
    .filter(asksForNumbers);
  if (orders.length === 0) return undefined;
  return orders.flatMap((order) => {
    const people = telling(peopleIn(order, true)?.join(' ') ?? '');
    // An order begins with what is to be done.
    return telling(order.replace(/^\S+/, '')).filter(
      (word) => word.length >= SHORTEST_THING && !EVERYWHERE.test(word) && !people.includes(word),
    );
  });
}
