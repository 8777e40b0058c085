import { sleep } from '../../foundation/clock.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { TurnRequest, TurnResult } from '../../models/model.ts';
import type { RuntimeContext } from '../context.ts';
import { rewriteNote } from '../replies/reply-review.ts';
import type { Session } from '../sessions/session.ts';
import { pauseBeforeRetry } from './brain-trouble.ts';
import { withText } from './chat-frame.ts';
import {
  beforeSenselessCalls,
  isFumble,
  isLostInCalls,
  isMostlyFrom,
  saying,
  saysAgain,
  unwrapped,
  withoutOldFumbles,
} from './fumbles.ts';

/** What differs between a turn in a vorl's own chat and one in a group. */
export interface TurnBrainOptions {
  signal: AbortSignal;
  thinksDeeply?: boolean;
  /** Parts of each request that take the place of the usual ones. */
  adjustRequest?(transcript: TranscriptEntry[]): Promise<Partial<TurnRequest>>;
  /** What the brain itself says in a reply; nothing when it only copied. */
  ownWords(text: string): string;
  /** Why a reply should be written again, in words for the brain. Calls and refusals are not judged. */
  whatIsWrongWith(reply: TurnResult): string | null;
  /** The text of a reply without calls as it can go out. */
  tidy(reply: TurnResult): string;
  showThinking(): void;
  /** Drops what was shown of a reply that won't be used. */
  takeBack?(): void;
}

/** Asks the brain during one turn of a chat: again when it stumbles, and once more for a reply that is wrong. */
export class TurnBrain {
  readonly #context: RuntimeContext;
  readonly #session: Session;
  readonly #options: TurnBrainOptions;
  #retries = 0;
  #hasRewritten = false;

  constructor(context: RuntimeContext, session: Session, options: TurnBrainOptions) {
    this.#context = context;
    this.#session = session;
    this.#options = options;
  }

  /** Null when the brain stumbled and has to be asked again. Throws when it can't think or the turn is stopped. */
  async nextReply(): Promise<TurnResult | null> {
    const { thinksDeeply = false, tidy } = this.#options;
    try {
      const first = await this.#sensibleReply();
      const { vorlId } = this.#session.record;
      if (first.timing) this.#context.replySpeeds.record(vorlId, { ...first.timing, thinking: thinksDeeply });
      const reason = this.#reasonToRewrite(first);
      const reply = reason ? await this.#writtenAgain(first, reason) : first;
      return reply.toolCalls.length > 0 ? reply : withText(reply, tidy(reply));
    } catch (error) {
      await this.#pauseAfter(error);
      return null;
    }
  }

  /** A brain that gets lost in its tools is asked without them. */
  async #sensibleReply(): Promise<TurnResult> {
    const { transcript, record } = this.#session;
    const { short } = this.#context.shortMode;
    // Each round takes a small brain long, and Kelvo does what it forgets.
    const first = isLostInCalls(transcript, short ? 1 : undefined) ? null : await this.#ask(transcript);
    if (first && !isFumble(first, record.tools, transcript)) return this.#saidAnew(first);

    this.#options.takeBack?.();
    const reply = await this.#ask(beforeSenselessCalls(transcript), []);
    return isFumble(reply, [], transcript) ? saying(reply, '') : reply;
  }

  /** A small brain repeats what it finds in its chat, so it is asked once more without that, and only talked to. */
  async #saidAnew(reply: TurnResult): Promise<TurnResult> {
    const { transcript } = this.#session;
    const { tidy, takeBack } = this.#options;
    const text = tidy(reply);
    const isOld = saysAgain(text, transcript);
    const isNew = reply.toolCalls.length > 0 || !text || !transcript.some(isOld);
    if (isNew || !this.#context.shortMode.short) return reply;

    takeBack?.();
    const others = transcript.filter((entry) => entry.role !== 'assistant' || !isOld(entry));
    const again = await this.#ask(others, []);
    return again.text && !isFumble(again, [], transcript) ? again : reply;
  }

  async #ask(chat: TranscriptEntry[], tools = this.#session.record.tools): Promise<TurnResult> {
    const { signal, thinksDeeply, adjustRequest, showThinking, ownWords } = this.#options;
    const { record } = this.#session;
    const { short } = this.#context.shortMode;
    const transcript = withoutOldFumbles(chat, short ? record.tools : undefined);
    let hasThought = false;
    const reply = await this.#context.router.run(
      'conversation',
      {
        system: record.system,
        tools,
        transcript,
        maxOutputTokens: thinksDeeply ? 16_000 : 8000,
        effort: thinksDeeply ? 'medium' : 'low',
        signal,
        // Only a reply that is streamed shows its thinking as it comes, and how soon it began.
        onText: () => undefined,
        onReasoning: () => {
          if (!hasThought) showThinking();
          hasThought = true;
        },
        ...(await adjustRequest?.(transcript)),
      },
      { vorlId: record.vorlId, taskId: null, groupId: record.groupId },
    );
    signal.throwIfAborted();
    const said = unwrapped(reply, tools, transcript);
    return withText(said, ownWords(said.text.trim()));
  }

  #reasonToRewrite(reply: TurnResult): string | null {
    if (this.#hasRewritten || reply.toolCalls.length > 0 || reply.stopReason === 'refusal') return null;
    return this.#options.whatIsWrongWith(reply);
  }

  /** The first reply stays when nothing better comes. */
  async #writtenAgain(first: TurnResult, reason: string): Promise<TurnResult> {
    this.#hasRewritten = true;
    this.#options.takeBack?.();
    try {
      const { transcript, record } = this.#session;
      const note: TranscriptEntry = { role: 'note', text: rewriteNote(first.text, reason) };
      const again = await this.#ask([...transcript, note]);
      // A small brain tells its owner what it was told.
      const isCopy = this.#context.shortMode.short && isMostlyFrom(reason, again.text);
      const saysMore = (again.text.trim() && !isCopy) || again.toolCalls.length > 0;
      return saysMore && !isFumble(again, record.tools, transcript) ? again : first;
    } catch (error) {
      if (this.#options.signal.aborted) throw error;
      return first;
    }
  }

  async #pauseAfter(error: unknown): Promise<void> {
    const { signal, takeBack } = this.#options;
    const pause = pauseBeforeRetry(error, this.#retries++);
    if (!pause || signal.aborted) throw error;
    takeBack?.();
    await sleep(pause, signal);
    signal.throwIfAborted();
  }
}
