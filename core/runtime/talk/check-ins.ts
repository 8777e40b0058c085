import { checkInAfterAway } from '../../brains/chat/first-words.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { ServiceContext } from '../context.ts';
import type { Conversations } from './conversations.ts';

const TRY_EVERY_MS = 30_000;

/** Lets a vorl write first when its owner was away for long. */
export class CheckIns {
  readonly #context: ServiceContext;
  readonly #conversations: Conversations;
  #triedAt = Number.NEGATIVE_INFINITY;

  constructor(context: ServiceContext, conversations: Conversations) {
    this.#context = context;
    this.#conversations = conversations;
  }

  run(now: Date): void {
    const { state, relationship } = this.#context;
    if (now.getTime() - this.#triedAt < TRY_EVERY_MS) return;
    this.#triedAt = now.getTime();
    if (state.busy) return;

    const due = relationship.due();
    if (!due) return;
    const { id } = due.vorl;
    // Whoever compacts a chat has it alone.
    if (!state.removing.has(id) && !state.sideJobs.has(id)) this.#checkIn(id, due.awayMs);
  }

  #checkIn(vorlId: string, awayMs: number): void {
    const { state, relationship, brain, log } = this.#context;
    state.checkingIn.add(vorlId);
    const checkIn = async (signal: AbortSignal) => {
      const brief = relationship.brief(awayMs, brain.short);
      const message = await checkInAfterAway(this.#context, vorlId, signal, brief, awayMs).catch((error) => {
        log.warn('check-in failed', { vorlId, error: errorMessage(error) });
        return null;
      });
      if (!message) relationship.couldntCheckIn();
    };
    state.converse(vorlId, 'check-in failed', checkIn, () => {
      state.checkingIn.delete(vorlId);
      this.#conversations.drain(vorlId);
    });
  }
}
