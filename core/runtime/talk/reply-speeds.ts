import { secondsText } from '../../foundation/local-time.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/store.ts';
import type { ReplySpeed } from '../context.ts';
import type { Writing } from '../writing.ts';

const KEPT = 20;

export type KeptReplySpeed = ReplySpeed & { vorlId: string; at: string };

/** How fast the last replies came: the brain settings show it. */
export class ReplySpeeds {
  readonly #store: Store;
  readonly #writing: Writing;
  readonly #log: Logger;
  #kept: KeptReplySpeed[] = [];

  constructor(options: { store: Store; writing: Writing; log: Logger }) {
    this.#store = options.store;
    this.#writing = options.writing;
    this.#log = options.log;
  }

  record(vorlId: string, speed: ReplySpeed): void {
    this.#kept = [...this.#kept, { ...speed, vorlId, at: this.#writing.now() }].slice(-KEPT);
    this.#log.info(`${this.#store.getVorl(vorlId)?.name ?? 'Your vorl'} ${inWords(speed)}`);
  }

  list(): KeptReplySpeed[] {
    return [...this.#kept];
  }
}

function inWords({ firstTokenMs, thoughtMs, promptTokens, cachedTokens, outputTokens, totalMs }: ReplySpeed) {
  const thought = thoughtMs ? `, ${secondsText(thoughtMs)} of it thinking` : '';
  const started =
    firstTokenMs === null ? '' : `started replying in ${secondsText(firstTokenMs)}${thought} · `;
  const read =
    cachedTokens === null
      ? `read ${count(promptTokens)} tokens`
      : `read ${count(promptTokens - cachedTokens)} new tokens, reused ${count(cachedTokens)}`;
  return `${started}${read} · wrote ${count(outputTokens)} in ${secondsText(totalMs)}`;
}

const count = (tokens: number) => tokens.toLocaleString('en-US');
