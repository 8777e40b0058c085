// What the owner says after an order, and what it refers to.

import { DOES } from './order-words.ts';
import { QUESTION, says, withoutCourtesies } from './requests.ts';

/** "Ok" and "thanks" may mean the draft, and not that it should go. */
const GO_AHEAD = /^(?:send(?: it| that)?|go ahead|do it)(?: now| off| then)?[.!]*$/i;
const LONGEST_ANSWER = 12;
const ASKS_ANEW =
  /\?|\b(?:read|check|summari[sz]e|summary|translate|explain|look|show|find|open)\b|\b(?:tell|give|get|send|text|write|wish|remind|wake|call) me\b|\bwrite an?\b|^(?:compare|plan|list|create|build|sort|continue|start|begin|set|book|buy|order|pay|play|turn|draft|prepare|delete|add .* to)\b/i;

/** "Ana Silva", "it's ana@mail.test" */
const ONLY_NAME =
  /^(?:(?:it's|it is|that's|to|the|my|his|her|their|is|use|address|number|chat|e-?mail|mail|at|on|whatsapp) )*(?:\S+@\S+|[^\s@]+(?: \p{Lu}\S*){0,2})$/u;

/** "To whom?", "What's her address?" */
export const asksForPerson = says(
  'whom?|which (?:chat|one|person)|address|e-?mail|number|wem|wen|adresse|nummer|à qui|quién|correo|chi|quem',
);

export const speaksOfSending = says('send(?:ing)?|sent|go out');

/** "Send it", "Yes, go ahead": what was wanted before may go now. */
export function isGoAhead(text: string): boolean {
  return GO_AHEAD.test(withoutCourtesies(text));
}

/** Whether this only completes what was asked for before. */
export function isAnswer(text: string): boolean {
  return (
    isGoAhead(text) ||
    (text.trim().split(/\s+/, LONGEST_ANSWER + 1).length <= LONGEST_ANSWER &&
      !QUESTION.test(text) &&
      !ASKS_ANEW.test(text))
  );
}

export function isOnlyName(text: string): boolean {
  const said = withoutCourtesies(text);
  return isAnswer(text) && !isGoAhead(text) && ONLY_NAME.test(said.charAt(0).toLowerCase() + said.slice(1));
}

/** "Tell her" and "Reply that" name someone whom the owner spoke of just before. */
export const isPronoun = (name: string) =>
  /^(?:him|her|them|ihm|ihr|ihnen|reply|answer|respond)$/i.test(name);

/** The only one who is named in the last of the owner's messages that names anybody, newest first; "" when that isn't clear. */
export function personMeant(texts: string[]): string {
  const people = texts.map(peopleIn).find(({ size }) => size > 0);
  return people?.size === 1 ? ([...people][0] as string) : '';
}

/** Names show by their capitals, and at the beginning of a sentence by what somebody does: "Bob just called." */
const NAMES = new RegExp(
  `(?<=[\\p{L}\\p{N}',] )\\p{Lu}[\\p{L}\\p{M}-]+(?: \\p{Lu}[\\p{L}\\p{M}-]+)*|(?<!\\S)\\p{Lu}[\\p{L}\\p{M}-]+(?= (?:${DOES}) )`,
  'gu',
);
const NO_PERSON =
  /^(?:he|she|it|that|this|there|who|what|where|when|how|whatsapp|gmail|outlook|slack|\p{L}+day)$/iu;

function peopleIn(text: string): Set<string> {
  return new Set(text.match(NAMES)?.filter((name) => !NO_PERSON.test(name)));
}
