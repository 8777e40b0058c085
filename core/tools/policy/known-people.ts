// Whom the owner means by a name. Nobody guesses that: the card of a first message shows the whole address or chat, and with a yes it
// is the one that they call so.

import type { Store } from '../../foundation/storage/store.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { ToolDescription } from '../tool.ts';
import { addressesIn, mayBeSame, plainWords, telling } from './owner-words.ts';
import { asRequest, withoutCourtesies } from './requests.ts';

/** Whom the owner named, and the order in which they did. */
export interface Named {
  name: string;
  words: string;
}

interface Target {
  /** An address, or a chat's name. */
  to: string;
  isChat: boolean;
}

export interface KnownPerson extends Target {
  name: string;
  /** Not only where the owner says the way, as in "Email Ana". */
  isPlain: boolean;
}

type Reached = Pick<ToolDescription, 'recipients' | 'answering' | 'chat'>;

const targetsOf = ({ recipients = [], chat }: Reached): Target[] =>
  chat === undefined ? recipients.map((to) => ({ to, isChat: false })) : [{ to: chat, isChat: true }];

/** What those are called who get a message, as far as a mail or WhatsApp tells. */
export const shownNames = ({ answering = [], chat = '' }: Reached): string =>
  [...answering.map(({ name }) => name), chat].join(' ').trim();

/** By which of these names the owner means each who gets a message; undefined for somebody whom they may not mean. */
export function namesFor(store: Store, vorl: Vorl, named: Named[], call: Reached) {
  const people = peopleOf(store, vorl);
  return targetsOf(call).map((target) => named.find((one) => means(people, one, target))?.name);
}

function means(people: KnownPerson[], { name, words }: Named, target: Target): boolean {
  const { to, isChat } = target;
  const [address] = addressesIn(name);
  if (address) return !isChat && address === to;
  if (isNumber(name)) return isChat && digitsOf(name).replace(/^00/, '') === digitsOf(to);
  const called = people.filter((one) => one.name === plain(name));
  const way = wayIn(words);
  const fits = called.filter((one) => (way ? one.isChat === (way === 'chat') : one.isPlain));
  const [one, another] = way || fits.length > 0 ? fits : called;
  return one !== undefined && !another && isSame(one, target);
}

const isSame = (one: Target, other: Target) => one.to === other.to && one.isChat === other.isChat;

/**
 * What a message's card says of the name that the owner has for whoever gets it, and what to note with their yes. Null where they
 * said none, or where it is clear.
 */
export function introduce(store: Store, vorl: Vorl, named: Named[], call: Reached) {
  const people = peopleOf(store, vorl);
  const [target, more] = targetsOf(call);
  // A command reaches sites.
  const isPerson = target && (target.isChat || target.to.includes('@'));
  if (!isPerson || more || named.some((one) => means(people, one, target))) return null;
  const shown = shownNames(call) || target.to.replace(/@.*/, '');
  const [one, another] = named.length > 1 ? named.filter(({ name }) => mayBeSame(name, shown)) : named;
  const { name, words } = one ?? { name: '', words: '' };
  if (another || !plain(name) || addressesIn(name).length > 0 || isNumber(name)) return null;

  const others = people.filter((one) => one.name === plain(name) && !isSame(one, target)).map(whom);
  // "Ana" is "Ana Sousa" on the card.
  const isShown = plainWords(name).every((word) => plainWords(shown).includes(word));
  const called = new Set([plain(name), isShown ? plain(shown) : plain(name)]);
  const isNoted = (one: KnownPerson) => called.has(one.name) && isSame(one, target);
  const isPlain = !wayIn(words) || people.some((one) => isNoted(one) && one.isPlain);
  return {
    reason:
      others.length > 0
        ? `By “${name}” you may also mean ${others.join(' or ')}, so check whom this goes to.`
        : `From now on, I take “${name}” for ${whom(target)}.${target.isChat ? ' If it is a group, others chose its name.' : ''}`,
    people: [
      ...people.filter((one) => !isNoted(one)),
      ...[...called].map((name) => ({ ...target, name, isPlain })),
    ],
  };
}

const whom = ({ to, isChat }: Target) => (isChat ? `the chat “${to}”` : to);

export const notePeople = (store: Store, vorl: Vorl, people: KnownPerson[]): void =>
  store.setKvJson(keyOf(store, vorl), people);

const keyOf = (store: Store, { id }: Vorl) => `people.${store.ownerOfVorl(id)?.id}`;
const peopleOf = (store: Store, vorl: Vorl) => store.getKvList<KnownPerson>(keyOf(store, vorl));

/** Empty for what names nobody, such as "new messages". */
const plain = (name: string) => (telling(name).length > 0 ? plainWords(name).join(' ') : '');

/** "Email Ana", "Answer the mail from Ana", "Text Ana" */
function wayIn(words: string): 'mail' | 'chat' | null {
  const order = withoutCourtesies(asRequest(words));
  if (/^(?:e-?mail|(?:answer|reply to|respond to) (?:the )?e?-?mail) /i.test(order)) return 'mail';
  return /^(?:whats ?app|te?xt) /i.test(order) ? 'chat' : null;
}

const isNumber = (name: string) => digitsOf(name).length >= 7;
const digitsOf = (name: string) => name.replace(/\D/g, '');
