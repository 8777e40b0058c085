import type { Logger } from '../../foundation/logger.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { RuntimeState } from '../ground/state.ts';

export interface LookFirstOptions {
  state: RuntimeState;
  log: Logger;
  account: { readonly signedIn: boolean; catchUp(): Promise<void> };
}

/** For work that every computer of an account sees coming due, and only one of them should do. */
export class LookFirst {
  readonly #needs: LookFirstOptions;
  #isLooking = false;

  constructor(options: LookFirstOptions) {
    this.#needs = options;
  }

  /** Hears what the others have done, then starts what is still due and tells them at once. Offline, it just starts it. */
  before(startWhatIsDue: () => void): void {
    if (this.#isLooking) return;
    this.#isLooking = true;
    const { account, state, log } = this.#needs;
    account
      .catchUp()
      .then(() => {
        if (state.stopping.signal.aborted) return;
        startWhatIsDue();
        void account.catchUp();
      })
      .catch((error) => log.error('tick failed', { error: errorMessage(error) }))
      .finally(() => {
        this.#isLooking = false;
      });
  }
}
