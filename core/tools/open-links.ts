// Who clicks on a link should see where it leads, and give nothing away.

import { getDomain } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import type { Task } from '../foundation/vocabulary/records.ts';
import { isGreatHost } from './great-sites.ts';
import { foundAddresses, isTrusted } from './made-up-addresses.ts';
import { carriesPrivate } from './private-words.ts';

/** In "[Your parcel](https://…)", up to the end of the address. */
const HIDDEN_LINK = /\]\(\s*(?:<[^>\n]*|[^\s<>]*)/g;

/** What such a link has the owner write could be a letter of its own, and stand far below theirs. */
const LETTER = /(mailto:[^\s?<>()]+)\?[^\s<>()]*/gi;

/** "plan.png" beside a text, or one within it */
const IN_A_FILE = /^(?:data:image\/|(?!\/\/)[\p{L}\d_./%-]*$)/iu;
const PARAGRAPH_END = /(\n\s*\n)/;

/** As the chat finds them, up to a parenthesis that they didn't open; and that, if what follows it could still belong to them. */
const ADDRESS =
  /((?<=<)https?:\/\/[^\s<>]+|https?:\/\/(?:(?!\]\(https?:)[^\s<>"'`()]|\([^\s<>"'`()]*\)?)+)(\)(?=[.,;:!?*_~)]*[^\s<>"'`.,;:!?*_~)]))?/gi;
const SENTENCE_END = /(?<![.,;:!?*_~)])[.,;:!?*_~)]+$/;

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

/** A link as anybody writes it, with its words and its address */
const LINK = /\[([^[\]\n]*)\]\(((?:[^\s<>()]|\([^\s<>()]*\))*)\)/g;

/**
 * A text of a vorl whose links lead where it has found something, or to a front page, and hide neither where that is nor what
 * they would give away.
 */
export function withOpenLinks(store: Store, written: string, task?: Task | null): string {
  const text = withoutPictures(store, withFoundAddresses(store, written.replace(LETTER, '$1'), task));
  const links = [...text.matchAll(HIDDEN_LINK)];
  const targets = links.flatMap(targetsOf);
  const isOpen =
    links.length !== [...text.matchAll(LINK)].length ||
    (links.length > 0 && carriesPrivate(store, { links: targets.filter((target) => !ARTICLE.test(target)) }));
  if (isOpen) return text.replace(HIDDEN_LINK, (link) => link.replaceAll('](', '] ('));

  // Anybody can have a site, and "Your bank" stand in front of it.
  return text.replace(LINK, (link, words: string, address: string, at: number) => {
    if (address && !/\S/.test(words)) return address;
    const shown = placeBehind(store, words, address);
    return text.startsWith(shown, at + link.length) ? link : link + shown;
  });
}

/** What should stand behind a link, such as " (evil.example)"; nothing where its words say so, or it leads to a site of the owner's. */
export function placeBehind(store: Store, words: string, address: string): string {
  const site = /^https?:/i.test(address) ? siteShown(address) : /^mailto:([^?]*)/i.exec(address)?.[1];
  const title = titleOf(address);
  const isSaid = title ? wordsOf(title).every((word) => wordsOf(words).includes(word)) : words === site;
  return !site || isSaid || isTrusted(store, address, {}) ? '' : ` (${title ?? site})`;
}

/** As a browser reads it, whatever letters and dots it is written with. Below "google.com", others have pages, too. */
function siteShown(address: string): string | null {
  const { hostname = '' } = URL.parse(address) ?? {};
  const site = getDomain(hostname, { allowPrivateDomains: true });
  return site && isGreatHost(site) ? domainOf(address) : site;
}

const targetsOf = ([link]: RegExpExecArray): string[] => link.split('](').map(addressIn).filter(Boolean);

/** A picture is fetched as soon as it is seen, and which one it is can be a sign: of a stranger's, only a link is left. */
function withoutPictures(store: Store, text: string): string {
  if (!text.includes('![')) return text;
  const isOk = (target: string) => IN_A_FILE.test(target) || isTrusted(store, target, {});
  // Further down may stand where a picture is: "![It][1]"
  const hasList = text.includes(']:');
  return text
    .split(PARAGRAPH_END)
    .map((words) =>
      hasList || ![...words.matchAll(HIDDEN_LINK)].flatMap(targetsOf).every(isOk)
        ? words.replace(/!+\[(\])?/g, (_, end) => (end ? '[Picture]' : '['))
        : words,
    )
    .join('');
}

function withFoundAddresses(store: Store, text: string, task?: Task | null): string {
  const found = foundAddresses(store, task);
  const titles = [...text.matchAll(ADDRESS)].flatMap(([address]) => titleOf(address) ?? []);
  const areArticles = titles.length > 0 && !carriesPrivate(store, { titles });
  return text.replace(ADDRESS, (_, written: string, close = '') => {
    const [end = ''] = SENTENCE_END.exec(written) ?? [];
    const address = written.slice(0, written.length - end.length);
    const link = address.replace(/\\(?=[!-/:-@[-`{-~])/g, '');
    const shown = areArticles && ARTICLE.test(link) ? link : found(link);
    return (shown === link ? address : shown) + end + (close && `${close} `);
  });
}

/** Without the parenthesis that closes the link, and what may stand around an address. */
const addressIn = (target: string): string =>
  target
    .replaceAll('\\', '')
    .replace(/(?<!\))\)+[^()]*$/, '')
    .replace(/^\s*<?/, '');
