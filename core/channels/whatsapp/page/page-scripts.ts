// The scripts that run inside WhatsApp's page. They only read it, and mark what is to be clicked.

import type { SelfCheckEntry } from '../whatsapp-types.ts';
import { FINDER } from './page-finder.ts';
import { type ElementKey, SELECTORS } from './selectors.ts';

/**
 * `mark` puts this attribute on the first element it finds for a key, with the key as value, so
 * that a click can use a selector such as [data-kelvo-wa="searchBox"]. It is taken off every other
 * element first, so a second `mark` undoes the first: each click has to follow its own.
 */
export const ELEMENT_MARK = 'data-kelvo-wa';
/**
 * Holds a row's place among all the candidates, counted before nameless rows are left out. Every
 * run of `rows` removes the old marks and numbers afresh, so an index is good only until the next
 * read. That is why openChat clicks with the index from its very last read.
 */
export const ROW_MARK = 'data-kelvo-wa-row';

/**
 * A snapshot of one chat row. Only `index` leads back to the element in the page. A row without a
 * name never becomes one, though its place is still counted: if the second of three rows has no
 * name, the others get 0 and 2.
 */
export interface ListRow {
  /** The value of its mark. */
  index: number;
  /**
   * The title attribute where there is one, otherwise the row's words, with an emoji picture
   * giving its alt text. White space is collapsed, and it is never empty.
   */
  name: string;
  /**
   * The visible words, or the title attribute if there are none. Empty when neither is found, and
   * then the list of ambiguous chats leaves out the brackets after the name.
   */
  preview: string;
  /**
   * Text as the page words it, such as "14:05" or "yesterday". It isn't parsed, so it can't be
   * used for sorting, and is empty when no element fits.
   */
  time: string;
  /**
   * 0 without a badge. Otherwise the first digits in the badge's label, then in its text: "3
   * unread messages" gives 3. A badge with no digits in either counts as 1.
   */
  unread: number;
  /** A search's hit in the text of a message, and not in a chat's name. */
  inMessages: boolean;
}

/**
 * One message of the open chat, in page order. Rows that give no text at all are dropped before
 * `total` and `known` are counted. `limit` then keeps the last ones, and has to be at least 1,
 * because slice(-0) would keep them all.
 */
export interface MessageRow {
  /**
   * The data-id of the row itself, or else of the first element inside that has one. Empty when
   * there is none, so it isn't sure to tell two messages apart.
   */
  id: string;
  /**
   * The outgoing signs are tried first, so a row with signs of both would be "out". Null when
   * neither is found, and such a row is missing from `known`.
   */
  direction: 'in' | 'out' | null;
  /**
   * Taken from the message's data-pre-plain-text: "[14:05] Ana:" gives the time "14:05" and the
   * sender "Ana". The match runs to the last colon, so a name with a colon in it stays whole.
   * Empty when the attribute is absent or has another form.
   */
  from: string;
  /**
   * All that stands between the square brackets of the same attribute, unparsed.
   */
  time: string;
  /**
   * Quote, media tags and own words, joined by spaces: “[to “See you”] [photo] Here it is”. The
   * tag for a photo is added only when no other media tag fits. Line breaks in the message's own
   * words are kept, while those in the quote become spaces.
   */
  text: string;
}

/** What each script is given, and what it answers: null when the list or the chat that it reads isn't there. */
export interface PageScripts {
  /**
   * The first three flags exclude each other, in this order. The code and the unsupported page can
   * be recognised by words anywhere in the body, which a chat might contain too, so they are
   * looked for only when there is no list. `blank` can be true beside `qr`, and screenOf uses it
   * only when no other screen fits.
   */
  probe(): { url: string; chatList: boolean; qr: boolean; unsupported: boolean; blank: boolean };
  /** `candidates` also counts the rows without a name. */
  rows(args: { search?: boolean }): { rows: ListRow[]; candidates: number } | null;
  /** `known` counts the messages whose direction could be told. */
  messages(args: { limit: number }): { rows: MessageRow[]; total: number; known: number } | null;
  /** What the owner wrote in the open chat; nothing where a line since then tells of its name: "Eve changed the name to “Ana”" */
  ownTexts(args: { title: string }): string[];
  /** The open chat's title, and then the other lines of its header. */
  header(): string[];
  /**
   * `compose` is null without a message box, and empty when the box is empty or shows only its
   * hint. It keeps line breaks, while `search` has its white space collapsed and reads editable
   * elements and plain inputs alike.
   */
  inputs(): { search: string; chatOpen: boolean; compose: string | null; sendButton: boolean };
  /**
   * False when nothing was found, and by then the earlier mark is gone as well. It also serves as
   * a plain test of whether an element is there.
   */
  mark(args: { name: ElementKey }): boolean;
  /**
   * Answers one entry for each name, in the order given. It counts what every strategy finds, not
   * just the first that works: counts of 0, 2 and 5 make the second one `used`. If neither the
   * list nor the code to scan is there, both are checked, since either may be the one that got
   * lost.
   */
  selfCheck(args: { names: ElementKey[] }): SelfCheckEntry[];
  /**
   * At most 60 lines, each for one element with its telling attributes, position and size. Without
   * a region it starts at the side pane, and where that can't be found, at the body.
   */
  outline(args: { region?: 'footer' }): { viewport: string; lines: string[] };
}

/**
 * Each value is the body of a function that runs after FINDER in the same scope, so it can use
 * `first`, `find`, `map` and `args`, and has to return its answer. The compiler sees only strings,
 * so a mistake inside shows when the page runs it. Scripts with backslashes need String.raw: in an
 * ordinary template \d would reach the page as d.
 */
const SCRIPTS: Record<keyof PageScripts, string> = {
  probe: `
    const chatList = Boolean(first('chatList'));
    const qr = !chatList && Boolean(first('qr'));
    const unsupported = !chatList && !qr && Boolean(first('unsupportedPage'));
    return { url: location.href, chatList, qr, unsupported, blank: !chatList && !clean(document.body?.innerText) };`,

  rows: String.raw`
    const list = first('chatList');
    if (!list) return null;
    unmark(args.rowAttr);
    const candidates = find('chatRows', list);
    const heading = args.search && first('searchMessagesHeading');
    const countIn = (text) => /\d+/.exec(text)?.[0];
    const rows = candidates.flatMap((row, index) => {
      const name = nameOf(first('rowName', row));
      if (!name) return [];
      const [preview, time, badge] = ['rowPreview', 'rowTime', 'rowUnread'].map((key) => first(key, row));
      row.setAttribute(args.rowAttr, index);
      return {
        index,
        name,
        preview: clean(words(preview)) || attribute(preview, 'title'),
        time: clean(words(time)),
        unread: badge ? Number(countIn(attribute(badge, 'aria-label')) ?? countIn(badge.textContent) ?? 1) : 0,
        inMessages: Boolean(heading && heading.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING),
      };
    });
    return { rows, candidates: candidates.length };`,

  messages: String.raw`
    function documentTag(row) {
      const isName = (title) => title.length > 3 && !/^(download|play|pause|open|forward|reply|react)/i.test(title);
      const titled = [...row.querySelectorAll('[title]')].map((element) => attribute(element, 'title')).find(isName);
      const label = attribute(first('mediaDocument', row).closest('[aria-label]'), 'aria-label');
      const name = titled || /^download (.+)/i.exec(label)?.[1] || clean(words(row.querySelector('span[dir="auto"]')));
      return name ? '[document: ' + name + ']' : '[document]';
    }

    function mediaTags(row) {
      const tags = [
        first('mediaVoice', row) && '[voice message]',
        first('mediaDocument', row) && documentTag(row),
        first('mediaVideo', row) && '[video]',
        first('mediaSticker', row) && '[sticker]',
      ].filter(Boolean);
      return tags.length === 0 && first('mediaPhoto', row) ? ['[photo]'] : tags;
    }

    const panel = first('chatPanel');
    if (!panel) return null;
    const records = find('messageRows', panel).flatMap((row) => {
      const meta = first('messageMeta', row);
      const [, time, from] = /^\[([^\]]*)\] ?(.*):$/.exec(attribute(meta, 'data-pre-plain-text')) ?? [];
      const quote = clean(words(first('messageQuote', row)));
      const own = plain(words(first('messageText', meta ?? row)));
      const text = [quote && '[to “' + quote + '”]', ...mediaTags(row), own].filter(Boolean).join(' ');
      if (!text) return [];
      return {
        id: attribute(matching('[data-id]', row)[0], 'data-id'),
        direction: first('messageOut', row) ? 'out' : first('messageIn', row) ? 'in' : null,
        from: clean(from),
        time: clean(time),
        text,
      };
    });
    const known = records.filter(({ direction }) => direction).length;
    return { rows: records.slice(-args.limit), total: records.length, known };`,

  ownTexts: `
    const rows = find('messageRows', first('chatPanel'));
    const own = rows.filter((row) => first('messageOut', row));
    let list = rows[0];
    while (list && !(list !== rows[0] && rows.every((row) => list.contains(row)))) list = list.parentElement;
    const isLine = (element) => !rows.some((row) => row.contains(element) || element.contains(row));
    const isSince = (element) => own.at(-1).compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING;
    const tellsName = (element) => isLine(element) && isSince(element) && clean(words(element)).includes(args.title);
    if (own.length > 0 && [...list.querySelectorAll('*')].some(tellsName)) return [];
    return own.map((row) => clean(words(first('messageText', row) ?? row)));`,

  header: `
    const lines = new Set();
    function walk(element) {
      const children = [...element.children];
      if (children.some(({ nodeName }) => nodeName !== 'IMG' && nodeName !== 'BR')) children.forEach(walk);
      else if (lines.size < 12 && clean(words(element))) lines.add(clean(words(element)).slice(0, 120));
    }
    const header = first('chatHeader');
    if (header) walk(header);
    return [nameOf(first('chatTitle')), ...lines].filter(Boolean);`,

  inputs: `
    const box = first('composeBox');
    const hint = ['aria-placeholder', 'data-placeholder', 'title'].map((name) => attribute(box, name)).find(Boolean);
    // An empty box can show its hint as words.
    const typed = clean(words(box)) === hint ? '' : plain(words(box));
    return {
      search: typedIn(first('searchBox')),
      chatOpen: Boolean(first('chatPanel')),
      compose: box ? typed : null,
      sendButton: Boolean(first('sendButton')),
    };`,

  mark: `
    unmark(args.markAttr);
    const element = first(args.name);
    element?.setAttribute(args.markAttr, args.name);
    return Boolean(element);`,

  selfCheck: `
    const notes = {
      never: "Only on WhatsApp's page about unsupported browsers",
      signed_out: 'Only on the screen with the code to scan',
      signed_in: 'Needs the chat list',
      search: 'Only there while searching',
      no_search_box: 'Only looked for when the search box is out of sight',
      chat: "Needs an open chat (opening one tells the sender you've read their messages)",
      typing: 'Only there once something is typed in a message box',
    };
    const [list, searchBox] = [first('chatList'), first('searchBox')];
    const phase = {
      signed_out: !list && first('qr'),
      signed_in: list,
      search: typedIn(searchBox),
      no_search_box: list && !searchBox,
      chat: first('chatPanel'),
      typing: first('sendButton'),
    };
    const isLost = !phase.signed_in && !phase.signed_out;
    return args.names.map((element) => {
      const { what, appears, strategies } = map[element];
      const checked = Boolean(phase[appears]) || (isLost && (element === 'chatList' || element === 'qr'));
      if (!checked) return { element, what, checked, used: null, matches: [], note: notes[appears] };
      const roots = rootsOf(element, 10);
      const matches = strategies.map((strategy) => ({
        strategy: strategy.id,
        count: roots.flatMap((root) => attempt(element, strategy, root)).length,
      }));
      return { element, what, checked, used: matches.find(({ count }) => count > 0)?.strategy ?? null, matches };
    });`,

  outline: `
    const TOLD = ['role', 'type', 'data-tab', 'data-icon', 'contenteditable', 'tabindex', 'aria-label', 'placeholder',
      'aria-placeholder', 'data-placeholder', 'aria-hidden', 'aria-expanded'];
    const list = first('chatList');
    const lines = [];
    function walk(element, depth) {
      // The list holds names and messages, which no log is to see.
      if (lines.length >= 60 || depth > 14 || element === list || element.id === 'pane-side') return;
      const tag = element.nodeName.toLowerCase();
      const told = TOLD.filter((name) => attribute(element, name)).map(
        (name) => name + '=' + JSON.stringify(attribute(element, name).slice(0, 40)),
      );
      const isNoteworthy = told.length > 0 || ['input', 'button', 'textarea', 'svg'].includes(tag);
      if (isNoteworthy) {
        const box = element.getBoundingClientRect();
        const [x, y, width, height] = [box.x, box.y, box.width, box.height].map(Math.round);
        const place = '[' + x + ',' + y + ' ' + width + 'x' + height + (shown(element) ? ']' : ' hidden]');
        lines.push('  '.repeat(Math.min(depth, 8)) + [tag, ...told, place].join(' '));
      }
      if (tag !== 'svg') for (const child of element.children) walk(child, depth + Number(isNoteworthy));
    }
    const region = args.region === 'footer'
      ? document.querySelector('#main footer') ?? document.querySelector('footer')
      : document.querySelector('#side') ?? list?.parentElement?.parentElement;
    walk(region ?? document.body, 0);
    return { viewport: innerWidth + 'x' + innerHeight, lines };`,
};

/** The text that the page evaluates. The arguments go in as JSON. */
export function pageScript(name: keyof PageScripts, args: object = {}): string {
  // The two mark names come last, so no argument can replace them. The scripts read them from
  // `args` rather than repeating the attribute names.
  const given = { ...args, markAttr: ELEMENT_MARK, rowAttr: ROW_MARK };
  // JSON makes a chat name with quotes or line breaks arrive as a plain string and not as code. It
  // can't carry a RegExp or a function, which is why the patterns in the map are strings.
  return `((map, args) => {${FINDER}${SCRIPTS[name]}})(${JSON.stringify(SELECTORS)}, ${JSON.stringify(given)})`;
}
