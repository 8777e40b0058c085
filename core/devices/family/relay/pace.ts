import type { Clock } from '../../../foundation/clock.ts';
import { MINUTE_MS } from '../../../foundation/clock.ts';

const POLL_EVERY_MS = {
  afterChange: 15_000,
  invitation: MINUTE_MS,
  ownerAround: 5 * MINUTE_MS,
  ownerAway: 15 * MINUTE_MS,
};
const CHANGE_WINDOW_MS = 3 * MINUTE_MS;
const AWAY_AFTER_MS = 30 * MINUTE_MS;
const FIRST_RETRY_MS = 30_000;
const LONGEST_RETRY_MS = 10 * MINUTE_MS;

/** When each link asks the relay again. After a restart all of them do at once. */
export class RelayPace {
  readonly #clock: Clock;
  readonly #lastActiveAt: () => string | null;
  readonly #polledAt = new Map<string, number>();
  readonly #failed = new Map<string, { failures: number; at: number }>();
  #changedAt: number | undefined;

  constructor(clock: Clock, lastActiveAt: () => string | null) {
    this.#clock = clock;
    this.#lastActiveAt = lastActiveAt;
  }

  /** Also true of what never was, and of what lies ahead: a clock that went back must hold nothing up. */
  hasPassed(ms: number, since: number | undefined): boolean {
    const passed = this.#now() - (since ?? Number.POSITIVE_INFINITY);
    return passed >= ms || passed < 0;
  }

  /** The other side will soon answer, so it is looked for more often for a while. */
  openChangeWindow(): void {
    this.#changedAt = this.#now();
  }

  isPollDue(linkId: string, isInvitation: boolean): boolean {
    const isDueEvery = (ms: number) => this.hasPassed(ms, this.#polledAt.get(linkId));
    if (!this.hasPassed(CHANGE_WINDOW_MS, this.#changedAt)) return isDueEvery(POLL_EVERY_MS.afterChange);
    if (isInvitation) return isDueEvery(POLL_EVERY_MS.invitation);
    return (
      isDueEvery(POLL_EVERY_MS.ownerAway) || (isDueEvery(POLL_EVERY_MS.ownerAround) && this.#isOwnerAround())
    );
  }

  /** Each failure in a row doubles the wait. */
  waitsAfterFailure(linkId: string): boolean {
    const failed = this.#failed.get(linkId);
    if (!failed) return false;
    return !this.hasPassed(
      Math.min(FIRST_RETRY_MS * 2 ** (failed.failures - 1), LONGEST_RETRY_MS),
      failed.at,
    );
  }

  /** Notes when the link was polled, and how that went. */
  async poll(linkId: string, work: () => Promise<void>): Promise<void> {
    this.#polledAt.set(linkId, this.#now());
    try {
      await work();
      this.#failed.delete(linkId);
    } catch (error) {
      this.#failed.set(linkId, { failures: (this.#failed.get(linkId)?.failures ?? 0) + 1, at: this.#now() });
      throw error;
    }
  }

  forget(linkId: string): void {
    this.#polledAt.delete(linkId);
    this.#failed.delete(linkId);
  }

  #isOwnerAround(): boolean {
    const at = this.#lastActiveAt();
    return at === null || this.#now() - Date.parse(at) < AWAY_AFTER_MS;
  }

  #now(): number {
    return this.#clock.now().getTime();
  }
}
