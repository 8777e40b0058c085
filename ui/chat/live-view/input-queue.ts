import type { LiveInputEvent } from '../../../core/foundation/vocabulary/live-view.ts';

const MOST_PER_POST = 100;
const GATHER_MS = 30;
/** Until the owner has seen that the page is another one. */
const NOTICE_MS = 500;

const isMove = (event?: LiveInputEvent) => event?.type === 'mouse' && event.action === 'move';

/** What can press a button: a blank does, too. */
function presses(event: LiveInputEvent): boolean {
  if (event.type === 'text') return !event.paste && !event.text.trim();
  return event.type === 'mouse' ? event.action === 'down' : event.type === 'key' && event.key === 'Enter';
}

/**
 * Sends input in its order, one post at a time. Moving and scrolling wait a moment for more. A page can change between
 * two clicks, and the second would press what a stranger has put in its place, such as "Allow".
 */
export class InputQueue {
  readonly #post: (events: LiveInputEvent[]) => Promise<unknown>;
  #waiting: LiveInputEvent[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isPosting = false;
  #document = 0;
  #unnoticedSince = 0;

  constructor(post: (events: LiveInputEvent[]) => Promise<unknown>) {
    this.#post = post;
  }

  /** Tells which document the owner has before them. */
  sees(document: number): void {
    if (document === this.#document) return;
    this.#document = document;
    this.#unnoticedSince = performance.now();
  }

  send(done: LiveInputEvent): void {
    const now = performance.now();
    if (presses(done) && now - this.#unnoticedSince < NOTICE_MS) {
      // Whoever goes on clicking hasn't looked.
      this.#unnoticedSince = now;
      return;
    }
    const isAimed = presses(done) || done.type === 'key' || done.type === 'text';
    const event = isAimed ? { ...done, document: this.#document } : done;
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
