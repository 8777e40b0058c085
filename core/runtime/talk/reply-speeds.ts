/*
 * Keeps the timings of the latest chat replies in memory and words them for the log. `record` adds
 * one reply with its vorl and time and logs a line at once; `list` gives back what is kept, oldest
 * first. `timingLine` words a project step with the same token helpers, but stores nothing.
 */
import { secondsText } from '../../foundation/local-time.ts';
import type { ReplyTiming } from '../../models/model.ts';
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
    // The slice keeps the end of the list, so a 21st reply pushes out the oldest one.
    this.#kept = [...this.#kept, { ...speed, vorlId, at: writing.now() }].slice(-KEPT);
    log.info(`${store.getVorl(vorlId)?.name ?? 'Your vorl'} ${inWords(speed)}`);
  }

  list(): KeptReplySpeed[] {
    return [...this.#kept];
  }
}

/** How a chat reply came, in a sentence that begins with the vorl's name. */
function inWords(timing: ReplyTiming): string {
  const { firstTokenMs, thoughtMs, outputTokens, totalMs } = timing;
  const thought = thoughtMs ? `, ${secondsText(thoughtMs)} of it thinking` : '';
  // Thinking time is told only as part of the start, so without a first token time it is left out
  // too.
  const started =
    firstTokenMs === null ? '' : `started replying in ${secondsText(firstTokenMs)}${thought} · `;
  return `${started}${readText(timing, ' tokens')} · wrote ${count(outputTokens)} in ${secondsText(totalMs)}`;
}

/** How long one step of a project took. */
export function timingLine(timing: ReplyTiming): string {
  const { thoughtMs, outputTokens, totalMs } = timing;
  const thought = thoughtMs ? ` (${secondsText(thoughtMs)} thinking)` : '';
  return `${secondsText(totalMs)}${thought} · ${readText(timing)} · wrote ${count(outputTokens)}`;
}

function readText({ promptTokens, cachedTokens }: ReplyTiming, unit = ''): string {
  if (cachedTokens === null) return `read ${count(promptTokens)}${unit}`;
  // With 1,200 prompt tokens of which 1,000 were cached: “read 200 new, reused 1,000”. A count of
  // 0 still comes here; only null leaves the reuse out.
  return `read ${count(promptTokens - cachedTokens)} new${unit}, reused ${count(cachedTokens)}`;
}

const count = (tokens: number) => tokens.toLocaleString('en-US');
