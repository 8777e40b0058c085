/*
 * Turns one browser tab into jobs on WhatsApp's page: listing chats, finding them by name, reading
 * one, writing into one and checking the selectors. Reading and sending share a wrapper that opens
 * the chat, hands its title to the work and then tries to go back to the list. A send looks at the
 * chat's last rows before and after Enter to tell whether its message arrived. The jobs steer the
 * same page, so they have to run one after another.
 */
import type { Page } from 'playwright-core';
import { seenText } from '../../../foundation/text/unseen.ts';
import { firstLine } from '../../../web/browser/browser-trouble.ts';
import { cleanLine, named, sameWords } from '../chat-text.ts';
import {
  changed,
  type OnName,
  OPTIONAL,
  type PageCheck,
  type SelfCheckReport,
  type WhatsAppChatRead,
  type WhatsAppChatRow,
  type WhatsAppDriver,
  WhatsAppError,
  type WhatsAppMessage,
  type WhatsAppSent,
} from '../whatsapp-types.ts';
import { listRows, openChat, search } from './open-chat.ts';
import type { MessageRow } from './page-scripts.ts';
import { ELEMENT_ORDER, type ElementKey, SELECTOR_VERSION, SELECTORS } from './selectors.ts';
import { type PageOptions, WhatsAppPage } from './whatsapp-page.ts';

/** So many of a chat's last messages are compared before and after a send. */
const WATCHED = 30;
/** When Enter has done nothing for so long, the send button is tried. */
const ENTER_MS = 1500;

/**
 * `total` is kept beside the rows because it decides whether to go on waiting and, for rows
 * without an id, whether something was added.
 */
interface ChatView {
  rows: MessageRow[];
  total: number;
}

/** WhatsApp Web in one tab, for one job. Each begins and ends at the plain list of chats. */
export class WhatsAppWeb implements WhatsAppDriver {
  readonly #page: WhatsAppPage;

  constructor(page: Page, options: PageOptions) {
    this.#page = new WhatsAppPage(page, options);
  }

  warm(): Promise<void> {
    return this.#page.requireChats();
  }

  /**
   * A failed look still gives a report: the state already found stays, its own detail goes before
   * the error's line, and `selfCheck` is null.
   */
  async check(): Promise<PageCheck> {
    const { state, detail } = await this.#page.state();
    if (state === 'unavailable') return { state, detail, selfCheck: null };
    try {
      await this.#page.backToList();
      return { state, detail, selfCheck: await this.#selfCheck() };
    } catch (error) {
      return {
        state,
        detail: detail ?? `I couldn't look at the page (${firstLine(error)}).`,
        selfCheck: null,
      };
    }
  }

  async unread(most: number, all = false): Promise<WhatsAppChatRow[]> {
    const page = this.#page;
    await page.requireChats();
    await page.backToList();
    const { rows, candidates } = await page.until(
      page.timeouts.list,
      () => listRows(page),
      ({ rows }) => rows.length,
    );
    // Candidates without one readable row mean the name selector no longer fits; no candidates at
    // all may only mean slow loading.
    if (rows.length === 0 && candidates > 0) throw changed(SELECTORS.rowName.what);
    if (rows.length === 0) {
      throw new WhatsAppError(
        'loading',
        "I couldn't see any chats in WhatsApp Web's list. It may still be loading its chats, or it may have changed; your owner can press Check in Settings → WhatsApp to see which.",
      );
    }
    // Filtering comes before the cut, so `most` counts unread chats: with three read chats above
    // two unread ones and a `most` of 2, both unread ones are returned.
    return rows
      .filter(({ unread }) => all || unread > 0)
      .slice(0, most)
      .map(({ name, preview, time, unread }) => ({
        name: cleanLine(name, 120),
        preview: cleanLine(preview, 200),
        time: cleanLine(time, 40),
        unread,
      }));
  }

  async called(name: string): Promise<string[]> {
    await this.#page.requireChats();
    await this.#page.backToList();
    try {
      return (await search(this.#page, name)).map((row) => cleanLine(row.name, 120));
    } finally {
      // Settled, so that a failure to go back can't replace the result or the search's own error.
      await Promise.allSettled([this.#page.backToList()]);
    }
  }

  readChat(chat: string, most: number, onName: OnName): Promise<WhatsAppChatRead> {
    return this.#inChat(chat, onName, async (title) => {
      const { rows, total } = await this.#messages(most, this.#page.timeouts.openChat);
      return { chat: title, total, messages: messagesIn(rows, title) };
    });
  }

  send(
    chat: string,
    text: string,
    hooks: Parameters<WhatsAppDriver['send']>[2],
    onName: OnName,
  ): Promise<WhatsAppSent> {
    const page = this.#page;
    const write = async (title: string) => {
      await page.click('composeBox');
      // A draft has to be caught before the `try` below: typing onto it would fail the comparison
      // in `#compose`, and the `catch` would then clear the owner's words too.
      if ((await page.run('inputs')).compose) {
        throw new WhatsAppError(
          'failed',
          `There's already unsent text in the message box of ${named(title)}, so I didn't type anything. Your owner can send or clear it first.`,
        );
      }
      let before: ChatView;
      try {
        await this.#compose(text);
        // They may write as soon as they see that somebody types.
        const own = await page.run('ownTexts', { title });
        before = await this.#messages(WATCHED, page.timeouts.openChat);
        // The last point where the send can be stopped: a throw from the hook empties the box
        // before Enter is pressed.
        hooks.beforeSend(own, messagesIn(before.rows, title));
      } catch (error) {
        await Promise.allSettled([page.clear('composeBox')]);
        throw error;
      }
      // Whatever goes wrong from here on, the message may be on its way.
      return { chat: title, confirmed: await this.#enter(text, before).catch(() => false) };
    };
    return this.#inChat(chat, onName, write, true);
  }

  async #inChat<Result>(
    chat: string,
    onName: OnName,
    work: (title: string) => Promise<Result>,
    toWrite = false,
  ): Promise<Result> {
    await this.#page.requireChats();
    await this.#page.backToList();
    try {
      return await work(await openChat(this.#page, chat, onName, toWrite));
    } finally {
      // Where this fails, the next job begins with it.
      await Promise.allSettled([this.#page.backToList()]);
    }
  }

  async #messages(limit: number, waitMs = 0): Promise<ChatView> {
    const look = () => this.#page.run('messages', { limit });
    // An empty chat uses up `waitMs` and then comes back with no rows. A null view ends the wait
    // at once, since undefined isn't 0, and is reported as a changed page.
    const view = await this.#page.until(waitMs, look, (view) => view?.total !== 0);
    if (!view) throw changed(SELECTORS.chatPanel.what);
    // Rows without a direction would leave `messagesIn` as incoming, and `isNewIn` could never
    // recognise a sent copy among them.
    if (view.total > 0 && view.known === 0) throw changed("which messages are your owner's own");
    return view;
  }

  async #compose(text: string): Promise<void> {
    await this.#page.pause('think');
    await this.#page.type(text);
    await this.#page.pause('beforeEnter');
    // Enter sends what the box holds, so it is read back first. A mismatch throws into the `catch`
    // in `send`, which clears it.
    if (sameWords((await this.#page.run('inputs')).compose ?? '', text)) return;
    throw new WhatsAppError(
      'failed',
      "What ended up in the message box wasn't what I typed, so I didn't send it.",
    );
  }

  /** Answers whether the message then showed up in the chat. */
  async #enter(text: string, before: ChatView): Promise<boolean> {
    const page = this.#page;
    const hasArrived = async () => isNewIn(await this.#messages(WATCHED), before, text);
    await page.press('Enter');
    if (await page.until(ENTER_MS, hasArrived)) return true;
    const { compose, sendButton } = await page.run('inputs');
    // Clicked only while the box still holds the text; once it has emptied, Enter may have worked
    // and a click could send something else.
    if (sendButton && sameWords(compose ?? '', text)) await page.click('sendButton');
    // The first wait is taken off, so both together last about `verifySend`: of 10,000 ms, 8,500
    // would be left.
    return page.until(page.timeouts.verifySend - ENTER_MS, hasArrived);
  }

  async #selfCheck(): Promise<SelfCheckReport> {
    const entries = await this.#page.run('selfCheck', { names: ELEMENT_ORDER });
    // An element that wasn't checked doesn't count as missed. Optional ones are listed too, but
    // marked as such.
    const missed = entries.filter(({ checked, used }) => checked && !used);
    const lacksSearch = missed.some(({ element }) => element === 'searchBox');
    return {
      version: SELECTOR_VERSION,
      entries,
      missing: missed.map(({ element, what }) =>
        SELECTORS[element as ElementKey].required ? what : what + OPTIONAL,
      ),
      ...(lacksSearch && { outline: await this.#page.run('outline', {}) }),
    };
  }
}

/**
 * A row of unknown direction counts as incoming, and one without a sender gets the chat's title.
 */
const messagesIn = (rows: MessageRow[], title: string): WhatsAppMessage[] =>
  rows.map(({ direction, from, time, text }) => ({
    direction: direction ?? 'in',
    from: direction === 'out' ? null : cleanLine(from || title, 120),
    time: cleanLine(time, 60),
    text: seenText(text),
  }));

/** The same words may have been sent before, and that copy may have scrolled away since. */
function isNewIn(now: ChatView, before: ChatView, text: string): boolean {
  const isCopy = (row: MessageRow) => row.direction === 'out' && sameWords(row.text, text);
  if (now.rows.filter(isCopy).length > before.rows.filter(isCopy).length) return true;
  const last = now.rows.at(-1);
  if (!last || !isCopy(last)) return false;
  // With one copy leaving the watched rows as the new one enters, the count stays at 1. A last row
  // with another id than before still proves the arrival; without an id, a grown total has to.
  return last.id ? last.id !== before.rows.at(-1)?.id : now.total > before.total;
}
