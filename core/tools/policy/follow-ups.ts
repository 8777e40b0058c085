// What the owner says after an order, and what it refers to.

/** "Ok" and "thanks" may mean the draft, and not that it should go. */
const GO_AHEAD =
  /^(?:(?:yes|yep|ok|okay|sure|great|perfect|good|fine|looks good|please|thanks|and|then|now),? )*(?:send it|send that|send|go ahead|do it)(?: now| off| please| then)?[.!]*$/i;
const LONGEST_ANSWER = 12;
const ASKS_ANEW =
  /\?|^(?:what|how|who|why|which|when|where|is|are|did|does|has)\b|\b(?:read|check|summari[sz]e|summary|translate|explain|look|show|find|open)\b/i;

const AROUND_NAMES =
  /\b(?:it's|its|it is|that's|to|the|my|his|her|their|is|use|with|at|on|chat|called|whatsapp|e-?mail|mail|address|number|please|and)\b/gi;
const ADDRESS = /(?<!\S)[^\s@]+@\S+/g;

/** "Send it", "Yes, go ahead": what was wanted before may go now. */
export function isGoAhead(text: string): boolean {
  return GO_AHEAD.test(text.trim());
}

/** Whether this only completes what was asked for before. */
export function isAnswer(text: string): boolean {
  return (
    isGoAhead(text) ||
    (text.trim().split(/\s+/, LONGEST_ANSWER + 1).length <= LONGEST_ANSWER && !ASKS_ANEW.test(text))
  );
}

/** "Ana Silva", "it's ana@mail.test" */
export function isOnlyName(text: string): boolean {
  if (isGoAhead(text) || !isAnswer(text)) return false;
  const words =
    text
      .replace(ADDRESS, '')
      .replace(AROUND_NAMES, '')
      .match(/[\p{L}\p{M}\p{N}-]+/gu) ?? [];
  return words.length <= 1 || (words.length <= 3 && words.every((word) => /^[\p{Lu}\d]/u.test(word)));
}

/** "Tell her" and "Reply that" name someone whom the owner spoke of just before. */
export const isPronoun = (name: string) => /^(?:him|her|them|reply|answer|respond)$/i.test(name);

/** The only one who is named in the message itself, or else in the one before it; "" when that isn't clear. */
export function personMeant(text: string, before: string): string {
  const [people] = [text, before].map(peopleIn).filter(({ size }) => size > 0);
  return people?.size === 1 ? ([...people][0] as string) : '';
}

/** Names show by their capitals, and at the beginning of a sentence by what somebody does: "Bob just called." */
function peopleIn(text: string): Set<string> {
  const names =
    text.match(
      /(?<!\S)[^\s@]+@[\w.-]+\w|(?<=[\p{L}\p{N}',] )\p{Lu}[\p{L}\p{M}-]+(?: \p{Lu}[\p{L}\p{M}-]+)*|(?<!\S)\p{Lu}[\p{L}\p{M}-]+(?= (?:just|has|is|was|asked|asks|called|wrote|writes|says|said|wants|sent) )/gu,
    ) ?? [];
  return new Set(names.filter((name) => !NO_PERSON.test(name)));
}
const NO_PERSON =
  /^(?:he|she|it|that|this|there|who|what|where|when|how|whatsapp|gmail|outlook|slack|(?:mon|tues|wednes|thurs|fri|satur|sun)day)$/i;
