// Who clicks on a link should see where it leads, and give nothing away.

import { getDomain } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { ADDRESS } from '../foundation/text/markdown/shown-text.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import { seenText } from '../foundation/text/unseen.ts';
import type { Task } from '../foundation/vocabulary/records.ts';
import { isGreatHost } from './great-sites.ts';
import { foundAddresses, isTrusted } from './made-up-addresses.ts';
import { carriesPrivate } from './private-words.ts';

/** What such a link has the owner write could be a letter of its own, and stand far below theirs. */
const LETTER = /(mailto:[^\s?<>()]+)\?[^\s<>()]*/gi;

/** "plan.png" beside a text, or one within it */
const IN_A_FILE = /^(?:data:image\/|(?!\/\/)[\p{L}\d_./#%-]*$)/iu;

const MAILBOX = /^mailto:[\p{L}\p{N}.+_%-]+@[\p{L}\p{N}.-]+$/iu;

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

/** A link or a picture in the one way that all readers understand */
const LINK = /\[([^[\]\n]*)\]\(((?:[^\s<>()[\]]|\([^\s<>()[\]]*\))*)\)/g;
/** The same, or whatever else one of them could take for it */
const LINK_OR_LIKE = new RegExp(`(!*)${LINK.source}|!+(?=\\[)|\\](?=\\()`, 'g');

/** Also one that only some of them understand */
const ADDRESSES = new RegExp(`(<?)(?:(${ADDRESS})(\\)?)|https?:\\/\\/)`, 'giu');
const IS_ADDRESS = new RegExp(`^${ADDRESS}$`, 'iu');
/** What stands behind an address where they agree that it is over, and behind one in "<…>" */
const IS_OVER = /[.,;:!?*_~)’”]{0,4}(?:[\s<>"'`]|$)/y;
const IS_CLOSED = /[\s>]|$/y;

/**
 * A text of a vorl whose links lead where it has found something, or to a front page, and hide neither where that is nor what
 * they would give away. Readers of Markdown differ, so it is written such that all of them find the same links.
 */
export function withOpenLinks(store: Store, written: string, task?: Task | null): string {
  const text = withFoundAddresses(store, withPlainLinks(store, written), task);
  const links = [...text.matchAll(LINK)].flatMap(([, , address = '']) =>
    !address || ARTICLE.test(address) ? [] : address,
  );
  if (links.length > 0 && carriesPrivate(store, { links })) return text.replaceAll('](', '] (');

  // Anybody can have a site, and "Your bank" stand in front of it.
  return text.replace(LINK, (link, words: string, address: string, at: number) => {
    const shown = placeBehind(store, words.trim(), address);
    return text.startsWith(shown, at + link.length) ? link : link + shown;
  });
}

/** What should stand behind a link, such as " (evil.example)"; nothing where its words say so, or it leads to a site of the owner's. */
export function placeBehind(store: Store, words: string, address: string): string {
  const site = /^https?:/i.test(address) ? siteShown(address) : /^(?:mailto|tel):([^?]*)/i.exec(address)?.[1];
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

/** A picture is fetched as soon as it is seen, and which one it is can be a sign: of a stranger's, only a link is left. */
function withPlainLinks(store: Store, written: string): string {
  return seenText(written)
    .replace(LETTER, '$1')
    .replace(LINK_OR_LIKE, (like, mark = '', words?: string, target = '') => {
      if (words === undefined) return like === ']' ? '] ' : '';
      const address = plainTarget(target);
      if (address === null) return `[${words}] (${target})`;
      if (mark && (IN_A_FILE.test(address) || isTrusted(store, address, {})))
        return `![${words}](${address})`;
      const label = words.trim() ? words : mark && 'Picture';
      return label || !address ? `[${label}](${address})` : address;
    });
}

/** Null for what is no address that a link may have. */
function plainTarget(written: string): string | null {
  const target = written.replace(/\\(?=[!-/:-@[-`{-~])/g, '');
  if (IN_A_FILE.test(target) || MAILBOX.test(target)) return target;
  const address = target.replace(ODD_SIGN, inPercent);
  return IS_ADDRESS.test(address) ? address : null;
}

/** In an address, or at its end */
const ODD_SIGN = /[^\p{L}\p{M}\p{N}\p{Cs}/&=%#@+$:.?,;!~_()-]|[:.?,;!~_]$/gu;

function inPercent(sign: string): string {
  const coded = encodeURIComponent(sign);
  return coded === sign ? `%${sign.charCodeAt(0).toString(16)}` : coded;
}

function withFoundAddresses(store: Store, text: string, task?: Task | null): string {
  const found = foundAddresses(store, task);
  const titles = [...text.matchAll(ADDRESSES)].flatMap(([, , address = '']) => titleOf(address) ?? []);
  const areArticles = titles.length > 0 && !carriesPrivate(store, { titles });
  return text.replace(ADDRESSES, (all: string, opening: string, address = '', close = '', at: number) => {
    if (!address) return `${all} `;
    const shown = areArticles && ARTICLE.test(address) ? address : found(address);
    const end = opening ? IS_CLOSED : IS_OVER;
    end.lastIndex = at + opening.length + address.length + (opening ? 0 : close.length);
    const gap = end.test(text) ? '' : ' ';
    return opening ? opening + shown + gap + close : shown + close + gap;
  });
}
