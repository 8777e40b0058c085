// Who clicks on a link should see where it leads, and give nothing away.

import type { Store } from '../foundation/storage/store.ts';
import {
  addressesOf,
  PLAIN_LINK,
  withAddresses,
  withPlainLinks,
} from '../foundation/text/markdown/plain-links.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { Task } from '../foundation/vocabulary/records.ts';
import { foundAddresses, sitesShown, toldBeside } from './made-up-addresses.ts';
import { carriesPrivate } from './private-words.ts';

/** Brains know these by heart. Everybody sees how many read each, so none may be called by a code. */
const ARTICLE = /^https:\/\/[\w-]+(?:\.m)?\.(?:wikipedia|wiktionary)\.org\/wiki\/([^?]{1,80})$/;

/** Without signs that could make a link of it, or anything else. */
const titleOf = (address: string): string | undefined =>
  ARTICLE.exec(address)
    ?.slice(1)
    .map((title) =>
      openedText(title)
        .replace(/[^\p{L}\p{N}.,'’-]+/gu, ' ')
        .trim(),
    )[0];

/**
 * A text of a vorl whose links lead where it has found something, or to a front page, and hide neither where that is nor what
 * they would give away. A picture is fetched as soon as it is seen, and which one it is can be a sign: only a link is left.
 * Without `hasCode`, readers make links of what stands in code, too.
 */
export function withOpenLinks(store: Store, written: string, task?: Task | null, hasCode = true): string {
  const beside = toldBeside(store, task);
  const plain = withPlainLinks(written);
  const found = foundAddresses(store, task);
  const titles = addressesOf(plain).flatMap((address) => titleOf(address) ?? []);
  const areArticles = titles.length > 0 && !carriesPrivate(store, { titles });
  const leadsTo = (address: string) => (areArticles && ARTICLE.test(address) ? address : found(address));
  // People read where an address begins, and one letter like another.
  const behindBare = (address: string) =>
    ARTICLE.test(address)
      ? ''
      : placeBehind(/^\w+:\/\/(?:www\.)?([^/?#:]*)/i.exec(address)?.[1] ?? '', address);
  const text = withAddresses(plain, leadsTo, hasCode, behindBare);

  const links = [...text.matchAll(PLAIN_LINK)].flatMap(([, , address = '']) =>
    !address || ARTICLE.test(address) ? [] : address,
  );
  if (links.length > 0 && carriesPrivate(store, { links })) return text.replaceAll('](', '] (');

  const saidBehind = (words: string, address: string) => {
    const more = ARTICLE.test(address) ? [] : beside(address, words);
    return more.length > 0 ? ` (${more.join(' ')})` : '';
  };
  // Anybody can have a site, and "Your bank" stand in front of it.
  return text.replace(PLAIN_LINK, (link, words: string, address: string, at: number) => {
    const shown = saidBehind(words, address) + placeBehind(words.trim(), address);
    // Whoever writes to an address that a vorl made up tells its owner what stands in there.
    if (/^mailto:/i.test(address) && !found(address)) return words + shown;
    return text.startsWith(shown, at + link.length) ? link : link + shown;
  });
}

/** What should stand behind a link, such as " (evil.example)"; nothing where its words say so. Whoever reads along mustn't see where the owner has an account. */
function placeBehind(words: string, address: string): string {
  const site = /^https?:/i.test(address)
    ? sitesShown(address).replace(` (${words})`, '')
    : /^(?:mailto|tel):([^?]*)/i.exec(address)?.[1];
  const title = titleOf(address);
  const isSaid = title ? wordsOf(title).every((word) => wordsOf(words).includes(word)) : words === site;
  return !site || isSaid ? '' : ` (${title ?? site})`;
}
