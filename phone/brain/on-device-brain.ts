import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import type { Completion, ModelRuntime } from '../bridge/bridge.ts';
import type { BrainDelta, BrainRunRequest, BrainRunResult, InstalledBrain } from '../messages.ts';
import { SMALLEST_BRAIN } from './catalogue.ts';
import { buildChatPrompt, END_OF_TURN } from './chat-prompt.ts';
import { parseCompletion, splitThought } from './completion.ts';
import type { BrainJournal } from './journal.ts';
import type { PhoneMemory } from './memory.ts';

export interface OnDeviceBrainOptions {
  runtime(): ModelRuntime;
  installed(): Promise<InstalledBrain[]>;
  /** Told whether a brain's file could be loaded. */
  noteLoad(model: string, isSound: boolean): void;
  memory(): Promise<PhoneMemory>;
  journal: BrainJournal;
}

interface Turn {
  run: number;
  /** Why it is to end early. */
  cutBy?: 'stop' | 'background';
}

const UNLOAD_AFTER_MS = 10_000;

/** Loads a brain and has it answer, one request after another, and only while the app is in front. */
export class OnDeviceBrain {
  readonly #needs: OnDeviceBrainOptions;
  #loaded: { model: string; gpu: boolean } | null = null;
  #queue: Promise<unknown> = Promise.resolve();
  readonly #turns = new Set<Turn>();
  /** The one that is loading its brain, or answering. */
  #current: Turn | null = null;
  #isAnswering = false;
  #away: { back: PromiseWithResolvers<void>; unloadTimer: ReturnType<typeof setTimeout> } | null = null;

  constructor(options: OnDeviceBrainOptions) {
    this.#needs = options;
  }

  get gpu(): boolean {
    return this.#loaded?.gpu ?? false;
  }

  run(request: BrainRunRequest, onDelta: (delta: BrainDelta) => void): Promise<BrainRunResult> {
    const turn: Turn = { run: request.run };
    this.#turns.add(turn);
    return this.#inTurn(async () => {
      try {
        while (this.#away) await this.#away.back.promise;
        this.#current = turn;
        if (!turn.cutBy) await this.#load(request.model);
        const completion = turn.cutBy ? {} : await this.#complete(request, onDelta);
        if (turn.cutBy === 'background')
          throw new Error('The app went to the background while the brain was thinking. Ask again.');
        return resultOf(completion);
      } finally {
        this.#current = null;
        this.#turns.delete(turn);
      }
    });
  }

  /** That run ends with what it has so far; no other is touched. */
  stop(run: number): void {
    for (const turn of this.#turns) if (turn.run === run) this.#cut(turn, 'stop');
  }

  unload(): Promise<void> {
    return this.#inTurn(() => this.#release());
  }

  /** In the background, a phone closes first the apps that hold the most memory. */
  pause(): void {
    const unload = () => {
      if (!this.#current) this.#release().catch(warn("couldn't unload the brain"));
    };
    this.#away ??= { back: Promise.withResolvers(), unloadTimer: setTimeout(unload, UNLOAD_AFTER_MS) };
    if (this.#current) this.#cut(this.#current, 'background');
  }

  resume(): void {
    clearTimeout(this.#away?.unloadTimer);
    this.#away?.back.resolve();
    this.#away = null;
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#queue.then(work, work);
    this.#queue = done;
    return done;
  }

  #cut(turn: Turn, by: Turn['cutBy']): void {
    turn.cutBy ??= by;
    if (turn === this.#current && this.#isAnswering)
      this.#needs.runtime().stopCompletion().catch(warn("couldn't stop the brain"));
  }

  async #load(model: string): Promise<void> {
    if (this.#loaded?.model === model) return;
    const { installed, noteLoad, memory, journal } = this.#needs;
    const runtime = this.#needs.runtime();
    const path = (await installed()).find((brain) => brain.model === model)?.file;
    if (!path) throw new Error("This brain isn't downloaded yet. Get it in Settings → Brain.");
    const { fits, contextLength } = (await memory()).fitOf(model);
    if (!fits && model !== SMALLEST_BRAIN.model)
      throw new Error(
        'This brain needs more memory than this phone can spare. Choose a lighter one in Settings → Brain.',
      );

    await this.#release();
    journal.setBrain('loading', model, contextLength);
    try {
      const sizes = { n_ctx: contextLength, n_batch: 512, n_ubatch: 256, n_gpu_layers: 99 };
      const { gpu } = await runtime.load({ path, ...sizes, use_mlock: false });
      this.#loaded = { model, gpu };
    } catch (error) {
      warn("couldn't load the brain")(error);
      throw new Error("This brain didn't start: its file may be damaged. Get it again in Settings → Brain.");
    } finally {
      noteLoad(model, this.#loaded !== null);
      journal.setBrain(this.#loaded ? 'ready' : 'off');
    }
  }

  async #release(): Promise<void> {
    this.#loaded = null;
    await this.#needs.runtime().releaseAll();
    this.#needs.journal.setBrain('off');
  }

  async #complete(request: BrainRunRequest, onDelta: (delta: BrainDelta) => void): Promise<Completion> {
    const { messages, tools, think, maxTokens, temperature, stream } = request;
    const { runtime, journal } = this.#needs;
    const params = {
      prompt: buildChatPrompt(messages, tools, think),
      n_predict: maxTokens,
      temperature: temperature ?? (think ? 0.6 : 0.7),
      top_k: 20,
      top_p: think ? 0.95 : 0.8,
      stop: [END_OF_TURN],
    };
    this.#isAnswering = true;
    journal.setBrain('thinking');
    try {
      return await runtime().complete(params, stream ? tokensAsDeltas(onDelta) : undefined);
    } finally {
      this.#isAnswering = false;
      journal.setBrain('ready');
    }
  }
}

const warn = (what: string) => (error: unknown) => log.warn(what, { error: errorMessage(error) });

function tokensAsDeltas(onDelta: (delta: BrainDelta) => void): (token: string) => void {
  let written = '';
  const told = { reasoning: 0, content: 0 };
  function tell(kind: keyof BrainDelta, text: string): void {
    if (text.length <= told[kind]) return;
    onDelta({ [kind]: text.slice(told[kind]) });
    told[kind] = text.length;
  }
  return (token) => {
    written += token;
    const { thought, content } = splitThought(written);
    tell('reasoning', thought);
    tell('content', content);
  };
}

function resultOf(completion: Completion): BrainRunResult {
  if (completion.context_full)
    throw new Error('This chat is longer than the brain on this phone can read at once.');
  const { content, reasoning, toolCalls } = parseCompletion(completion.content || completion.text || '');
  const ownCalls = (completion.tool_calls ?? []).map(({ id, function: call }, at) => ({
    id: id || `call_${at}`,
    ...call,
  }));
  return {
    content,
    reasoning: completion.reasoning_content || reasoning,
    toolCalls: ownCalls.length > 0 ? ownCalls : toolCalls,
    promptTokens: completion.tokens_evaluated ?? 0,
    cachedTokens: completion.tokens_cached ?? 0,
    outputTokens: completion.tokens_predicted ?? 0,
    stoppedByLimit: completion.stopped_limit ?? false,
  };
}
