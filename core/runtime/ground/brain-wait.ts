import { unlessAborted } from '../../foundation/time-limits.ts';
import type { ModelRouter } from '../../models/router.ts';

/** Lets chats wait while this device's brain is still being downloaded, or the program that runs it isn't open. */
export class BrainWait {
  readonly #router: ModelRouter;
  /** What waits, by its chat: how it goes on. */
  readonly #waiting = new Map<string, () => void>();
  /** What a brain that went away was to answer. It gets a second chance, and no third: it may be what ended the brain. */
  readonly #cutOff = new WeakSet<object>();
  #isThere: () => Promise<boolean> = async () => true;
  #isLooking = false;

  constructor(router: ModelRouter) {
    this.#router = router;
  }

  /** Tells how to find out. Until then, and for every other brain, nobody waits. */
  askWhether(isThere: () => Promise<boolean>): void {
    this.#isThere = isThere;
  }

  /** A brain that can't be asked whether it is there is asked the question itself: if it fails, its chat hears why. */
  async isReady(): Promise<boolean> {
    return this.#router.brain !== this.#router.local || this.#isThere().catch(() => true);
  }

  isWaiting(chatId: string): boolean {
    return this.#waiting.has(chatId);
  }

  /** Whether a chat can be answered now. If not, `goOn` is called as soon as it can. */
  async canAnswer(chatId: string, goOn: () => void): Promise<boolean> {
    const isReady = await this.isReady();
    if (!isReady) this.#waiting.set(chatId, goOn);
    return isReady;
  }

  /** Whether what the brain couldn't answer will be asked once more, since the brain has gone: `goOn` is called then. */
  async willAskAgain(chatId: string, asked: object[], goOn: () => void): Promise<boolean> {
    if (asked.every((one) => this.#cutOff.has(one)) || (await this.canAnswer(chatId, goOn))) return false;
    for (const one of asked) this.#cutOff.add(one);
    return true;
  }

  /** For work that can stand still: false when the brain is there, and true as soon as one that had gone is back. */
  async hasReturned(taskId: string, signal: AbortSignal): Promise<boolean> {
    const { promise: isBack, resolve: goOn } = Promise.withResolvers<void>();
    if (await this.canAnswer(taskId, goOn)) return false;
    await unlessAborted(signal, isBack, () => signal.reason);
    return true;
  }

  /** For the tick. */
  look(): void {
    if (this.#waiting.size > 0 && !this.#isLooking) void this.#wakeChats();
  }

  async #wakeChats(): Promise<void> {
    this.#isLooking = true;
    const isReady = await this.isReady();
    this.#isLooking = false;
    if (!isReady) return;
    const chats = [...this.#waiting.values()];
    this.#waiting.clear();
    for (const goOn of chats) goOn();
  }
}
