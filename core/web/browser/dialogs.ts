import type { Dialog, Page } from 'playwright-core';
import { collapseSpaces } from '../../foundation/text/text.ts';

/** A page can ask without end. */
const MOST_TOLD = 5;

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
    const message = collapseSpaces(dialog.message());
    const note = (told: string) => {
      this.#told = [...this.#told, `${told}: “${message}”`].slice(-MOST_TOLD);
    };
    switch (dialog.type()) {
      case 'beforeunload':
        return dialog.accept();
      case 'alert':
        note('The page said');
        return dialog.accept();
      case 'prompt':
        note("The page asked for words that can't be typed here, and got none");
        return dialog.dismiss();
      default:
        if (this.#agreedTo && plain(message) === this.#agreedTo) {
          note('The page asked a question, and was told Yes');
          return dialog.accept();
        }
        note(
          'The page asked a question, and was told No. To say Yes, click the same again with agree_to set to it',
        );
        return dialog.dismiss();
    }
  }
}

function plain(question: string): string {
  return collapseSpaces(question).toLowerCase();
}
