import { secondsText } from '../../foundation/local-time.ts';
import type { ReplySpeed, ServiceContext } from '../context.ts';

const KEPT = 20;

export type KeptReplySpeed = ReplySpeed & { vorlId: string; at: string };

/** How fast the last replies came: the brain settings show it. */
export class ReplySpeeds {
  readonly #context: ServiceContext;
  #kept: KeptReplySpeed[] = [];

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  record(vorlId: string, speed: ReplySpeed): void {
    const { store, log, writing } = this.#context;
    this.#kept = [...this.#kept, { ...speed, vorlId, at: writing.now() }].slice(-KEPT);
    log.info(`${store.getVorl(vorlId)?.name ?? 'Your vorl'} ${inWords(speed)}`);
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
