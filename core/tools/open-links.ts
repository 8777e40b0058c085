// Who clicks on a link should see where it leads, and what it gives away.

import type { Store } from '../foundation/storage/store.ts';
import { domainOf } from '../foundation/text/text.ts';
import { isGreatHost } from './great-sites.ts';
import { carriesPrivate } from './private-words.ts';
import { withParents } from './what-was-read.ts';

/** To look through what was read takes a while: any more are simply shown. */
const MOST_LINKS = 200;
/** Of strangers, in one text. Each is fetched as soon as it is seen, and which ones those are can spell a word. */
const MOST_PICTURES = 3;
/** In "[Your parcel](https://…)", up to the end of the address. */
const HIDDEN_LINK = /\]\(\s*(?:<[^>\n]*|[^\s<>]*)/g;

/** "https://bank.example/login", "bank.com", but not "Node.js" */
const NAMED_SITE =
  /https?:\/\/[^\s\]]+|[\w.-]+\.(?:com|org|net|gov|eu|uk|de|at|ch|fr|es|pt|br|it|nl|be)(?![\w.-])/gi;

/** Whether a link's words name a site, and it leads to another. */
function misleads(words: string, address: string): boolean {
  const sites = withParents(domainOf(address));
  const named = words.match(NAMED_SITE) ?? [];
  return named.some((site) => !sites.includes(domainOf(site.replace(/^(?!http)/i, 'https://'))));
}

/** A text whose links hide neither where they lead nor what they would give away: who clicks on one should see it. */
export function withOpenLinks(store: Store, text: string): string {
  const links = [...text.matchAll(HIDDEN_LINK)];
  const targetsOf = ([link]: RegExpExecArray) => link.split('](').map(addressIn).filter(Boolean);
  const isFalse = (link: RegExpExecArray) => {
    const words = text.slice(Math.max(0, link.index - 200), link.index).replace(/.*\[/s, '');
    return targetsOf(link).some((target) => misleads(words, target));
  };
  const targets = links.flatMap(targetsOf);
  const isOpen =
    links.length > MOST_LINKS ||
    links.some(isFalse) ||
    (text.split('![').length - 1 > MOST_PICTURES && !targets.every((each) => isGreatHost(domainOf(each)))) ||
    (links.length > 0 && carriesPrivate(store, { links: targets }));
  return isOpen ? text.replace(HIDDEN_LINK, (link) => link.replaceAll('](', '] (')) : text;
}

/** Without the parenthesis that closes the link, and what may stand around an address. */
const addressIn = (target: string): string =>
  target
    .replaceAll('\\', '')
    .replace(/(?<!\))\)+[^()]*$/, '')
    .replace(/^\s*<?/, '');
