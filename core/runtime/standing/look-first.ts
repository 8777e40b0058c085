import type { AccountService, Standing } from '../../devices/account/account-service.ts';
import { type Clock, isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { withTimeLimit } from '../../foundation/time-limits.ts';
import type { RuntimeState } from '../ground/state.ts';

export interface LookFirstOptions {
  state: RuntimeState;
  clock: Clock;
  log: Logger;
  account: Pick<AccountService, 'signedIn' | 'status' | 'lookAround' | 'catchUp'>;
}

/**
 * The computers of an account take turns by the clock, in the order of their ids, so that no two can find the same
 * work undone in the same moment. Nobody starts late in a turn: the next one must hear of it.
 */
const TURN_MS = 20_000;
const LATE_IN_A_TURN_MS = 10_000;

/**
 * On waking, a laptop has no network for a while. The looks that failed are counted and not timed, since sleep takes
 * time too. After so many, the work is started unseen.
 */
const LOOK_AGAIN_MS = 20_000;
const MOST_FAILED = (3 * MINUTE_MS) / LOOK_AGAIN_MS;

/** For work that every computer of an account sees coming due, and only one of them should do. */
export class LookFirst {
  readonly #needs: LookFirstOptions;
  #isLooking = false;
  #failed = 0;
  #rest: { since: Date; ms: number } | null = null;

  constructor(options: LookFirstOptions) {
    this.#needs = options;
  }

  /**
   * Hears what the others have done, then starts what is still due and tells them at once. Call it again and again
   * while something is due: it waits for this computer's turn, and for a connection, though not for ever.
   */
  before(startWhatIsDue: () => void): void {
    const { account, clock, state, log } = this.#needs;
    if (this.#isLooking || (this.#rest && isRecent(this.#rest.ms, this.#rest.since, clock.now()))) return;
    this.#isLooking = true;
    this.#look()
      .then((waitMs) => {
        this.#rest = { since: clock.now(), ms: waitMs };
        if (waitMs > 0 || state.stopping.signal.aborted) return;
        startWhatIsDue();
        void account.catchUp();
      })
      .catch((error) => log.error('tick failed', { error: errorMessage(error) }))
      .finally(() => {
        this.#isLooking = false;
      });
  }

  /** How long to wait before the next look; 0 when the work may start. */
  async #look(): Promise<number> {
    const { account, clock } = this.#needs;
    const began = clock.now().getTime();
    try {
      const standing = await withTimeLimit(account.lookAround(), LOOK_AGAIN_MS, 'asking the other devices');
      this.#failed = 0;
      return untilTurn(standing, began, clock.now().getTime());
    } catch {
      this.#failed++;
      if (this.#failed < MOST_FAILED) return LOOK_AGAIN_MS;
      this.#failed = 0;
      return 0;
    }
  }
}

/** 0 when the whole look lay early in a turn of this computer's. */
function untilTurn({ place, devices }: Standing, began: number, ended: number): number {
  const turnOf = (time: number) => Math.floor(time / TURN_MS);
  const isOurs = turnOf(began) % devices === place;
  if (devices === 1 || (isOurs && ended - turnOf(began) * TURN_MS < LATE_IN_A_TURN_MS)) return 0;
  const turnsAhead = (place - (turnOf(ended) % devices) + devices) % devices || devices;
  return (turnOf(ended) + turnsAhead) * TURN_MS - ended;
}
