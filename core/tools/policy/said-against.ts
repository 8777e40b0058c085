// A yes may be for later, too: "From now on", "always". It ends once its owner says anything against whom or what it is for.

import type { Store } from '../../foundation/storage/store.ts';
import { asSaid, writtenBy } from '../../foundation/text/pasted.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { Message, Vorl } from '../../foundation/vocabulary/records.ts';
import { FAMILY_NICKNAMES } from './order-words.ts';
import { withoutText } from './orders.ts';
import { telling } from './owner-words.ts';
import { ownWordsOf, says } from './requests.ts';

/** With a name, in one chat. */
const MOST_MESSAGES = 200;
const LONGEST_QUOTE = 100;

const denies = says(
  "\\p{L}{1,9}n't(?! forget)|dont|cannot|not(?! (?:to )?forget)|never|no(?= )|stop|(?<!(?:n't|not|to) )forget|nicht|nie|keine?n?|n'\\S+|pas|jamais|nunca|não|non|niet|nooit|geen",
);
/** "Schreib Ana nicht mehr" */
const endsIt = says('(?:nicht|nie|niet) (?:mehr|wieder|meer)');

/**
 * What the owner wrote since then that has one of these names beside a "not" or "never", in any of their chats. Nobody has to understand
 * it: it takes one card. What somebody is to be told doesn't count.
 */
export function saidAgainst(store: Store, { ownerId }: Vorl, names: string, since = ''): Message | undefined {
  const words = telling(names).flatMap((name) => FAMILY_NICKNAMES.find((one) => one.includes(name)) ?? name);
  const query = words.map((word) => `"${word}"`).join(' OR ');
  return [...store.listVorls().filter((vorl) => vorl.ownerId === ownerId), ...store.listGroups(ownerId)]
    .flatMap(({ id }) => store.searchMessages(id, query, MOST_MESSAGES))
    .filter(({ role, kind, createdAt }) => role === 'owner' && kind === 'text' && createdAt > since)
    .map(asSaid)
    .find(({ text }) => denies(withoutText(ownWordsOf(text))) || endsIt(ownWordsOf(text)));
}

export const youWrote = (message: Message): string =>
  `You wrote since then: “${truncate(writtenBy(message), LONGEST_QUOTE)}”`;
