import type { Page } from 'playwright-core';
import { within } from '../../foundation/time-limits.ts';
import { Dialogs } from './dialogs.ts';

const MOST_PAGES = 6;
const CLOSE_MS = 10_000;

/** A page with those that it opened: a link into a new tab leads on like any other. */
export class Tab {
  #pages: Page[] = [];
  readonly #dialogs = new Dialogs();

  constructor(page: Page) {
    this.#adopt(page);
  }

  /** The newest that is still open. */
  get page(): Page | undefined {
    return this.#pages.at(-1);
  }

  async close(): Promise<void> {
    await within(CLOSE_MS, Promise.allSettled(this.#pages.map((page) => page.close())));
  }

  #adopt(page: Page): void {
    const drop = () => {
      this.#pages = this.#pages.filter((other) => other !== page);
    };
    this.#pages.push(page);
    this.#dialogs.watch(page);
    page.on('popup', (popup) => this.#adopt(popup));
    page.on('close', drop).on('crash', () => {
      drop();
      void Promise.allSettled([page.close()]);
    });
    if (this.#pages.length > MOST_PAGES) void Promise.allSettled([this.#pages.shift()?.close()]);
  }
}
