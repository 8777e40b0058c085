// What the owner thinks of a vorl's words and work, said with an emoji or a thumb.

import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { truncate } from '../../foundation/text/text.ts';
import { REACTIONS } from '../../foundation/vocabulary/message-data.ts';
import type { Feedback, Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';

/** The owner's reactions that count as feedback on a message. */
const REACTION_RATINGS: ReadonlyMap<string, 1 | -1> = new Map([
  ['👍', 1],
  ['❤️', 1],
  ['👎', -1],
]);

export interface FeedbackInput {
  /** Its sign counts. */
  rating: number;
  messageId?: string;
  taskId?: string;
  comment?: string;
}

export interface ReactionsOptions {
  store: Store;
  writing: Writing;
  learning: { feedbackGiven(feedback: Feedback): void };
}

/** Takes reactions and feedback, and hands on what can be learned from them. */
export class Reactions {
  readonly #needs: ReactionsOptions;

  constructor(options: ReactionsOptions) {
    this.#needs = options;
  }

  /** `who` is "owner", "vorl" in a vorl's own chat, or a vorl's id in a group; null takes the emoji back. */
  react(messageId: string, who: string, emoji: string | null): Message {
    const { store, writing } = this.#needs;
    const message = store.getMessage(messageId);
    if (!message) throw new RuntimeError('Message not found.', 404);
    if (emoji !== null && !REACTIONS.some((known) => known === emoji)) {
      throw new RuntimeError('Unknown reaction.');
    }
    const { [who]: _, ...others } = isRecord(message.data.reactions) ? message.data.reactions : {};
    const reactions = emoji === null ? others : { ...others, [who]: emoji };
    const changed = writing.mergeMessageData(message, { reactions });

    const rating = who === 'owner' && message.role === 'vorl' && REACTION_RATINGS.get(emoji ?? '');
    const writer = message.authorId ?? message.vorlId;
    if (!rating || !store.getVorl(writer)) return changed;
    this.giveFeedback(writer, { rating, messageId, taskId: message.taskId ?? undefined });
    return store.getMessage(messageId) ?? changed;
  }

  giveFeedback(vorlId: string, { rating, messageId, taskId, comment = '' }: FeedbackInput): Feedback {
    const { store, writing, learning } = this.#needs;
    writing.requireVorl(vorlId);
    const feedback: Feedback = {
      id: newId('fb'),
      vorlId,
      messageId: messageId ?? null,
      taskId: taskId ?? null,
      rating: rating > 0 ? 1 : -1,
      comment: truncate(comment.trim(), 2000),
      processed: false,
      createdAt: writing.now(),
    };
    store.insertFeedback(feedback);

    const message = store.getMessage(messageId ?? '');
    if (message && (message.vorlId === vorlId || message.authorId === vorlId)) {
      writing.mergeMessageData(message, { feedback: feedback.rating });
    }
    const thumb = feedback.rating > 0 ? '👍' : '👎';
    const words = feedback.comment && `: ${feedback.comment}`;
    writing.recordActivity(vorlId, feedback.taskId, 'feedback', `Feedback ${thumb}${words}`);
    learning.feedbackGiven(feedback);
    return feedback;
  }
}
