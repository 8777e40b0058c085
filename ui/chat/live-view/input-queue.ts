import type { LiveInputEvent } from '../../../core/foundation/vocabulary/live-view.ts';

const MOST_PER_POST = 100;
const GATHER_MS = 30;

const isMove = (event?: LiveInputEvent) => event?.type === 'mouse' && event.action === 'move';

/** Sends input in its order, one post at a time. Moving and scrolling wait a moment for more. */
export class InputQueue {
  readonly #post: (events: LiveInputEvent[]) => Promise<unknown>;
  #waiting: LiveInputEvent[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isPosting = false;

  constructor(post: (events: LiveInputEvent[]) => Promise<unknown>) {
    this.#post = post;
  }

  send(event: LiveInputEvent): void {
    // On a slow line a click would wait behind the whole way that the pointer took.
    if (isMove(event) && isMove(this.#waiting.at(-1))) this.#waiting.pop();
    this.#waiting.push(event);
    if (isMove(event) || event.type === 'wheel') this.#timer ??= setTimeout(() => this.#flush(), GATHER_MS);
    else void this.#flush();
  }

  clear(): void {
    this.#stopTimer();
    this.#waiting = [];
  }

  async #flush(): Promise<void> {
    this.#stopTimer();
    if (this.#isPosting) return;
    this.#isPosting = true;
    // The picture shows what didn't arrive, and the stream tells when the window is gone.
    while (this.#waiting.length > 0 && !this.#timer) {
      await this.#post(this.#waiting.splice(0, MOST_PER_POST)).catch(() => {});
    }
    this.#isPosting = false;
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
