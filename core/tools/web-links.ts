// Finds web addresses in texts, and knows the same one by its other spellings.

import { decodeEntities } from '../foundation/text/text.ts';
import { withoutUnseen } from '../foundation/text/unseen.ts';

/** The name of a site is found as a whole or not at all: a long text would take hours otherwise. */
const LINK =
  /https?:[^\s<>"'`❝❞]+|(?<![\p{L}\d_@.-]|[\p{L}\d-]。)(?=((?:[\p{L}\d_-]+[.。])+(?:xn--[\p{L}\d-]+|\p{L}{2,})|(?:\d+\.){3}\d+))\1(?![\p{L}\d_+.-]*@)[^\s<>"'`❝❞]*/giu;
const SIGNS_AT_END = /(?<=[\p{L}\p{N}/=&#%-])[^\p{L}\p{N}/=&#%-]+$/u;

export const isLink = (text: string): boolean => /^https?:/i.test(text) && URL.canParse(text);

/** What a program may take for a web address in a text. */
export const linksIn = (text: string): string[] =>
  (text.match(LINK) ?? []).map((link) => link.replace(SIGNS_AT_END, ''));

/** As `linksIn`, also where a site or an app would put one together by leaving out quotes, tags and codes. */
export const linksMadeOf = (text: string): string[] => [
  ...new Set([text, bared(text)].flatMap(linksIn).map(withScheme)),
];

/** As who leaves out quotes, tags, codes and unseen signs would read it. */
export const bared = (text: string): string =>
  withoutUnseen(decodeEntities(text.normalize('NFKC')))
    .replace(/%2e/gi, '.')
    .replace(/<[^<>]*>|["'`<>]/g, '');

export const withScheme = (link: string): string => link.replace(/^(?!https?:)/i, 'https://');

/** What a site gets of an address that is opened: each sign of it, so that a brain can't spell anything behind one that is known. */
export const openedAddress = (link: string): string =>
  URL.parse(withScheme(link))?.href.replace(/#.*/s, '') ?? '';

/** The same of one in a text, where other signs may stand behind it. */
export const plainAddress = (link: string): string => openedAddress(link.replace(SIGNS_AT_END, ''));

/** The links of a text, each with the words before it. */
export class Links {
  /** As they are written. */
  readonly written: string[] = [];
  /** Each of them once, as it is opened, with the words before it in its line. */
  readonly addresses = new Map<string, string>();
  readonly #words = new Map<string, string[]>();

  constructor(text: string) {
    for (const { 0: link, index } of text.matchAll(LINK)) {
      const before = text.slice(Math.max(0, index - LONGEST_WORDS), index);
      const words = before + link;
      this.addresses.set(plainAddress(link), before.replace(/.*\n/s, ''));
      // "(https://…/Porto_(city))" and "[It](https://…), or"
      const forms = [link, link.replace(/\)[^)]*$/, ''), link.replace(/[)\]}|].*/s, '')];
      for (const form of new Set(forms.map(withoutSigns))) {
        this.written.push(form);
        for (const name of namesOf(form)) {
          const places = this.#words.get(name);
          if (places) places.push(words);
          else this.#words.set(name, [words]);
        }
      }
    }
  }

  has(link: string): boolean {
    return this.wordsAt(link).length > 0;
  }

  /** What stands before a link at each of its places, and the link itself. */
  wordsAt(link: string): string[] {
    if (link !== lastNamed.link) lastNamed = { link, name: namesOf(link)[0] ?? '' };
    return this.#words.get(lastNamed.name) ?? [];
  }
}

/** One link is looked for in many texts. */
let lastNamed = { link: '', name: '' };

const LONGEST_WORDS = 60;
const withoutSigns = (link: string): string => link.replace(/[.,;:!?*_~]+$/, '');

/** Who offers a page offers it also without its end, and has a front page. Its folders could be an alphabet. */
function namesOf(link: string): string[] {
  const { host = '', pathname = '', href = '', username, password } = URL.parse(withScheme(link)) ?? {};
  // What stands before an "@" goes to the site, too.
  if (host === '' || username || password) return [];
  const site = host.replace(/^www\./, '');
  const path = site + pathname.replace(/\/$/, '');
  const [, end = ''] = /^[^?#]*(.*)$/s.exec(href) ?? [];
  return [...new Set([path + end, path + end.replace(/#.*/s, ''), path, site])];
}
