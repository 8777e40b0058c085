import { wordsOf } from '../../foundation/text/text.ts';
import { asksForNumbers, peopleIn } from './orders.ts';
import { sentencesOf, withoutCourtesies } from './requests.ts';

/** Shorter words stand in every letter. */
const SHORTEST_THING = 4;
/** "I lost my phone" in "Tell Bob I lost my phone" */
const TOLD = / (?:i|we|he|she|they|ich|wir|dass|je|yo|que|io|che|eu|ik|dat)(?!\p{L}).*/iu;

/** What the owner asks to be passed on, where it holds a number or a code: "Send Bob the plumber's number" */
export function thingsAskedFor(text: string): string[] {
  const orders = sentencesOf(text).map((sentence) => withoutCourtesies(sentence).replace(TOLD, ''));
  return orders.filter(asksForNumbers).flatMap((order) => {
    const people = wordsOf(peopleIn(order)?.join(' ') ?? '');
    // An order begins with what is to be done.
    const things = wordsOf(order).slice(1);
    return things.filter((word) => word.length >= SHORTEST_THING && !people.includes(word));
  });
}
