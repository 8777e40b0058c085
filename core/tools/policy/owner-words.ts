// Whether those whom the owner's words name are the ones that a message goes to.

import { withoutAccents, wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Addressee, ToolDescription } from '../tool.ts';
import { FAMILY_NICKNAMES, PEOPLE } from './order-words.ts';
import { AND_BETWEEN } from './orders.ts';
import { isShortFor } from './short-names.ts';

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

const EMAIL_ADDRESS = /[\p{L}\d][\p{L}\d._%+&'*!#$^{}|~-]{0,63}@(?:[\p{L}\d-]+\.)+\p{L}[\p{L}\d-]*/giu;

/** Tell whom a name means only when nothing else does: "Mrs Patel" may be "Sunita Patel" in the chats. */
const TITLES = wordSet(
  `mr mrs ms miss dr prof aunt auntie uncle herr frau tante onkel madame monsieur senora senor don dona
  der die den dem das mein meine meiner meinem meinen le la mon ma el mi il mio mia o meu minha de mijn`,
);

/**
 * Whether the names of an order mean everyone whom a call writes to, and nobody else whom the vorl knows. What the owner `said`
 * tells which of them are theirs: by "Nora Silva" in a question of the vorl's they may understand their friend Nora.
 */
export async function areMeant(
  names: string[],
  call: Pick<ToolDescription, 'answering' | 'chat' | 'namesakes'>,
  said: string,
): Promise<boolean> {
  const { namesakes } = call;
  const addressees = addresseesOf(call);
  const meant = new Set<string>();
  for (const addressee of addressees) {
    const called = names.find((name) => isCalled(name, addressee));
    if (called === undefined) return false;
    if (isUnique(called)) continue;
    // Who writes a mail chooses what they are called in it.
    const { address, knownAs = [addressee.name], isOnlyAnswered = false } = addressee;
    const own = asSaid(called, said);
    const name = own || called;
    if (!knownAs.some((one) => isCalled(name, { name: one, address }))) return false;
    if (!own && isOnlyAnswered) return false;
    // "Reply to Ana and Joe" doesn't say which of two Joes.
    if (meant.has(name)) return false;
    meant.add(name);
    const [first = name] = own ? [] : telling(name);
    const known = namesakes ? await namesakes(spellingsOf(first, addressee), addressee) : [];
    const mayBe = (other: Addressee) => isCalled(name, other) || (!own && isCalled(other.name, addressee));
    if (!known || known.some(mayBe)) return false;
  }
  return addressees.length > 0;
}

/** "Nora Silva" as the owner speaks of her: in full, or only "nora", or not at all */
function asSaid(name: string, said: string): string {
  const words = telling(name);
  const text = ` ${plainWords(said).join(' ')} `;
  return [words.join(' '), words[0] ?? ''].find((one) => text.includes(` ${one} `)) ?? '';
}

/** Who gets the message, as far as they have names. A group is often called "Ana, Tom". */
export const addresseesOf = ({ answering, chat }: Pick<ToolDescription, 'answering' | 'chat'>): Addressee[] =>
  answering ?? chat?.split(AND_BETWEEN).map((name) => ({ name })) ?? [];

const isUnique = (name: string) => addressesIn(name).length > 0 || isNumber(name);
export const isNumber = (name: string) => digitsOf(name).length >= 7;
const digitsOf = (name: string) => name.replace(/\D/g, '');

/**
 * Whether the owner's name for somebody fits this one: each word that they said has to. A sender and a group choose what
 * they are called and could stuff it with words, so only the ends of a name count.
 */
export function isCalled(name: string, { name: shown, address = '', knownAs = [] }: Addressee): boolean {
  const addresses = addressesIn(name);
  if (addresses.length > 0) return addresses.includes(plainAddress(address));
  if (isNumber(name)) return digitsOf(name).replace(/^00/, '') === digitsOf(shown);

  const said = telling(name);
  const isRole = said.every(isPlainRole);
  const fits = (one: string) => {
    const words = tellingWords(one.trim() || address.replace(/@.*/, ''));
    const telling = isRole ? byRole(words, address) : endsOf(words);
    return said.every((word) => telling.some((one) => standsFor(word, one)));
  };
  return said.length > 0 && [shown, ...knownAs].some(fits);
}

/** The words of a text that tell whom or what it means. */
export function telling(name: string): string[] {
  const words = tellingWords(name);
  const names = words.filter((word) => !TITLES.has(word));
  return names.length > 0 ? names : words;
}

/** The words by which somebody of that name can be found, as they may be written: "mum" also as "Mom", "Jose" as "José". */
function spellingsOf(name: string, { name: shown }: Addressee): string[] {
  const [longest = ''] = telling(name).toSorted((a, b) => b.length - a.length);
  const written = wordsOf(`${name} ${shown}`).filter((word) => standsFor(longest, plainWords(word).join('')));
  const family = FAMILY_NICKNAMES.find((names) => names.includes(longest)) ?? [];
  return [...new Set([longest.slice(0, 3), ...written, ...family])];
}

/** Whether somebody goes by a word like "Mum" or "Boss", as anybody could. */
export const isRole = (name: string): boolean => tellingWords(name).some((word) => ROLE.test(word));
const ROLE = new RegExp(`^(?:${PEOPLE})$`);

/** Many may be in one group: "Building neighbours" */
const isPlainRole = (word: string) => ROLE.test(word) && !/(?:[^s]s|ren)$/.test(word);

/**
 * "My mum" is "Mum mobile", but neither "Leo's mum" nor "Mama Leo". In their chats the owner has a "Joe Plumber", but "my boss"
 * isn't whose mail comes from "Hugo Boss".
 */
function byRole(name: string[], address: string): string[] {
  const isFamily = name.some((word) => FAMILY_NICKNAMES.some((names) => names.includes(word)));
  if (isFamily) return name.every((word) => ROLE.test(word) || OF_PHONES.test(word)) ? name : [];
  return address ? name.slice(0, 1) : endsOf(name);
}
const OF_PHONES = /^(?:mobile?|cell|phone|handy|movil|home|work)$/;

const endsOf = (name: string[]) => [...name.slice(0, 3), ...name.slice(-1)];

function standsFor(word: string, name: string): boolean {
  if (word === name) return true;
  const family = FAMILY_NICKNAMES.find((names) => names.includes(name));
  if (family) return family.includes(word);
  return isShortFor(word, name) || isShortFor(name, word);
}

/** The words for comparing names: lower case, without accents, and "Νora" with a Greek letter like "Nora". */
export function plainWords(text: string): string[] {
  return wordsOf(withoutAccents(text)).map((word) =>
    /\p{sc=Latin}/u.test(word)
      ? word.replace(/[^\p{sc=Latin}]/gu, (letter) => ALIKE.latin[ALIKE.letters.indexOf(letter)] ?? letter)
      : word,
  );
}

/** Greek and Russian letters, and those that they look like */
const ALIKE = { letters: 'αавβсςεенһιіјκкμмνηοоρрѕτтυхχуγζ', latin: 'aabbcceehhiijkkmmnnooppsttuxxyyz' };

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
