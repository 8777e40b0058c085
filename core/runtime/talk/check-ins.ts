/*
 * Starts a conversation without a message from the owner once the relationship service says that
 * one is due. run limits itself to one look in 30 seconds and hands at most one due vorl to
 * #checkIn, which runs it through the shared runtime state like any other conversation.
 */
import { checkInAfterAway } from '../../brains/chat/first-words.ts';
import type { RuntimeContext } from '../../brains/context.ts';
import { isRecent } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { CheckInDue, RelationshipService } from '../../play/relationship-service.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { Conversations } from './conversations.ts';

const TRY_EVERY_MS = 30_000;

export interface CheckInsOptions {
  log: Logger;
  state: RuntimeState;
  conversations: Conversations;
  context: RuntimeContext;
  relationship: RelationshipService;
}

/** Lets a vorl write first when its owner was away for long. */
export class CheckIns {
  readonly #needs: CheckInsOptions;
  #triedAt: Date | null = null;

  constructor(options: CheckInsOptions) {
    this.#needs = options;
  }

  run(now: Date): void {
    const { state, relationship } = this.#needs;
    if (isRecent(TRY_EVERY_MS, this.#triedAt, now)) return;
    // Set before the busy check, so a look that finds the runtime busy uses up the 30 seconds too.
    this.#triedAt = now;
    if (state.busy) return;

    const due = relationship.due();
    if (!due) return;
    const { id } = due.vorl;
    // Whoever compacts a chat has it alone.
    if (!state.removing.has(id) && !state.sideJobs.has(id)) this.#checkIn(due);
  }

  #checkIn({ vorl: { id: vorlId }, awayMs, messageId }: CheckInDue): void {
    const { state, relationship, context, log } = this.#needs;
    // While the id is in this set, Conversations interrupts the turn as soon as the owner writes.
    state.checkingIn.add(vorlId);
    const checkIn = async (signal: AbortSignal) => {
      const brief = relationship.brief(awayMs, context.shortMode.short);
      const message = await checkInAfterAway(context, vorlId, signal, {
        brief,
        awayMs,
        messageId,
      }).catch((error) => {
        log.warn('check-in failed', { vorlId, error: errorMessage(error) });
        return null;
      });
      // A caught error becomes null above, so a failure and a turn without a message are both
      // reported.
      if (!message) relationship.couldntCheckIn();
    };
    state.converse(vorlId, 'check-in failed', checkIn, () => {
      // The mark goes first: drain may start the owner's own conversation, which the next message
      // must not cut off as a check-in.
      state.checkingIn.delete(vorlId);
      this.#needs.conversations.drain(vorlId);
    });
  }
}
