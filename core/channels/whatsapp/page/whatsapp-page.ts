import type { Page } from 'playwright-core';
import { sleep } from '../../../foundation/clock.ts';
import type { Logger } from '../../../foundation/logger.ts';
import { firstLine } from '../../../web/browser/browser-trouble.ts';
import { changed, type PageState, WhatsAppError } from '../whatsapp-types.ts';
import { ELEMENT_MARK, type PageScripts, pageScript, ROW_MARK } from './page-scripts.ts';
import { type ElementKey, SELECTORS } from './selectors.ts';

const DEFAULT_TIMEOUTS = {
  load: 30_000,
  list: 8000,
  search: 6000,
  openChat: 8000,
  verifySend: 10_000,
  /** One click, or one way of opening the search. */
  step: 8000,
  /** How long a search's results have to stay the same. */
  settle: 500,
  /** Between two looks at the page. */
  poll: 200,
};

type Range = [low: number, high: number];
type Pause = 'think' | 'key' | 'word' | 'beforeEnter';
type Pace = Record<Pause, Range> & { maxTypingMs: number };

const HUMAN_PACE: Pace = {
  think: [400, 1100],
  key: [20, 70],
  word: [40, 180],
  beforeEnter: [350, 1000],
  maxTypingMs: 40_000,
};
export const NO_PACE: Pace = {
  think: [0, 0],
  key: [0, 0],
  word: [0, 0],
  beforeEnter: [0, 0],
  maxTypingMs: 0,
};

const SCREEN_PROBLEMS = {
  not_signed_in:
    "WhatsApp Web isn't signed in. Your owner needs to open Settings → WhatsApp, press Open sign-in window, and scan the code with WhatsApp on their phone.",
  unsupported: "WhatsApp Web says this browser isn't supported, so I can't use it.",
  unavailable: "I couldn't open WhatsApp Web.",
  loading:
    "WhatsApp Web hasn't finished loading, or it has changed and I can't tell which screen it's on. Try again in a moment; if it keeps happening, your owner can press Check in Settings → WhatsApp.",
};

export interface PageOptions {
  baseUrl: string;
  log: Logger;
  pace?: Pace;
  timeouts?: Partial<typeof DEFAULT_TIMEOUTS>;
}

/** Eyes and hands on the tab: which screen it shows, and clicking and typing as a person would. */
export class WhatsAppPage {
  readonly timeouts: typeof DEFAULT_TIMEOUTS;
  readonly #page: Page;
  readonly #baseUrl: string;
  readonly #log: Logger;
  readonly #pace: Pace;

  constructor(page: Page, { baseUrl, log, pace = HUMAN_PACE, timeouts }: PageOptions) {
    this.#page = page;
    this.#baseUrl = baseUrl;
    this.#log = log;
    this.#pace = pace;
    this.timeouts = { ...DEFAULT_TIMEOUTS, ...timeouts };
  }

  run<Name extends keyof PageScripts>(name: Name, ...[args]: Parameters<PageScripts[Name]>) {
    return this.#page.evaluate(pageScript(name, args)) as Promise<ReturnType<PageScripts[Name]>>;
  }

  /** Looks again and again until what it sees will do or the time is up, and answers what it saw last. */
  async until<Seen>(
    ms: number,
    look: () => Promise<Seen>,
    willDo: (seen: Seen) => unknown = Boolean,
  ): Promise<Seen> {
    const deadline = performance.now() + ms;
    for (;;) {
      const seen = await look();
      if (willDo(seen) || performance.now() >= deadline) return seen;
      await sleep(this.timeouts.poll);
    }
  }

  /** Goes to the site where the tab isn't there yet, and waits for it to leave its loading screen. */
  async state(): Promise<PageState> {
    if (URL.parse(this.#page.url())?.origin !== new URL(this.#baseUrl).origin) return this.#load();
    const screen = await this.#settledScreen();
    // An old tab can show a code to scan though the profile has been signed in since.
    return screen.state === 'not_signed_in' ? this.#load() : screen;
  }

  /** Fails unless the page shows the chats. */
  async requireChats(): Promise<void> {
    const { state, detail } = await this.state();
    if (state === 'signed_in') return;
    throw new WhatsAppError(state, (state === 'unavailable' && detail) || SCREEN_PROBLEMS[state]);
  }

  /** Closes the chat and the search: a chat that stays open marks all that arrives in it as read. */
  async backToList(): Promise<void> {
    for (let round = 0; ; round++) {
      const { chatOpen, search } = await this.run('inputs');
      if (!chatOpen && !search) return;
      if (round === 3) return void (await this.#load());
      if (search) await this.clear('searchBox');
      await this.press('Escape');
      await sleep(this.timeouts.poll);
    }
  }

  async click(name: ElementKey): Promise<void> {
    if (!(await this.run('mark', { name }))) throw await this.#missing(name);
    await this.#click(`[${ELEMENT_MARK}="${name}"]`);
  }

  /** One of the rows that were read last. */
  clickRow(index: number): Promise<void> {
    return this.#click(`[${ROW_MARK}="${index}"]`);
  }

  /** Leaves the box empty, and ready for typing. */
  async clear(box: 'searchBox' | 'composeBox'): Promise<void> {
    await this.click(box);
    await this.press('ControlOrMeta+a');
    await this.press('Backspace');
  }

  press(keys: string): Promise<void> {
    return this.#page.keyboard.press(keys);
  }

  /** Word by word, and quicker where a long text would take too long. A line break doesn't send it. */
  async type(text: string): Promise<void> {
    const { key, word, maxTypingMs } = this.#pace;
    const pieces = text.match(/\n|\S+[^\S\n]?|\s/g) ?? [];
    const estimate = (text.length * (key[0] + key[1]) + pieces.length * (word[0] + word[1])) / 2;
    const scale = estimate > maxTypingMs ? maxTypingMs / estimate : 1;
    for (const piece of pieces) {
      if (piece === '\n') await this.press('Shift+Enter');
      else await this.#page.keyboard.type(piece, { delay: this.#draw('key', scale) });
      await this.pause('word', scale);
    }
  }

  pause(pause: Pause, scale = 1): Promise<void> {
    return sleep(this.#draw(pause, scale));
  }

  #draw(pause: Pause, scale: number): number {
    const [low, high] = this.#pace[pause];
    return Math.round((low + Math.random() * (high - low)) * scale);
  }

  #click(selector: string): Promise<void> {
    return this.#page.click(selector, { timeout: this.timeouts.step });
  }

  async #missing(name: ElementKey): Promise<WhatsAppError> {
    const error = changed(SELECTORS[name].what);
    if (name !== 'composeBox' && name !== 'sendButton') return error;
    const outline = await this.run('outline', { region: 'footer' }).catch(() => null);
    if (outline) error.detail = [`window ${outline.viewport}`, ...outline.lines];
    return error;
  }

  async #load(): Promise<PageState> {
    try {
      const answer = await this.#page.goto(this.#baseUrl, {
        waitUntil: 'domcontentloaded',
        timeout: this.timeouts.load,
      });
      const status = answer?.status() ?? 200;
      if (status >= 400) return unavailable(`WhatsApp Web answered with an error (${status}).`);
    } catch (error) {
      if (this.#page.isClosed()) throw error;
      return this.#unavailable("I couldn't open WhatsApp Web. Check that this computer is online.", error);
    }
    return this.#settledScreen();
  }

  async #settledScreen(): Promise<PageState> {
    // A page that moves on to another fails the look that was under way.
    const look = () =>
      this.run('probe').then(screenOf, (error) => {
        if (this.#page.isClosed()) throw error;
        return firstLine(error);
      });
    const seen = await this.until(
      this.timeouts.load,
      look,
      (seen) => typeof seen !== 'string' && seen.state !== 'loading',
    );
    if (typeof seen !== 'string') return seen;
    return this.#unavailable("WhatsApp Web's page wouldn't answer. Try again in a moment.", seen);
  }

  /** The owner reads the sentence; the browser's own words are for the log. */
  #unavailable(sentence: string, error: unknown): PageState {
    this.#log.warn("WhatsApp Web couldn't be reached", { error: firstLine(error) });
    return unavailable(sentence);
  }
}

const unavailable = (detail: string): PageState => ({ state: 'unavailable', detail });

function screenOf({ chatList, qr, unsupported, url, blank }: ReturnType<PageScripts['probe']>): PageState {
  if (chatList) return { state: 'signed_in', detail: null };
  if (qr) return { state: 'not_signed_in', detail: null };
  if (unsupported) return { state: 'unsupported', detail: null };
  if (url.startsWith('chrome-error:')) return unavailable("The page didn't load.");
  return {
    state: 'loading',
    detail: blank ? 'The page is blank.' : "WhatsApp Web hasn't shown its chats yet.",
  };
}
