// A streamed answer, put together while its pieces are passed on.

import { PlainWords } from '../markup/plain-words.ts';
import type { Surroundings } from '../markup/written-reply.ts';
import { splitThinking, ThinkSplitter } from '../thinking.ts';
import { beforeRepeats } from '../wire/going-round.ts';
import { withTexts } from '../wire/plausible-reply.ts';
import type { ChatToolCall } from './openai-messages.ts';
import { type ChatCompletion, type ChatUsage, type ReplyContent, readContent } from './openai-reply.ts';

/**
 * Servers send thoughts under `reasoning` or `reasoning_content`, or as parts of the content;
 * `add` takes the first of these that isn't empty.
 */
export interface ChatChunk {
  model?: string;
  choices?: {
    delta?: {
      content?: ReplyContent;
      refusal?: string | null;
      reasoning?: string | null;
      reasoning_content?: string | null;
      tool_calls?: ToolCallPiece[];
    };
    finish_reason?: string | null;
  }[];
  usage?: ChatUsage | null;
}

/**
 * A fragment of a call: the arguments arrive in pieces, and later ones may lack the id or the
 * name.
 */
interface ToolCallPiece {
  index?: number;
  id?: string;
  function?: { name?: string | null; arguments?: string | null } | null;
}

export interface StreamListeners {
  /** Once it has fired, they hear no more. */
  signal?: AbortSignal;
  onText?: (delta: string) => void;
  onReasoning?: (delta: string) => void;
}

const CHARS_BETWEEN_CHECKS = 500;

/** `startedAt` is a reading of `performance.now()`. */
export async function streamCompletion(
  chunks: AsyncIterable<ChatChunk>,
  startedAt: number,
  surroundings: Surroundings,
  listeners: StreamListeners,
): Promise<ChatCompletion> {
  // Leaving the loop early also ends the iterator, and `finish` still runs, so what came before
  // the repeats is returned. An abort throws instead, and nothing is returned.
  const answer = new StreamedAnswer(startedAt, surroundings, listeners);
  for await (const chunk of chunks) {
    listeners.signal?.throwIfAborted();
    answer.add(withTexts(chunk));
    if (answer.goesRound()) break;
  }
  return answer.finish();
}

/**
 * Gathers the chunks given to `add` and hands out the whole through `finish`, which is to be
 * called once, at the end. `#text` holds the reply as the model wrote it, markup included, for
 * `readReply` to read later; the listeners hear it only after it has gone through `#plainWords`.
 */
class StreamedAnswer {
  readonly #startedAt: number;
  readonly #listeners: StreamListeners;
  readonly #splitter = new ThinkSplitter();
  readonly #plainWords: PlainWords;
  /**
   * `key` only matches pieces to their call and is dropped in `#message`.
   */
  readonly #toolCalls: { key: unknown; id: string; name: string; arguments: string }[] = [];
  #model: string | undefined;
  #usage: ChatUsage | undefined;
  /** An answer that ends without one has broken off. */
  #finishReason = 'length';
  /**
   * Tells an empty answer from none at all.
   */
  #hasChoice = false;
  #text = '';
  #reasoning = '';
  #firstOutputAt: number | null = null;
  /** The first piece of reply text or of a tool call. */
  #firstSaidAt: number | null = null;
  #thinkingSince: number | null = null;
  #thoughtMs = 0;
  #checkedAt = 0;

  constructor(startedAt: number, surroundings: Surroundings, listeners: StreamListeners) {
    this.#startedAt = startedAt;
    this.#plainWords = new PlainWords(surroundings);
    this.#listeners = listeners;
  }

  add({ model, usage, choices }: ChatChunk): void {
    // Model and usage are read before the return below, because the chunk with the usage can come
    // last and without any choice.
    this.#model ||= model;
    this.#usage = usage ?? this.#usage;
    const choice = choices?.[0];
    if (!choice) return;
    this.#hasChoice = true;

    const delta = choice.delta ?? {};
    const { thought, said } = readContent(delta.content || delta.refusal);
    // Only one source is used per chunk, so a server that sends the same thought under two names
    // doesn't double it.
    this.#addThought(delta.reasoning || delta.reasoning_content || thought);
    if (said) {
      // Timed before the push, since the splitter may hold the piece back and return nothing yet.
      this.#firstOutputAt ??= performance.now();
      this.#addContent(this.#splitter.push(said));
    }
    for (const piece of delta.tool_calls ?? []) this.#addToolCall(piece);
    this.#finishReason = choice.finish_reason ?? this.#finishReason;
  }

  /** Whether it only repeats itself by now, and needn't be heard out. What it said before that stands. */
  goesRound(): boolean {
    // Only the last call is watched, as the one still being written.
    const written = this.#toolCalls.at(-1)?.arguments ?? '';
    const length = this.#text.length + this.#reasoning.length + written.length;
    // Checks are spaced by length: after one at 730 characters, the next comes at 1230 or later.
    if (length < this.#checkedAt + CHARS_BETWEEN_CHECKS) return false;
    this.#checkedAt = length;

    // The arguments are left uncut and the finish reason stays as it is, by default `length`, so a
    // call with unfinished JSON is reported as cut off. Repeating text is instead shortened below
    // and ends with `stop`, as a complete answer.
    if (beforeRepeats(written) !== null) return true;
    const [text, reasoning] = [beforeRepeats(this.#text), beforeRepeats(this.#reasoning)];
    if (text === null && reasoning === null) return false;
    this.#text = text ?? this.#text;
    this.#reasoning = reasoning ?? this.#reasoning;
    this.#finishReason = 'stop';
    return true;
  }

  finish(): ChatCompletion {
    // The order matters: the splitter's rest still has to go through `#plainWords` before that is
    // ended, and thinking can be taken back only once the text is complete.
    this.#addContent(this.#splitter.end());
    this.#passOn(this.#plainWords.end());
    this.#takeBackThinking();
    // One that would have gone on hasn't been asked to say it a hundred times.
    if (this.#finishReason === 'length')
      this.#text = beforeRepeats(this.#text, CHARS_BETWEEN_CHECKS) ?? this.#text;
    // An answer of thoughts alone never reached `#markSaid`, so its thinking lasted until now.
    if (this.#thinkingSince !== null && this.#firstSaidAt === null) {
      this.#thoughtMs = performance.now() - this.#thinkingSince;
    }
    return {
      model: this.#model,
      choices: this.#hasChoice ? [{ message: this.#message(), finish_reason: this.#finishReason }] : [],
      usage: this.#usage,
      reasoning: this.#reasoning,
      streamed: {
        firstOutputMs: this.#sinceStart(this.#firstOutputAt),
        firstSaidMs: this.#sinceStart(this.#firstSaidAt),
        thoughtMs: Math.round(this.#thoughtMs),
      },
    };
  }

  #message() {
    const toolCalls = this.#toolCalls.map(
      ({ key, id, ...call }): ChatToolCall => ({ id, type: 'function', function: call }),
    );
    return {
      role: 'assistant',
      content: this.#text,
      ...(toolCalls.length > 0 && { tool_calls: toolCalls }),
    };
  }

  #addThought(piece: string): void {
    if (!piece) return;
    this.#firstOutputAt ??= performance.now();
    this.#thinkingSince ??= performance.now();
    this.#reasoning += piece;
    this.#listeners.onReasoning?.(piece);
  }

  /**
   * The thought goes first, so that its clock has started before `#markSaid` stops it.
   */
  #addContent({ thought, said }: { thought: string; said: string }): void {
    this.#addThought(thought);
    if (!said) return;
    this.#markSaid();
    this.#text += said;
    this.#passOn(this.#plainWords.push(said));
  }

  #passOn(words: string): void {
    if (words) this.#listeners.onText?.(words);
  }

  #addToolCall({ index, id, function: called }: ToolCallPiece): void {
    this.#markSaid();
    const name = called?.name ?? '';
    // The index comes first, because later pieces often carry it without the id. With neither, the
    // piece belongs to the last call.
    const key = index ?? (id || undefined);
    let call = this.#toolCalls.findLast((begun) => key === undefined || begun.key === key);
    // Some servers give all calls one index, or none: then only a name tells that the next has begun.
    const isNext = name !== '' && !!call?.arguments && (id ? id !== call.id : key === undefined);
    // If a piece with index 0 and id `b` follows a call `a` that has index 0 and some arguments, a
    // new call begins; further pieces with index 0 then go to `b`, the last match.
    if (!call || isNext) {
      call = { key, id: '', name: '', arguments: '' };
      this.#toolCalls.push(call);
    }
    call.id = id || call.id;
    // A name sent again whole isn't doubled, while pieces such as `read` and `_file` are joined.
    if (name !== call.name) call.name += name;
    call.arguments += called?.arguments ?? '';
  }

  /**
   * Only the first call counts. Without thinking, the reply began with the first output, even if
   * the splitter held that back; after thinking it begins now, and the time between is the
   * thinking time.
   */
  #markSaid(): void {
    if (this.#firstSaidAt !== null) return;
    const now = performance.now();
    this.#firstOutputAt ??= now;
    this.#firstSaidAt = this.#thinkingSince === null ? this.#firstOutputAt : now;
    if (this.#thinkingSince !== null) this.#thoughtMs = now - this.#thinkingSince;
  }

  /** Thinking without its opening tag went out as text; only the closing tag, somewhere later, tells. */
  #takeBackThinking(): void {
    const { thought, said } = splitThinking(this.#text);
    if (!thought) return;
    this.#reasoning = [this.#reasoning, thought].filter(Boolean).join('\n\n');
    this.#text = said;
    // Times already measured are kept, and without reply text there is nothing to divide.
    if (this.#firstSaidAt === null || !said || this.#thoughtMs > 0) return;
    // The time since the first text is shared out by length. With 300 characters of thought, 100
    // of reply and 4000 ms, the thinking gets 3000 ms and the reply's start moves back by as much.
    const share = thought.length / (thought.length + said.length);
    this.#thoughtMs = (performance.now() - this.#firstSaidAt) * share;
    this.#firstSaidAt += this.#thoughtMs;
  }

  #sinceStart(time: number | null): number | null {
    return time === null ? null : Math.round(time - this.#startedAt);
  }
}
