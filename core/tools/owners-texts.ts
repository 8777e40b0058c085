// What owners have said, lately and of themselves: to whom they trust, that tells nothing new.

import type { Store } from '../foundation/storage/store.ts';
import { writtenBy } from '../foundation/text/pasted.ts';
import { wordsOf } from '../foundation/text/text.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { type OwnersTurn, requestOf } from './policy/owner-order.ts';
import { QUESTION } from './policy/requests.ts';

/** What the owner said last is what they want now. */
const LATELY = 5;
/** In letters: a time or a street, and no sentence. */
export const LONGEST_UNSAID = 20;

/** What the owner said last to this vorl, or asked the project for, without what they pasted. */
export function lately(store: Store, { vorl, task, ownerMessage }: Partial<OwnersTurn>): string[] {
  const vorls = vorl ? [vorl] : store.listVorls();
  return [
    ownerMessage?.text ?? '',
    requestOf(task),
    ...vorls.flatMap(({ id }) => store.recentOwnerTexts(id, LATELY, writtenBy)),
  ]
    .filter((text) => text.length <= LONGEST_ORDER)
    .map((text) => (QUESTION.test(text) ? text.replace(/\n.*/s, '') : text));
}

/** How they sign in, and what they told their vorls to note. */
export const toldOfThemselves = (store: Store): string[] => [
  ...userNames(store),
  ...store
    .listVorls()
    .flatMap(({ id }) => store.listNotes(id))
    .flatMap(({ source, content }) => (source === 'owner' ? content : [])),
];

/** With the addresses of their mailboxes */
export const userNames = (store: Store): string[] => [
  ...store.db.all<{ address: string }>('SELECT address FROM mail_accounts').map(({ address }) => address),
  ...store.listVorls().flatMap(({ id }) => store.listSecrets(id).map(({ username }) => username ?? '')),
];

const knownOf = (store: Store, turn: Partial<OwnersTurn>): string[] => [
  ...lately(store, turn),
  ...store.listOwners().map(({ displayName }) => displayName),
  ...toldOfThemselves(store),
];

/** The words of a text that the owner didn't say. */
export function unsaidIn(store: Store, turn: Partial<OwnersTurn>, text: string): string[] {
  const known = new Set(wordsOf(knownOf(store, turn).join('\n')));
  return wordsOf(text).filter((word) => !known.has(word));
}
