/*
 * Remembers in memory how fast the latest replies came, and logs each one as it is recorded.
 * `record` stamps the timing with the vorl and the time, and `list` returns the kept entries from
 * oldest to newest.
 */
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { ReplySpeed } from '../../models/model.ts';
import { replyTimingWords } from '../../models/timing-words.ts';

const KEPT = 20;

export type KeptReplySpeed = ReplySpeed & { vorlId: string; at: string };

export interface ReplySpeedsOptions {
  store: Store;
  log: Logger;
  writing: Writing;
}

/** How fast the last replies came: the brain settings show it. */
export class ReplySpeeds {
  readonly #needs: ReplySpeedsOptions;
  #kept: KeptReplySpeed[] = [];

  constructor(options: ReplySpeedsOptions) {
    this.#needs = options;
  }

  record(vorlId: string, speed: ReplySpeed): void {
    const { store, log, writing } = this.#needs;
    // Appends first and trims after, so the newest entry always stays and at most 20 remain.
    this.#kept = [...this.#kept, { ...speed, vorlId, at: writing.now() }].slice(-KEPT);
    log.info(`${store.getVorl(vorlId)?.name ?? 'Your vorl'} ${replyTimingWords(speed)}`);
  }

  list(): KeptReplySpeed[] {
    // A copy, so a caller that sorts or empties it doesn't disturb the kept list.
    return [...this.#kept];
  }
}
