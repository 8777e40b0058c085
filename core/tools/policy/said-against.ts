// A yes may be for later, too: "From now on", "always". It ends once its owner writes anything against whom or what it is for.

import type { Store } from '../../foundation/storage/store.ts';
import { asSaid } from '../../foundation/text/pasted.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import { FAMILY_NICKNAMES } from './order-words.ts';
import { withoutText } from './orders.ts';
import { plainWords, telling } from './owner-words.ts';
import { ownWordsOf, says } from './requests.ts';
import { type Wish, wishesOf } from './shown-first.ts';

/** In one chat. */
const MOST_MESSAGES = 1000;
const LONGEST_QUOTE = 100;

const denies = says(
  "\\p{L}{1,9}n't(?! forget)|dont|cannot|not(?! (?:to )?forget)|never|no(?= )|stop|(?<!(?:n't|not|to) )forget|nicht|nie|keine?n?|n'\\S+|pas|jamais|nunca|não|non|niet|nooit|geen|from now on|instead|my ex|(?:(?:has|have|got) an?|\\p{L}+'s) new",
);
/** "Schreib Ana nicht mehr" */
const endsIt = says('(?:nicht|nie|niet) (?:mehr|wieder|meer)');
const UNNAMED = ['her', 'him', 'them', 'hear'];
/** "Stop writing to her": nobody guesses whom they mean. */
const endsTheirs = says(`(?:writ|mail|text|messag)\\p{L}* (?:to )?(?:her|him|them)|hear from (?:you|me)`);

/**
 * What the owner wrote since then that has one of these names beside a "not", "never" or "from now on", in any of their chats or among
 * their wishes. Nobody has to understand it: it takes one card. What somebody is to be told doesn't count.
 */
export function saidAgainst(store: Store, vorl: Vorl, names: string, since = ''): string | undefined {
  const words = telling(names).flatMap((name) => FAMILY_NICKNAMES.find((one) => one.includes(name)) ?? name);
  const query = [...words, ...UNNAMED].map((word) => `"${word}"`).join(' OR ');
  const vorls = store.listVorls().filter(({ ownerId }) => ownerId === vorl.ownerId);
  const said = [...vorls, ...store.listGroups(vorl.ownerId)]
    .flatMap(({ id }) => store.searchMessages(id, query, MOST_MESSAGES))
    .filter(({ role, kind }) => role === 'owner' && kind === 'text')
    .map((message) => ({ text: asSaid(message).text, at: message.createdAt }));
  const isAgainst = ({ text }: Wish) => {
    const own = ownWordsOf(text);
    const isNamed = plainWords(text).some((word) => words.includes(word));
    return (isNamed || endsTheirs(own)) && (denies(withoutText(own)) || endsIt(own));
  };
  return [...said, ...wishesOf(store, vorl)].filter(({ at }) => at > since).find(isAgainst)?.text;
}

export const youWrote = (text: string): string => `You wrote since then: “${truncate(text, LONGEST_QUOTE)}”`;
