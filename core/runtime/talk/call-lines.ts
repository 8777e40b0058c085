interface Line {
  /** How many windows hold it open. */
  holders: number;
  wasFree: boolean;
  over: PromiseWithResolvers<void>;
}

/** The lines that the windows in a call hold open: a browser that closes one, or crashes, can't always say so. */
export class CallLines {
  /** By the call's id. */
  readonly #lines = new Map<string, Line>();

  /** Resolves when the call is over, or the signal aborted. */
  async hold(callId: string, signal: AbortSignal): Promise<void> {
    const line = this.#lines.get(callId) ?? {
      holders: 0,
      wasFree: false,
      over: Promise.withResolvers<void>(),
    };
    this.#lines.set(callId, line);
    const gone = Promise.withResolvers<void>();
    signal.addEventListener('abort', () => gone.resolve(), { once: true });
    if (signal.aborted) gone.resolve();

    line.holders++;
    await Promise.race([line.over.promise, gone.promise]);
    line.holders--;
  }

  /** Whether nobody has held it since this was last asked. A call that never had a line is none of this. */
  isDead(callId: string): boolean {
    const line = this.#lines.get(callId);
    if (!line) return false;
    const { wasFree } = line;
    line.wasFree = line.holders === 0;
    return wasFree && line.wasFree;
  }

  close(callId: string): void {
    this.#lines.get(callId)?.over.resolve();
    this.#lines.delete(callId);
  }
}
