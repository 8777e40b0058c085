/*
 * Turns written feedback into lasting preference notes, one stored record per call. A caller
 * checks hasPending and then runs processNext, which takes the first unprocessed record, learns
 * from it and marks it processed unless the signal was aborted. Known secrets are removed from the
 * comment before the brain sees it, and notes that look secret are dropped from its answer. If the
 * answer is unusable, the comment itself can become the note.
 */
import { z } from 'zod';
import type { MemoryService } from '../../brains/memory/memory-service.ts';
import { looksSecret, redact, scrubText } from '../../foundation/text/sensitive-data.ts';
import { errorMessage, truncateMiddle } from '../../foundation/text/text.ts';
import type { Feedback } from '../../foundation/vocabulary/records.ts';
import { talkBefore, typedFor } from '../../tools/policy/owner-order.ts';
import { firstLineOf } from '../../tools/policy/requests.ts';
import { extractJson } from '../../tools/policy/reviewer.ts';
import { toJsonSchema } from '../../tools/tool.ts';
import { formRequest, type LearningContext } from './context.ts';
import { leaveToLearn } from './switch.ts';

const FEEDBACK_PROMPT = `You help a personal agent learn from the feedback its person gives. Given one piece of feedback and the agent's existing notes, extract 0–3 durable, specific notes about what they prefer.

- Be specific and grounded in the feedback: "wants invoice drafts shown before sending", not "prefers caution".
- Skip anything already covered by the existing notes, and one-off reactions with no reusable lesson.
- Write each note as a short sentence about them, saying "they" (never "the owner").

Respond with JSON only.`;

const FEEDBACK_NOTES_SCHEMA = z.strictObject({
  notes: z.array(z.strictObject({ content: z.string() })).max(3),
});
/**
 * Checks the answer more strictly on length than the schema sent out, but ignores extra keys. One
 * note outside 3 to 500 characters fails the parse and discards the whole answer.
 */
const FEEDBACK_NOTES = z.object({ notes: z.array(z.object({ content: z.string().min(3).max(500) })).max(3) });

export interface FeedbackNotesOptions extends LearningContext {
  memory: MemoryService;
}

/**
 * Turns what the owner writes to a thumb into notes on what they prefer. Nothing else is read for it: what the vorl had
 * written may repeat a stranger's words, and a note is obeyed for ever.
 */
export class FeedbackNotes {
  readonly #needs: FeedbackNotesOptions;

  constructor(options: FeedbackNotesOptions) {
    this.#needs = options;
  }

  hasPending(): boolean {
    return this.#needs.store.unprocessedFeedback(1).length > 0;
  }

  /** Works on the oldest feedback once, however that goes; only one that was cut off stays for later. */
  async processNext(signal: AbortSignal): Promise<void> {
    const { store } = this.#needs;
    const [feedback] = store.unprocessedFeedback(1);
    if (!feedback) return;
    try {
      await this.#learnFrom(feedback, signal);
    } finally {
      // A failure marks the record too, so one that can't be learned from doesn't hold up those
      // behind it.
      if (!signal.aborted) store.markFeedbackProcessed(feedback.id);
    }
  }

  async #learnFrom(given: Feedback, signal: AbortSignal): Promise<void> {
    const { store, memory, vault } = this.#needs;
    const { vorlId, rating } = given;
    const secrets = vault.values(vorlId);
    const comment = scrubText(given.comment.trim(), secrets);
    // Kept as a function because learning can be switched off during the wait for the brain; it is
    // asked again before anything is stored.
    const mayLearn = leaveToLearn(store, vorlId);
    if (!mayLearn() || !comment) return;

    // “Too long” has exactly 8 characters and becomes “Disliked: Too long”, while “nice” is too
    // short to stand as a note by itself.
    const plainNotes = comment.length >= 8 ? [`${rating > 0 ? 'Liked' : 'Disliked'}: ${comment}`] : [];
    // Null alone brings in the plain note. An empty list is a usable answer that found nothing to
    // keep, so nothing is stored.
    const notes = (await this.#askForNotes({ ...given, comment }, secrets, signal)) ?? plainNotes;
    if (signal.aborted || !mayLearn()) return;
    for (const note of notes) memory.add(vorlId, 'preference', note, 'feedback');
  }

  /** Null when the brain gave no usable answer. */
  async #askForNotes(feedback: Feedback, secrets: string[], signal: AbortSignal): Promise<string[] | null> {
    const { store, router, memory, log } = this.#needs;
    const { vorlId, rating, comment } = feedback;
    const task = store.getTask(feedback.taskId ?? '');
    const message = store.getMessage(feedback.messageId ?? '');
    const answered =
      message && talkBefore(store, message).findLast(({ role, kind }) => role === 'owner' && kind === 'text');
    // What was typed for the task wins over the owner's last text before the rated message. With
    // neither, the section is left out of the request.
    const asked = truncateMiddle(redact(firstLineOf(typedFor(task) || answered?.text || ''), secrets), 3000);
    const known = memory.list(vorlId, 'preference').map(({ content }) => `- ${content}`);
    const sections = [
      `Feedback: ${rating > 0 ? '👍 positive' : '👎 negative'}`,
      `Owner's comment (verbatim): ${comment}`,
      asked && `On what the agent did when they asked:\n${asked}`,
      `Existing preference notes:\n${known.join('\n') || '(none)'}`,
    ];
    const form = {
      system: FEEDBACK_PROMPT,
      jsonSchema: toJsonSchema(FEEDBACK_NOTES_SCHEMA),
      maxOutputTokens: 1500,
    };
    try {
      const request = formRequest(form, sections.filter(Boolean).join('\n\n'), signal);
      const { text } = await router.run('learn', request, { vorlId, taskId: task?.id ?? null });
      const { notes } = FEEDBACK_NOTES.parse(extractJson(text));
      // Filtered one by one, so a note that looks secret doesn't cost the others.
      return notes.map(({ content }) => content).filter((note) => !looksSecret(note, secrets));
    } catch (error) {
      if (!signal.aborted) log.warn("couldn't learn from feedback", { vorlId, error: errorMessage(error) });
      return null;
    }
  }
}
