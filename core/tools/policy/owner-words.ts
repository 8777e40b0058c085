// The words that tell whom or what an owner means.

import { plainName } from '../../foundation/text/look-alikes.ts';
import { MAIL_ADDRESS } from '../../foundation/text/sites.ts';
import { withoutAccents, wordSet, wordsOf } from '../../foundation/text/text.ts';
import { FAMILY_NICKNAMES } from './order-words.ts';

/**
 * Words that never name anyone. Most are how one speaks of mail and chats: a stranger could call themselves or a group so,
 * and wait for "Answer the new messages", "Send it to the trash" or "Ask Google".
 */
const NAME_STOP_WORDS = wordSet(
  `the and for with from too also that this your you are was has have will not about regarding please thanks thank hello
  dear mail email message reply forward info team support admin service services sales contact office accounts
  billing help news noreply update request my our hi hey yes no sorry inbox mailbox mails emails gmail outlook whatsapp
  messages question questions replies answers sender unread new newest latest last recent first old spam junk folder
  attachment important urgent chat chats group groups text texts now today tonight tomorrow morning evening night day
  monday tuesday wednesday thursday friday saturday sunday week weekend number one ones other others all everything people any can don its they und ist mit fur von auf que con les
  trash bin archive archiv papierkorb draft drafts notes note calendar kalender printer drucker disk newsletter everybody list lists cloud server
  settings security address updates marketing google siri alexa wikipedia internet web`,
);

const tellingWords = (text: string) => plainWords(text).filter((word) => !NAME_STOP_WORDS.has(word));

const EMAIL_ADDRESS = new RegExp(MAIL_ADDRESS, 'gu');

/** Tell whom a name means only when nothing else does: "Mrs Patel" may be "Sunita Patel" in the chats. */
const TITLES = wordSet(
  `mr mrs ms miss dr prof aunt auntie uncle herr frau tante onkel madame monsieur senora senor don dona
  der die den dem das mein meine meiner meinem meinen le la mon ma el mi il mio mia o meu minha de mijn`,
);

/** "Anna" and "Hannah" for "Ana", "Mark" for "Marc": without vowels, and with one letter for each sound */
export const soundOf = (words: string): string =>
  words
    .replace(/ph|v/g, 'f')
    .replace(/[cq]/g, 'k')
    .replace(/\bh?[aeiouy]/g, '0')
    .replace(/\B[aeiouyhw]|(.)(?=\1)/g, '');

/** Whether two names may be one person's: "Ana" and "Ana Sousa", "my mother" and "Mum". On a call, only their sound counts. */
export function mayBeSame(one: string, other: string, asMeant: (word: string) => string = String): boolean {
  const [few = [], many = []] = [telling(one), telling(other)].sort((a, b) => a.length - b.length);
  const isFor = (word: string) => (name: string) =>
    asMeant(word) === asMeant(name) ||
    FAMILY_NICKNAMES.some((names) => names.includes(word) && names.includes(name));
  return few.length > 0 && few.every((word) => many.some(isFor(word)));
}

/** The words of a text that tell whom or what it means. */
export function telling(name: string): string[] {
  const words = tellingWords(name);
  const names = words.filter((word) => !TITLES.has(word));
  return names.length > 0 ? names : words;
}

/** The words for comparing names: lower case, without accents, and "Νora" with a Greek letter like "Nora". */
export const plainWords = (text: string): string[] =>
  wordsOf(withoutAccents(plainName(text.replace(/\p{DI}/gu, ''))));

/** The distinct email addresses in a text. */
export function addressesIn(text: string): string[] {
  const found = text.match(EMAIL_ADDRESS) ?? [];
  return [...new Set(found.map(plainAddress))];
}

/** Whether every recipient is among the named; nobody named or nobody written to is a no. */
export function allNamed(named: string[] = [], recipients: string[] = []): boolean {
  const known = new Set(named.map(plainAddress));
  return recipients.length > 0 && recipients.every((address) => known.has(plainAddress(address)));
}

function plainAddress(address: string): string {
  return address.trim().toLowerCase();
}
