// Whom the owner means by a name. Nobody guesses that: the card of a first message shows the whole address or chat, and with a yes it
// is the one that they call so.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { ToolDescription } from '../tool.ts';
import { FAMILY_NICKNAMES } from './order-words.ts';
import { addressesIn, mayBeSame, plainWords, telling } from './owner-words.ts';
import { asRequest, withoutCourtesies } from './requests.ts';

/** Whom the owner named, and the order in which they did. */
export interface Named {
  name: string;
  words: string;
  /** The vorl called them so: "Shall I tell Ana?" */
  isOffered?: boolean;
}

interface Target {
  /** An address, or a chat's name. */
  to: string;
  isChat: boolean;
}

/** The owner's latest yes comes last. They call one address and one chat so at most. */
export interface KnownPerson extends Target {
  name: string;
  /** Not noted of those who have been known for long. */
  since?: string;
}

const LONG_MS = 30 * DAY_MS;

type Reached = Pick<
  ToolDescription,
  'recipients' | 'answering' | 'chat' | 'knownSince' | 'namesakes' | 'isStranger'
>;

const targetsOf = ({ recipients = [], chat }: Reached): Target[] =>
  chat === undefined ? recipients.map((to) => ({ to, isChat: false })) : [{ to: chat, isChat: true }];

/** What those are called who get a message, as far as a mail or WhatsApp tells. */
const shownNames = ({ answering = [], chat = '' }: Reached): string =>
  [...answering.map(({ name }) => name), chat].join(' ').trim();

/** Whether the owner has known all who get a message for a month, as they have their mother. Who sells them something mostly is new. */
export function areKnownForLong(store: Store, vorl: Vorl, call: Reached, now: string): boolean {
  const before = timeAfter(new Date(now), -LONG_MS);
  const isOld = ({ name, since = '' }: KnownPerson) =>
    since <= before || FAMILY_NICKNAMES.flat().includes(name);
  const old = peopleOf(store, vorl).filter(isOld);
  return (
    (call.knownSince !== undefined && call.knownSince <= before) ||
    targetsOf(call).every((target) => old.some((one) => isSame(one, target)))
  );
}

/** By which of these names the owner means each who gets a message; undefined for somebody whom they may not mean. */
export function namesFor(store: Store, vorl: Vorl, named: Named[], call: Reached) {
  const people = peopleOf(store, vorl);
  return targetsOf(call).map((target) => named.find((one) => means(people, one, target))?.name);
}

function means(people: KnownPerson[], { name, words }: Named, target: Target): boolean {
  const { to, isChat } = target;
  const [address] = addressesIn(name);
  // In "a@b.example.My flight", nobody can tell where the address ends.
  if (address) return !isChat && address === to && !/\p{Ll}\.\p{Lu}/u.test(name.split('@').pop() ?? '');
  const one = calledSo(people, { name, words });
  return one !== undefined && isSame(one, target);
}

/** By "Ana" they mean whom they last said yes to, and by "Email Ana" the last of those who got a mail. */
function calledSo(people: KnownPerson[], { name, words }: Named): KnownPerson | undefined {
  const way = wayIn(words);
  return people.findLast((one) => one.name === plain(name) && (!way || one.isChat === (way === 'chat')));
}

const isSame = (one: Target, other: Target) => one.to === other.to && one.isChat === other.isChat;

/**
 * What a message's card says of the name that the owner has for whoever gets it, and what to note with their yes. Null where they
 * said none, or where it is clear.
 */
export function introduce(store: Store, vorl: Vorl, named: Named[], call: Reached, since: string) {
  const people = peopleOf(store, vorl);
  const [target, more] = targetsOf(call);
  // A command reaches sites.
  const isPerson = target && (target.isChat || target.to.includes('@'));
  if (!isPerson || more || named.some((one) => means(people, one, target))) return null;
  const shown = shownNames(call) || target.to.replace(/@.*/, '');
  const [one, another] = named.length > 1 ? named.filter(({ name }) => mayBeSame(name, shown)) : named;
  if (!one || another || !plain(one.name) || addressesIn(one.name).length > 0) return null;

  const { name, words } = one;
  const before = calledSo(people, one);
  const way = wayIn(words);
  // Whoever answers an advert may call themselves like the owner's wife.
  const isStranger = call.isStranger && !people.some((one) => isSame(one, target));
  // "The host" is another one on each journey, and "Ana Sousa's boss" isn't Ana.
  const isTheirName = mayBeSame(name, shown) || FAMILY_NICKNAMES.flat().includes(plain(name));
  if (!isTheirName || isStranger || one.isOffered || (way && target.isChat !== (way === 'chat')))
    return before
      ? { reason: `By “${name}” you usually mean ${whom(before)}, so check whom this goes to.`, people }
      : null;
  // A yes to a message for one Rui is none to what they tell the other. Who is called just so is meant first.
  const isOther = (other: string) => mayBeSame(name, other) && plain(other) !== plain(shown);
  const other = plain(shown) !== plain(name) && call.namesakes?.find(isOther);
  if (other)
    return { reason: `By “${name}” you may also mean ${quoted(other)}, so check whom this goes to.`, people };
  const known = { ...(people.find((one) => isSame(one, target)) ?? { since }), ...target, name: plain(name) };
  const others = people.filter((one) => one.name !== known.name || one.isChat !== known.isChat);
  // "Email Ana" doesn't say that "Tell Ana" means a mail, too.
  const onThatWay = before ? people.with(people.indexOf(before), known) : [known, ...people];
  const noLonger = before ? `, and no longer for ${whom(before)}` : '';
  // Only the open chat tells, and who wrote there would see that it was read.
  const it = target.isChat ? `the chat ${quoted(target.to)} (if you have written there before)` : target.to;
  return {
    reason: `From now on, I take “${name}” for ${it}${noLonger}.`,
    people: way ? onThatWay : [...others, known],
  };
}

const whom = ({ to, isChat }: Target) => (isChat ? `the chat ${quoted(to)} in WhatsApp` : to);

export const notePeople = (store: Store, vorl: Vorl, people: KnownPerson[]): void =>
  store.setKvJson(keyOf(store, vorl), people);

/** Whom the owner wrote to by an address is no stranger, whatever they call them next time. */
export const noteTyped = (store: Store, vorl: Vorl, addresses: string[], since: string): void => {
  const people = peopleOf(store, vorl);
  const typed = addresses
    .filter((to) => !people.some(({ name }) => name === to))
    .map((to) => ({ name: to, to, isChat: false, since }));
  if (typed.length > 0) notePeople(store, vorl, [...typed, ...people]);
};

/** Any group can be called "Ana" by now. Tells whether somebody was called so. */
export const forgetChat = (store: Store, vorl: Vorl, chat: string): boolean => {
  const isIt = ({ to, isChat }: Target) => isChat && plainWords(to).join() === plainWords(chat).join();
  const people = peopleOf(store, vorl);
  const others = people.filter((one) => !isIt(one));
  notePeople(store, vorl, others);
  return others.length < people.length;
};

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
