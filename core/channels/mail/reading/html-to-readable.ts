// A mail's HTML as the text that a person would see in it.

import { attributesOf, type OpenTag, tokenizeHtml } from '../../../foundation/text/html/html-tokens.ts';
import { decodeEntities } from '../../../foundation/text/text.ts';
import { seenText } from '../../../foundation/text/unseen.ts';
import { type Appearance, appearanceOf, shows } from './html-visibility.ts';
import { type LinkFact, linkFactOf } from './links.ts';
import { readStyleSheet, type StyleRules, styleOf } from './style-rules.ts';

export interface ReadableText {
  text: string;
  /**
   * In the order in which the link elements were closed, not opened.
   */
  links: LinkFact[];
  /** Some text was left out because nobody could have seen it. */
  hidden: boolean;
}

const MOST_TOKENS = 50_000;
/**
 * Deeper elements aren't put on the stack. Their text is still read, with the look of the deepest
 * element that was.
 */
const DEEPEST = 400;

/**
 * Splits at any run of blanks, so a list of names may go over several lines.
 */
const tags = (names: string) => new Set(names.split(/\s+/));
/** What is struck out holds no more: "<s>Monday</s> Tuesday" */
const DROPPED_TAGS =
  tags(`s del strike head title style script noscript template svg canvas object embed iframe frame frameset
  applet audio video math select option datalist textarea map`);
/**
 * These never get a closing tag, so `open` must not push them: they would stay on the stack and
 * swallow what follows.
 */
const VOID_TAGS = tags('area base br col embed hr img input link meta param source track wbr');
const PARAGRAPH_TAGS = tags('p h1 h2 h3 h4 h5 h6 table blockquote pre ul ol dl');
const LINE_TAGS =
  tags(`address article aside caption center details dd div dt fieldset figcaption figure footer form
  header li main nav section tbody tfoot thead tr`);

/** The open elements that a tag ends without being told to. */
const AUTO_CLOSE = new Map(
  Object.entries({
    p: tags('p'),
    li: tags('li'),
    dt: tags('dt dd'),
    dd: tags('dt dd'),
    td: tags('td th'),
    th: tags('td th'),
    tr: tags('td th tr'),
    thead: tags('td th tr tbody tfoot'),
    tbody: tags('td th tr thead tfoot'),
    tfoot: tags('td th tr thead tbody'),
  }),
);

/**
 * One entry of the stack of open elements: the look worked out when it was opened, plus what its
 * text and closing tag will need.
 */
interface Element extends Appearance {
  name: string;
  /** Inside markup that never shows text, so leaving it out hides nothing. */
  quiet: boolean;
  /**
   * Set by `pre` and inherited by everything inside it.
   */
  keepsBlanks: boolean;
  /** The number of a list's next item. */
  next?: number;
  href?: string;
  /** Of the nearest link around it. */
  linkWords?: string[];
}

/**
 * Goes over the tokens twice. Rules must be complete before the first element is judged, since a
 * style sheet at the end of a mail also hides text above it.
 */
export function htmlToReadable(html: string): ReadableText {
  const tokens = tokenizeHtml(html, MOST_TOKENS);
  const rules: StyleRules = { bySelector: new Map(), unreadBackgrounds: false };
  for (const token of tokens)
    if (token.type === 'raw' && token.name === 'style') readStyleSheet(token.text, rules);

  const reader = new HtmlReader(rules);
  for (const token of tokens) {
    if (token.type === 'open') reader.open(token);
    else if (token.type === 'close') reader.close(token.name);
    else if (token.type === 'text') reader.text(token.text);
  }
  return reader.result();
}

/**
 * Keeps the open elements as a stack. Each one's look is settled on opening from its parent's, so
 * a piece of text is judged by the top entry alone.
 */
class HtmlReader {
  readonly #rules: StyleRules;
  readonly #root: Element;
  readonly #open: Element[] = [];
  readonly #text = new TextBuilder();
  readonly #links: LinkFact[] = [];
  #hidden = false;

  constructor(rules: StyleRules) {
    this.#rules = rules;
    // With backgrounds unknown, the root counts as an image, and text isn't called invisible for
    // being near white. Otherwise it stays undefined, which is taken as white.
    const background = rules.unreadBackgrounds ? 'image' : undefined;
    this.#root = {
      name: '#root',
      gone: false,
      visible: true,
      fontPx: 16,
      background,
      quiet: false,
      keepsBlanks: false,
    };
  }

  get #top(): Element {
    return this.#open.at(-1) ?? this.#root;
  }

  open(tag: OpenTag): void {
    const { name } = tag;
    // Must run before `#elementOf`, which inherits from the top: in `<li>x<li>y` the second item
    // would otherwise become a child of the first. It stops at the first element that the new tag
    // doesn't end.
    while (AUTO_CLOSE.get(name)?.has(this.#top.name)) this.#open.pop();
    const element = this.#elementOf(tag);

    if (VOID_TAGS.has(name) || tag.selfClosing) {
      if (name === 'br' && shows(element)) this.#text.add('\n');
      if (name === 'hr' && shows(element)) this.#text.breaks(1);
      return;
    }
    if (this.#open.length >= DEEPEST) return;
    // The break goes in before the list marker, so that the marker starts the new line.
    if (shows(element)) this.#text.breaks(breaksAround(name));
    if (shows(element) && name === 'li') this.#text.add(this.#markerOf(tag));
    this.#open.push(element);
  }

  /**
   * The item itself isn't on the stack yet, so this finds the nearest list around it; anything but
   * an `ol` gives a dash. A `value` on the item wins and counting goes on from there: `start=3`
   * gives 3 and 4, and a `value` of 7 next makes the following item 8.
   */
  #markerOf(tag: OpenTag): string {
    const list = this.#open.findLast(({ name }) => /^[ou]l$/.test(name));
    if (list?.name !== 'ol') return '- ';
    const number = Number(attributesOf(tag).get('value') ?? list.next);
    list.next = number + 1;
    return `${number}. `;
  }

  /**
   * Ends the nearest open element of that name and everything still open inside it. A closing tag
   * without a partner is ignored.
   */
  close(name: string): void {
    const at = this.#open.findLastIndex((element) => element.name === name);
    const element = this.#open[at];
    // Needed before the `splice`: with `at` at -1 it would remove the last open element.
    if (!element) return;
    // Innermost first. A link is reported only if its element shows and its target is a web
    // address.
    for (const closed of this.#open.splice(at).reverse()) {
      const link = closed.href && shows(closed) && linkFactOf(closed.linkWords?.join('') ?? '', closed.href);
      if (link) this.#links.push(link);
    }
    if (shows(element)) this.#text.breaks(breaksAround(name));
    // The cell is already off the stack, so `#top` is what surrounds it. The space keeps
    // neighbouring cells apart, as in "c d".
    if ((name === 'td' || name === 'th') && shows(this.#top)) this.#text.space();
  }

  /**
   * Blank text adds at most one space, visible text is added, and text that can't be seen sets the
   * hidden flag. Text in dropped tags such as `title` is left out without setting it.
   */
  text(written: string): void {
    const top = this.#top;
    const text = seenText(decodeEntities(written));
    if (!text.trim()) {
      if (shows(top)) this.#text.space();
    } else if (shows(top)) {
      const words = top.keepsBlanks ? text : text.replace(/\s+/g, ' ');
      // Drops one leading space where the output already ends in a blank, so that text split over
      // several elements doesn't get double spaces.
      this.#text.add(this.#text.spaced ? words.replace(/^ /, '') : words);
      top.linkWords?.push(words);
    } else if (!top.quiet) {
      this.#hidden = true;
    }
  }

  result(): ReadableText {
    return { text: this.#text.toString(), links: this.#links, hidden: this.#hidden };
  }

  #elementOf(tag: OpenTag): Element {
    const { name } = tag;
    const parent = this.#top;
    const attributes = attributesOf(tag);
    const appearance = appearanceOf(name, styleOf(name, attributes, this.#rules), attributes, parent);
    const quiet = parent.quiet || DROPPED_TAGS.has(name);
    const href = name === 'a' ? attributes.get('href') : undefined;
    // Elements inside a link share its `linkWords` array by reference, so words in a nested `<b>`
    // count as the link's. A new `a` with an `href` starts an array of its own.
    return {
      ...appearance,
      gone: appearance.gone || quiet,
      name,
      quiet,
      keepsBlanks: parent.keepsBlanks || name === 'pre',
      next: name === 'ol' ? Number(attributes.get('start') ?? 1) : undefined,
      href,
      linkWords: href === undefined ? parent.linkWords : [],
    };
  }
}

function breaksAround(tag: string): number {
  if (PARAGRAPH_TAGS.has(tag)) return 2;
  return LINE_TAGS.has(tag) ? 1 : 0;
}

/** Text in lines, so that its end can be looked at without reading all of it. */
class TextBuilder {
  readonly #lines: string[] = [];
  #line = '';
  /**
   * True from the start, so the text can't begin with a lone space.
   */
  spaced = true;

  add(text: string): void {
    const [first = '', ...more] = text.split('\n');
    this.#line += first;
    for (const line of more) this.#endLine(line);
    if (text) this.spaced = /\s/.test(text.slice(-1));
  }

  space(): void {
    if (!this.spaced) this.add(' ');
  }

  /** Has the text end in at least so many line breaks, unless there is none yet. */
  breaks(count: number): void {
    if (count === 0) return;
    // Only a line with words is ended; one of mere blanks is cleared below. That way nested blocks
    // don't pile up empty lines.
    if (this.#line.trim()) this.#endLine('');
    this.#line = '';
    this.spaced = true;
    // Adds a blank line only after a line that isn't empty. So `</p><p>` asks for two breaks twice
    // and still gets one blank line, and none comes at the very start.
    if (count === 2 && this.#lines.at(-1)) this.#lines.push('');
  }

  toString(): string {
    return [...this.#lines, this.#line].join('\n');
  }

  #endLine(next: string): void {
    this.#lines.push(this.#line.trimEnd());
    this.#line = next;
  }
}
