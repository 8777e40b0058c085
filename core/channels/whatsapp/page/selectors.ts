// All that Kelvo knows of WhatsApp Web's markup. When the site changes, this map changes and nothing else.

export const SELECTOR_VERSION = 2;

/** One way to find an element. Its patterns are regular expressions, and ignore case. */
interface Strategy {
  /**
   * What the self-check reports as the strategy in use. It has to differ within one element, but
   * several elements may share one.
   */
  id: string;
  /**
   * Tried on the root itself as well as on everything inside it, so a message row that is itself
   * .message-out is found. A selector that the browser doesn't know finds nothing, and the next
   * strategy follows.
   */
  css: string;
  /** Has to match the element's label, title or placeholder. */
  label?: string;
  /**
   * Tested against the element's whole text with white space collapsed. A pattern without ^ and $
   * matches anywhere in it, so a container fits as soon as one of its children does.
   */
  text?: string;
  /** May match neither its title nor its text. */
  not?: string;
  /** Only this one of those found. */
  nth?: number;
}

/**
 * How one element is found. `within` counts only when a script gives no root: first('chatHeader')
 * looks inside the first chatPanel, while first('rowName', row) looks in that row alone.
 * Strategies are tried in order, and finding nothing with any of them gives an empty result and
 * not an error.
 */
export interface ElementSpec {
  /** For the owner. */
  what: string;
  /**
   * The state of the page in which the self-check can expect the element. It has no effect on
   * finding. The names have to match the keys of `phase` and `notes` in that script; "never" has
   * no phase, so such an element is always reported as unchecked.
   */
  appears: 'signed_out' | 'signed_in' | 'search' | 'no_search_box' | 'chat' | 'typing' | 'never';
  required?: true;
  /** False when hidden elements count too. */
  visible?: false;
  /** The key of the element inside which it is looked for. */
  within?: string;
  /** The first that finds anything counts. */
  strategies: Strategy[];
}

/** What a chat's header shows beside the name. */
export const STATUS_LINE =
  '^(?:(?:click|tap) (?:here|to|for)\\b|(?:online|offline|menu)$|\\d\\d?[:.]\\d\\d|' +
  '(?:typing|recording|last seen|seen|today at|yesterday at|profile (?:details|photo)|search|video call|voice call)\\b)';

/**
 * The anchors make the whole text count: "14:05", "9.30 p.m." and "yesterday" fit, but a message
 * such as "see you today" doesn't. Without them the fallback for a row's time could pick up the
 * preview. Backslashes are doubled because this is a string that becomes a RegExp in the page.
 */
const TIME_WORDS =
  '^(?:\\d\\d?[:.]\\d\\d(?: ?[ap]\\.?m\\.?)?|yesterday|today|(?:sun|mon|tues|wednes|thurs|fri|satur)day|' +
  'sun|mon|tue|wed|thu|fri|sat|\\d{1,4}[/.-]\\d\\d?[/.-]\\d{1,4})$';

/**
 * A bare attribute test, so that more can be joined on either side without a space, as in
 * div[contenteditable="true"][data-tab="3"].
 */
const EDITABLE = '[contenteditable="true"]';
/**
 * Anything in the side pane that might be pressed, including plain elements with a tabindex. This
 * is far too broad alone, so each strategy that uses it adds a test of the label or the text.
 */
const SIDE_BUTTONS = '#side :is(button, [role="button"], [tabindex])';

/**
 * Without `nth` a strategy keeps all that pass its tests, which the lists of rows need. Where a
 * script wants one element, it takes the first of them.
 */
const by = (id: string, css: string, tests: Omit<Strategy, 'id' | 'css'> = {}): Strategy => ({
  id,
  css,
  ...tests,
});
/**
 * The place is counted after the tests and the check for visibility. For a header with "online"
 * and then "Ana", the title strategy first drops "online" by its `not` pattern, and place 0 is
 * then "Ana". It also keeps the self-check's count to at most one for each root.
 */
const firstBy = (id: string, css: string, tests = {}) => by(id, css, { ...tests, nth: 0 });
/**
 * Matches the whole value exactly, and can be continued with a descendant or a comma.
 */
const testId = (id: string) => `[data-testid="${id}"]`;
/**
 * The names become one :is(...) group, so it stays a single unit inside a longer selector. With
 * 'send' and 'wds-ic-send-filled' it matches either icon, and the results come in page order, not
 * in the order of the names.
 */
const icons = (...names: string[]) => `:is(${names.map((name) => `[data-icon="${name}"]`).join(', ')})`;

/**
 * Shared by the parts of a chat row. The `rows` script hands over each row as the root, so here
 * `within` serves the self-check, which tries up to ten rows because a single row may well have no
 * badge. `as const` keeps the literal types that ElementSpec asks for.
 */
const IN_ROW = { appears: 'signed_in', within: 'chatRows', visible: false } as const;
/**
 * The same for the parts of a message. An absent part is ordinary here: a message without a quote
 * or a picture finds nothing, and its text goes without that tag.
 */
const IN_MESSAGE = { appears: 'chat', within: 'messageRows', visible: false } as const;

/**
 * Order matters within each list of strategies: the first that finds anything ends the search, so
 * a broad one placed early would hide the precise ones after it. `within` forms chains, such as
 * chatTitle in chatHeader in chatPanel, so without a panel there is no title either. A chain must
 * not lead back to itself, or the search would never end. `within` is a plain string, so the
 * compiler doesn't notice a misspelt key there.
 */
const ELEMENTS = {
  qr: {
    what: 'the code to scan',
    appears: 'signed_out',
    required: true,
    strategies: [
      by('aria-label', 'canvas', { label: 'qr|scan' }),
      by('data-ref', '[data-ref] canvas'),
      by('test-id', testId('qrcode')),
      by('words', 'body', { text: 'scan (?:the|this) qr code|link a device|use whatsapp on your computer' }),
    ],
  },
  unsupportedPage: {
    what: "WhatsApp's page about unsupported browsers",
    appears: 'never',
    strategies: [
      by('words', 'body', {
        text:
          '(?:(?:update|upgrade)(?: to)?(?: the latest version of)?|works with) (?:google )?chrome|' +
          "browser (?:is not|isn['’]t|not) supported|use a supported browser",
      }),
    ],
  },
  chatList: {
    what: 'the list of chats',
    appears: 'signed_in',
    required: true,
    visible: false,
    strategies: [
      by('pane-side', '#pane-side'),
      by('aria-label', '[aria-label="Chat list" i]'),
      by('grid-role', '#side :is([role="grid"], [role="listbox"])'),
      by('structure', '#side > :last-child'),
    ],
  },
  chatRows: {
    what: 'the chats in the list',
    appears: 'signed_in',
    within: 'chatList',
    required: true,
    visible: false,
    strategies: [
      by('listitem', '[role="listitem"]'),
      by('row-role', '[role="row"]'),
      by('cell-frame', testId('cell-frame-container')),
      by('option-role', '[role="option"]'),
      by('structure', ':scope > * > *'),
    ],
  },
  rowName: {
    what: "a chat's name",
    ...IN_ROW,
    required: true,
    strategies: [
      firstBy('title-attribute', 'span[title]'),
      by('test-id', testId('cell-frame-title')),
      firstBy('dir-auto', 'span[dir="auto"]'),
    ],
  },
  rowPreview: {
    what: "a chat's last message",
    ...IN_ROW,
    strategies: [
      firstBy('secondary-line', `${testId('cell-frame-secondary')} span[dir]`),
      by('second-title', 'span[title]', { nth: 1 }),
      firstBy('dir-ltr', 'span[dir="ltr"]'),
    ],
  },
  rowTime: {
    what: "when a chat's last message came",
    ...IN_ROW,
    strategies: [
      firstBy('primary-detail', `${testId('cell-frame-primary-detail')} div`),
      by('time-words', 'div, span', { text: TIME_WORDS }),
    ],
  },
  rowUnread: {
    what: "a chat's unread count",
    ...IN_ROW,
    strategies: [
      firstBy('aria-label', '[aria-label*="unread" i]'),
      firstBy('test-id', `${testId('icon-unread-count')}, ${icons('unread-count')}`),
    ],
  },
  searchBox: {
    what: 'the search box',
    appears: 'signed_in',
    strategies: [
      by('data-tab', `div${EDITABLE}[data-tab="3"]`),
      by('aria-label', `${EDITABLE}[role="textbox"]`, { label: 'search' }),
      by('input', 'input:is([type="search"], [type="text"], :not([type]))', { label: 'search' }),
      by('structure', `#side :is(${EDITABLE}, input, textarea)`),
    ],
  },
  searchOpener: {
    what: 'the button that opens the search',
    appears: 'no_search_box',
    strategies: [
      by('aria-label', SIDE_BUTTONS, { label: 'search' }),
      by('icon', '#side [data-icon^="search"]'),
      by('words', SIDE_BUTTONS, { text: '^search(?: or start(?: a)?(?: new)? chat)?$' }),
    ],
  },
  searchMessagesHeading: {
    what: 'the heading above matching messages in search results',
    appears: 'search',
    visible: false,
    strategies: [
      by('heading-role', '[role="heading"]', { text: '^messages$' }),
      by('test-id', testId('section-header'), { text: '^messages$' }),
    ],
  },
  chatPanel: {
    what: 'the open chat',
    appears: 'chat',
    required: true,
    strategies: [
      by('main', '#main'),
      by('test-id', testId('conversation-panel-wrapper')),
      by('structure', '#app :has(> header):has(footer):not(:has(#side))'),
    ],
  },
  chatHeader: {
    what: "the open chat's header",
    appears: 'chat',
    within: 'chatPanel',
    required: true,
    strategies: [by('header', 'header'), by('test-id', testId('conversation-header'))],
  },
  chatTitle: {
    what: "the open chat's name",
    appears: 'chat',
    within: 'chatHeader',
    required: true,
    visible: false,
    strategies: [
      by('test-id', testId('conversation-info-header-chat-title')),
      firstBy('title-attribute', 'span[title]', { not: STATUS_LINE }),
      firstBy('dir-auto', 'span[dir="auto"]', { not: STATUS_LINE }),
      firstBy('first-text', ':is(span, div):not(:has(*))', { text: '\\S', not: STATUS_LINE }),
    ],
  },
  messageRows: {
    what: 'the messages in the chat',
    appears: 'chat',
    within: 'chatPanel',
    required: true,
    visible: false,
    strategies: [
      by('row-role', '[role="row"]:has(.message-in, .message-out)'),
      by('message-class', '.message-in, .message-out'),
      by('data-id', 'div[data-id]'),
      by('pre-plain-text', 'div[data-pre-plain-text]'),
    ],
  },
  messageOut: {
    what: "which messages are the owner's own",
    ...IN_MESSAGE,
    strategies: [by('message-class', '.message-out'), by('data-id', '[data-id^="true_"]')],
  },
  messageIn: {
    what: 'which messages came from others',
    ...IN_MESSAGE,
    strategies: [by('message-class', '.message-in'), by('data-id', '[data-id^="false_"]')],
  },
  messageMeta: {
    what: "a message's time and sender",
    ...IN_MESSAGE,
    strategies: [firstBy('pre-plain-text', '[data-pre-plain-text]')],
  },
  messageText: {
    what: "a message's words",
    ...IN_MESSAGE,
    required: true,
    strategies: [
      firstBy('selectable-text', 'span.selectable-text'),
      firstBy('copyable-text', '.copyable-text span[dir]'),
      firstBy('dir-ltr', 'span[dir="ltr"]'),
    ],
  },
  messageQuote: {
    what: 'the older message that a message answers',
    ...IN_MESSAGE,
    strategies: [by('aria-label', '[aria-label="Quoted message" i]'), by('class', '.quoted-mention')],
  },
  mediaPhoto: {
    what: 'a picture in a message',
    ...IN_MESSAGE,
    strategies: [
      by('image-thumb', `${testId('image-thumb')}, img[src^="blob:"]`),
      by('icon', `${icons('image', 'status-image')}, [aria-label="Open picture" i]`),
    ],
  },
  mediaVoice: {
    what: 'a voice message',
    ...IN_MESSAGE,
    strategies: [
      by('play-icon', icons('audio-play', 'ptt-status')),
      by('aria-label', '[aria-label*="voice message" i]'),
    ],
  },
  mediaDocument: {
    what: 'a file in a message',
    ...IN_MESSAGE,
    strategies: [by('icon', '[data-icon^="doc"]'), by('aria-label', '[aria-label^="download" i]')],
  },
  mediaVideo: {
    what: 'a video in a message',
    ...IN_MESSAGE,
    strategies: [by('icon', `video, ${icons('media-play', 'video-pip')}`)],
  },
  mediaSticker: {
    what: 'a sticker in a message',
    ...IN_MESSAGE,
    strategies: [by('sticker', `${testId('sticker')}, [aria-label*="sticker" i]`)],
  },
  composeBox: {
    what: 'the message box',
    appears: 'chat',
    within: 'chatPanel',
    required: true,
    strategies: [
      by('data-tab', `div${EDITABLE}[data-tab="10"]`),
      by('footer-textbox', `footer ${EDITABLE}[role="textbox"]`),
      by('footer', `footer ${EDITABLE}`),
      by('label', EDITABLE, { label: 'message' }),
    ],
  },
  sendButton: {
    what: 'the send button',
    appears: 'typing',
    within: 'chatPanel',
    strategies: [
      by('aria-label', ':is(button, [role="button"])[aria-label="Send" i]'),
      by('icon', icons('send', 'wds-ic-send-filled')),
      by('test-id', testId('compose-btn-send')),
    ],
  },
} satisfies Record<string, ElementSpec>;

/**
 * Follows from the map, so a new entry can be marked and clicked at once, and a misspelt name in
 * TypeScript code doesn't compile. The keys inside the script texts have no such check.
 */
export type ElementKey = keyof typeof ELEMENTS;

/**
 * The wider type lets optional fields such as `visible` be read for any key. The whole map is
 * written as JSON into each script that runs, so it may hold only strings, numbers, booleans,
 * lists and plain objects.
 */
export const SELECTORS: Record<ElementKey, ElementSpec> = ELEMENTS;
/**
 * The keys in the order in which they are written above, from `qr` to `sendButton`. Moving an
 * entry moves it here as well. The cast is needed because Object.keys answers plain strings.
 */
export const ELEMENT_ORDER = Object.keys(SELECTORS) as ElementKey[];
