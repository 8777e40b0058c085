import type { ModelRouter } from '../../models/router.ts';

/** Lets chats wait while this device's brain is still being downloaded, or the program that runs it isn't open. */
export class BrainWait {
  readonly #router: ModelRouter;
  /** What waits, by its chat: how it goes on. */
  readonly #waiting = new Map<string, () => void>();
  #isThere: () => Promise<boolean> = async () => true;
  #isLooking = false;

  constructor(router: ModelRouter) {
    this.#router = router;
  }

  /** Tells how to find out. Until then, and for every other brain, nobody waits. */
  askWhether(isThere: () => Promise<boolean>): void {
    this.#isThere = isThere;
  }

  isWaiting(chatId: string): boolean {
    return this.#waiting.has(chatId);
  }

  /** Whether a chat can be answered now. If not, `goOn` is called as soon as it can. */
  async canAnswer(chatId: string, goOn: () => void): Promise<boolean> {
    const isReady = await this.#isReady();
    if (!isReady) this.#waiting.set(chatId, goOn);
    return isReady;
  }

  /** For the tick. */
  look(): void {
    if (this.#waiting.size > 0 && !this.#isLooking) void this.#wakeChats();
  }

  async #wakeChats(): Promise<void> {
    this.#isLooking = true;
    const isReady = await this.#isReady();
    this.#isLooking = false;
    if (!isReady) return;
    const chats = [...this.#waiting.values()];
    this.#waiting.clear();
    for (const goOn of chats) goOn();
  }

  /** A brain that can't be asked whether it is there is asked the question itself: if it fails, its chat hears why. */
  async #isReady(): Promise<boolean> {
    return this.#router.brain !== this.#router.local || this.#isThere().catch(() => true);
  }
}
