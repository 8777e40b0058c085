import { checkInAfterAway } from '../../brains/chat/first-words.ts';
import { errorMessage } from '../../foundation/text.ts';
import type { RuntimeContext } from '../context.ts';
import type { Relationship } from '../neighbours.ts';
import type { RuntimeState } from '../state.ts';

const TRY_EVERY_MS = 30_000;

export interface CheckInsOptions {
  context: RuntimeContext;
  state: RuntimeState;
  relationship: Relationship;
  drain: (vorlId: string) => void;
}

/** Lets a vorl write first when its owner was away for long. */
export class CheckIns {
  readonly #options: CheckInsOptions;
  #triedAt = Number.NEGATIVE_INFINITY;

  constructor(options: CheckInsOptions) {
    this.#options = options;
  }

  run(now: number): void {
    const { state, relationship } = this.#options;
    if (now - this.#triedAt < TRY_EVERY_MS) return;
    this.#triedAt = now;
    if (state.busy) return;

    const due = relationship.due();
    if (!due) return;
    const { id } = due.vorl;
    // Whoever compacts a chat has it alone.
    if (!state.removing.has(id) && !state.sideJobs.has(id)) this.#checkIn(id, due.awayMs);
  }

  #checkIn(vorlId: string, awayMs: number): void {
    const { context, state, relationship, drain } = this.#options;
    state.checkingIn.add(vorlId);
    const checkIn = async (signal: AbortSignal) => {
      const brief = relationship.brief(awayMs, context.brain.short);
      const message = await checkInAfterAway(context, vorlId, signal, brief, awayMs).catch((error) => {
        context.log.warn('check-in failed', { vorlId, error: errorMessage(error) });
        return null;
      });
      if (!message) relationship.couldntCheckIn();
    };
    state.converse(vorlId, checkIn, () => {
      state.checkingIn.delete(vorlId);
      drain(vorlId);
    });
  }
}
