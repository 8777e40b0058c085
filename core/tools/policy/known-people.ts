// Whom the owner means by a name. Nobody guesses that: the card of a first message shows the whole address or chat, and with a yes it
// goes there unasked, as long as the name fits nobody else to whom they write.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { ToolDescription, ToolServices } from '../tool.ts';
import { FAMILY_NICKNAMES } from './order-words.ts';
import { isRole } from './orders.ts';
import { addressesIn, mayBeSame, plainWords, soundOf, telling } from './owner-words.ts';
import { says } from './requests.ts';

/** Whom the owner named, and how they began the order in which they did: "Answer Ana's mail" */
export interface Named {
  name: string;
  words: string;
  /** Aloud, "Ana" and "Anna" are one. */
  isHeard?: boolean;
}

interface Target {
  /** An address, or a chat's name. */
  to: string;
  isChat: boolean;
  isStranger?: boolean;
}

export interface KnownPerson extends Target {
  name: string;
  /** Not noted of those who have been known for long. */
  since?: string;
  /** When a vorl last wrote there for its owner. */
  last?: string;
}

const LONG_MS = 30 * DAY_MS;

type Reached = Pick<
  ToolDescription,
  'recipients' | 'answering' | 'chat' | 'knownSince' | 'lastWritten' | 'isStranger' | 'newFrom'
>;

const targetsOf = ({ recipients = [], chat, isStranger }: Reached): Target[] =>
  chat === undefined
    ? recipients.map((to) => ({ to, isChat: false, isStranger }))
    : [{ to: chat, isChat: true }];

/** What somebody who gets a message is called, as far as a mail or WhatsApp tells. */
const shownName = ({ answering = [] }: Reached, { to }: Target): string =>
  answering.find(({ address }) => address === to)?.name || to.replace(/@.*/, '');

/** Whether the owner has known all who get a message for a month, as they have their mother. Who sells them something mostly is new. */
export function areKnownForLong(store: Store, vorl: Vorl, call: Reached, now: string): boolean {
  const before = timeAfter(new Date(now), -LONG_MS);
  const isOld = ({ name, since = '' }: KnownPerson) => since <= before || isFamily(name);
  const old = peopleOf(store, vorl).filter(isOld);
  return (
    (call.knownSince !== undefined && call.knownSince <= before) ||
    targetsOf(call).every((target) => old.some((one) => isSame(one, target)))
  );
}

/** Whether the owner has also written to them in the last month. From whom they once bought a bike, they don't mean any more. */
function areFriends(store: Store, vorl: Vorl, call: Reached, now: string): boolean {
  const after = timeAfter(new Date(now), -LONG_MS);
  const lately = peopleOf(store, vorl).filter(({ name, last = '' }) => last > after || isFamily(name));
  const isInTouch =
    (call.lastWritten ?? '') > after ||
    targetsOf(call).every((target) => lately.some((one) => isSame(one, target)));
  return isInTouch && areKnownForLong(store, vorl, call, now);
}

/** By which of these names the owner means each who gets a message; undefined for somebody whom they may not mean. */
export function namesFor(store: Store, vorl: Vorl, named: Named[], call: Reached) {
  const people = peopleOf(store, vorl);
  return targetsOf(call).map((target) => named.find((one) => means(people, one, target))?.name);
}

function means(people: KnownPerson[], { name, words }: Named, target: Target): boolean {
  const { to, isChat } = target;
  const isStranger = target.isStranger !== false && !people.some((one) => isSame(one, target));
  const [address] = addressesIn(name);
  // They may have the address from a stranger, or mistype it. In "a@b.example.My flight", nobody can tell where it ends.
  if (address)
    return !isStranger && !isChat && address === to && !/\p{Ll}\.\p{Lu}/u.test(name.split('@').pop() ?? '');
  return isTheirWay(words, target) && people.some((one) => one.name === plain(name) && isSame(one, target));
}

const isSame = (one: Target, other: Target) => one.to === other.to && one.isChat === other.isChat;

/** "Ana Costa" is one person, in a chat and by mail, and so is "Mum". */
const isWhole = (name: string): boolean => telling(name).length > 1 || isFamily(name);
const isFamily = (name: string): boolean => FAMILY_NICKNAMES.flat().includes(plain(name));

interface Needs {
  readonly store: Store;
  readonly services: Pick<ToolServices, 'mail' | 'whatsapp'>;
}

/**
 * To whom the owner writes in the way that they mean, whichever vorl of theirs has the mailbox or WhatsApp, and whom they call by a name.
 * For a certain name it looks further back.
 */
async function everybody({ store, services }: Needs, vorl: Vorl, words: string, name = '') {
  // As the owner wrote it: to many servers, "João" and "Joao" are two.
  const called = wordsOf(name).find((word) => telling(name).includes(plainWords(word).join()));
  const vorls = store.listVorls().filter(({ ownerId }) => ownerId === vorl.ownerId);
  const found = vorls.map(async ({ id }) => {
    const [mails, chats] = await Promise.all([
      namesChat(words) ? [] : services.mail.peopleOf(id, called),
      namesMail(words) ? [] : services.whatsapp.latestChats(id, called),
    ]);
    return [
      ...mails.map(({ name, address }) => ({ name: name || address, to: address, isChat: false })),
      ...chats.map((name) => ({ name, to: name, isChat: true })),
    ];
  });
  return [...peopleOf(store, vorl), ...(await Promise.all(found)).flat()];
}

/** Who else in the owner's mail is called like somebody in these words, but not at that address: "Tell me when Ana writes" */
export async function alsoCalled(services: ToolServices, vorl: Vorl, words: string, address: string) {
  const people = await everybody({ store: services.store, services }, vorl, 'by mail').catch(() => null);
  if (!people) return "somebody whom I can't look up now";
  const isNamed = ({ name }: Target & { name: string }) =>
    telling(words).some((word) => mayBeSame(word, name));
  return people.find((one) => !one.isChat && !one.to.endsWith(address) && isNamed(one))?.to;
}

/** Whom else to whom they write the owner may mean by a name. Who is named in full is meant alone. */
function another(people: KnownPerson[] | null, order: Named, target: Target, isKnown: boolean) {
  const { name, words, isHeard } = order;
  if (!people) return isWhole(name) ? undefined : "somebody whom I can't look up now";
  // Anybody can take the whole name of the owner's boss.
  const wholeNamesOf = (who: Target) =>
    people
      .flatMap((one) => (isSame(one, who) ? [one.name, one.isChat ? one.to : ''] : []))
      .filter(isWhole)
      .map(plain);
  const names = isKnown ? wholeNamesOf(target) : [];
  const asMeant = isHeard ? soundOf : String;
  const other = people.find((one) => {
    const called = one.name.replace(/@.*/, '');
    const fits = isWhole(name)
      ? asMeant(plain(called)) === asMeant(plain(name))
      : mayBeSame(name, `${called} ${one.to.replace(/@.*/, '')}`, asMeant);
    if (!fits || isSame(one, target) || !isTheirWay(words, one)) return false;
    // The chat "Tom Becker" is of the "tom" whom they write mails to.
    const whole = one.isChat === target.isChat ? [called].filter(isWhole).map(plain) : wholeNamesOf(one);
    return (one.isChat && target.isChat) || !whole.some((each) => names.includes(each));
  });
  return other && (other.isChat ? `the chat ${quoted(other.to)} in WhatsApp` : other.to);
}

/**
 * Why a card has to show who gets a message, though the owner named them, and whom they know by a name after a yes. Null where it is
 * clear, and where they named nobody.
 */
export async function introduce(needs: Needs, vorl: Vorl, named: Named[], call: Reached, since: string) {
  const people = peopleOf(needs.store, vorl);
  // A command reaches sites.
  const targets = targetsOf(call).filter(({ to, isChat }) => isChat || to.includes('@'));
  for (const target of targets) {
    const shown = shownName(call, target);
    const known = named.find((one) => means(people, one, target));
    const one = known ?? named.find(({ name }) => named.length === 1 || mayBeSame(name, shown));
    const isTyped = one?.name.includes('@');
    if (!one || (isTyped && !call.isStranger)) continue;
    // "ana.sousa@gmial.example"
    const order = { ...one, name: one.name.replace(/@.*/, '') };
    const { name, words } = order;
    if (!plain(name)) continue;
    // A seller whom they met last week can have the name of a friend to whom they write at Christmas.
    const called = areFriends(needs.store, vorl, call, since) ? '' : name;
    const everyone = await everybody(needs, vorl, words, called).catch(() => null);
    const other = another(everyone, order, target, Boolean(known) || !call.isStranger);
    if (other)
      return { reason: `By “${name}” you may also mean ${other}, so check whom this goes to.`, people };

    if (isTyped) {
      if (known) continue;
      const met = { ...target, name: target.to, since };
      return {
        reason: 'Is the address right? You write there for the first time.',
        people: [...people, met],
      };
    }

    // Whom they mostly write to from elsewhere, such as their mother from their own mailbox.
    if (known && call.newFrom)
      return { reason: `You haven't written to “${name}” from ${call.newFrom} before.`, people };

    const before = people.find((one) => isSame(one, target));
    // Whoever answers an advert may call themselves like the owner's wife, "the host" is another one on each journey, anybody can
    // have "landlord@…", and "Ana Sousa's boss" isn't Ana.
    const isCalledSo = isFamily(name) || (!isRole(name) && mayBeSame(name, shown));
    const isStranger = (call.isStranger && !before) || !isCalledSo;
    if (known || isStranger || !isTheirWay(words, target) || targets.length > 1) continue;
    // Only the open chat tells, and who wrote there would see that it was read.
    const it = target.isChat ? `the chat ${quoted(target.to)} (if you have written there before)` : target.to;
    const met = { ...(before ?? { since }), ...target, name: plain(name) };
    return { reason: `From now on, I take “${name}” for ${it}.`, people: [...people, met] };
  }
  return null;
}

/** What the owner calls these. */
export const knownAs = (store: Store, vorl: Vorl, to: string[]): string[] =>
  peopleOf(store, vorl).flatMap((one) => (to.includes(one.to) ? one.name : []));

export const notePeople = (store: Store, vorl: Vorl, people: KnownPerson[]): void => {
  for (const [at, key] of keysOf(store, vorl).entries()) store.setKvJson(key, people.filter(isKeptAt(at)));
};

/** Whom the owner wrote to by an address is no stranger, whatever they call them next time. */
export const noteTyped = (store: Store, vorl: Vorl, addresses: string[], since: string): void => {
  const people = peopleOf(store, vorl);
  const typed = addresses
    .filter((to) => !people.some(({ name }) => name === to))
    .map((to) => ({ name: to, to, isChat: false, since }));
  if (typed.length > 0) notePeople(store, vorl, [...typed, ...people]);
};

/** Notes that a message went there. */
export const noteWritten = (store: Store, vorl: Vorl, call: Reached, last: string): void => {
  const targets = targetsOf(call);
  const people = peopleOf(store, vorl);
  notePeople(
    store,
    vorl,
    people.map((one) => (targets.some((target) => isSame(one, target)) ? { ...one, last } : one)),
  );
};

/** Any group can be called "Ana" by now. Tells whether somebody was called so. */
export const forgetChat = (store: Store, vorl: Vorl, chat: string): boolean => {
  const isIt = ({ to, isChat }: Target) => isChat && plainWords(to).join() === plainWords(chat).join();
  const people = peopleOf(store, vorl);
  const others = people.filter((one) => !isIt(one));
  notePeople(store, vorl, others);
  return others.length < people.length;
};

/** Addresses count for all vorls of an owner. A chat has nothing but its name, and each vorl may have a WhatsApp of its own. */
const keysOf = (store: Store, { id }: Vorl) => [`people.${store.ownerOfVorl(id)?.id}`, `people.${id}`];
const isKeptAt = (at: number) => (one: Target) => one.isChat === (at === 1);
const peopleOf = (store: Store, vorl: Vorl) =>
  keysOf(store, vorl).flatMap((key, at) => store.getKvList<KnownPerson>(key).filter(isKeptAt(at)));

/** Empty for what names nobody, such as "new messages". */
const plain = (name: string) => (telling(name).length > 0 ? plainWords(name).join(' ') : '');

/** "Email Ana" and "Answer Ana's mail" mean no chat, and "Text Ana" no mail. */
const isTheirWay = (words: string, { isChat }: Target): boolean => !(isChat ? namesMail : namesChat)(words);
const namesMail = says('e-?mails?|mails?');
const namesChat = says('te?xts?|sms|whats ?app');
