import type { Dialog, Page } from 'playwright-core';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';

const LONGEST_QUESTION = 500;

const byPage = new WeakMap<Page, Dialogs>();

/** The small windows that a tab's pages open to ask or tell something. Until one is answered, its page stands still. */
export class Dialogs {
  #told: string[] = [];
  #agreedTo = '';

  static of(page: Page): Dialogs | undefined {
    return byPage.get(page);
  }

  watch(page: Page): void {
    byPage.set(page, this);
    // A page that closes takes its dialog along.
    page.on('dialog', (dialog) => this.#answer(dialog).catch(() => {}));
  }

  /** While the work goes on, that question is answered with Yes. All others get a No. */
  async agreeingTo(question: string, work: () => Promise<void>): Promise<void> {
    this.#agreedTo = plain(question);
    try {
      await work();
    } finally {
      this.#agreedTo = '';
    }
  }

  /** What was asked and told since the last time, and how it was answered. */
  take(): string[] {
    const told = this.#told;
    this.#told = [];
    return told;
  }

  async #answer(dialog: Dialog): Promise<void> {
    const message = truncate(collapseSpaces(dialog.message()), LONGEST_QUESTION);
    switch (dialog.type()) {
      case 'beforeunload':
        return dialog.accept();
      case 'alert':
        this.#told.push(`The page said: “${message}”`);
        return dialog.accept();
      case 'prompt':
        this.#told.push(
          `The page asked for an answer to “${message}”, and got none: it can't be typed here.`,
        );
        return dialog.dismiss();
      default: {
        const isAgreed = this.#agreedTo !== '' && plain(message) === this.#agreedTo;
        const how = isAgreed
          ? 'Yes.'
          : 'No. To agree, click the same again with agree_to set to that question.';
        this.#told.push(`The page asked “${message}”, and was told ${how}`);
        return isAgreed ? dialog.accept() : dialog.dismiss();
      }
    }
  }
}

function plain(question: string): string {
  return collapseSpaces(question).toLowerCase();
}
