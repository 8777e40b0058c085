import { compactChat, warmConversation } from '../../brains/chat/compaction.ts';
import type { Group, Vorl } from '../../foundation/records.ts';
import { errorMessage } from '../../foundation/text.ts';
import { CUT_PAUSE_MS, WARM_GAP_MS } from '../constants.ts';
import type { RuntimeContext } from '../context.ts';
import type { RuntimeState, SideJob } from '../state.ts';

export interface ChatUpkeepOptions {
  context: RuntimeContext;
  state: RuntimeState;
  /** A note for the vorl waits: its chat is about to be needed. */
  hasNote: (vorlId: string) => boolean;
}

/** Keeps chats short enough and brains warm, in the moments when nobody is talking. */
export class ChatUpkeep {
  readonly #context: RuntimeContext;
  readonly #state: RuntimeState;
  readonly #hasNote: (vorlId: string) => boolean;
  readonly #warmedAt = new Map<string, number>();
  readonly #checkedAt = new Map<string, number>();

  constructor({ context, state, hasNote }: ChatUpkeepOptions) {
    this.#context = context;
    this.#state = state;
    this.#hasNote = hasNote;
  }

  /** Prepares the brain for the vorl's next reply, at most once a minute. */
  warm(vorlId: string, { call = false }: { call?: boolean } = {}): void {
    const { conversations, sideJobs } = this.#state;
    if (conversations.has(vorlId) || !this.#context.store.getVorl(vorlId)) return;
    const sideJob = sideJobs.get(vorlId);
    if (sideJob && !(call && sideJob.kind === 'warm')) return;

    const key = call ? `${vorlId}:call` : vorlId;
    const now = this.#context.clock.now().getTime();
    if (now - (this.#warmedAt.get(key) ?? Number.NEGATIVE_INFINITY) < WARM_GAP_MS) return;
    this.#warmedAt.set(key, now);
    this.#startSideJob(vorlId, 'warm', (signal) => warmConversation(this.#context, vorlId, signal, call));
  }

  /** Starts one compaction at most: the first vorl whose chat wants a look. */
  compactChats(now: number): void {
    if (this.#compacting) return;
    const vorl = this.#context.store
      .listVorls()
      .find(({ id }) => !this.#state.sideJobs.has(id) && !this.#hasNote(id) && this.#wantsLook(id, now));
    if (vorl) this.#compactVorl(vorl, now);
  }

  compactGroupChats(now: number): void {
    if (this.#compacting) return;
    for (const group of this.#context.store.listGroups()) {
      for (const { vorlId } of group.members) {
        if (this.#compactMember(group, vorlId, now)) return;
      }
    }
  }

  #compactVorl({ id }: Vorl, now: number): void {
    this.#checkedAt.set(id, now);
    this.#startSideJob(id, 'compact', async (signal) => {
      const outcome = await compactChat(this.#context, id, signal);
      if (outcome === 'cut') this.#checkedAt.set(id, now + CUT_PAUSE_MS);
      // The shorter chat has to be read afresh: better now than when the owner writes.
      if (outcome) await warmConversation(this.#context, id, signal).catch(() => undefined);
    });
  }

  #compactMember(group: Group, vorlId: string, now: number): boolean {
    const { groups } = this.#context.services;
    const key = `${group.id}:${vorlId}`;
    if (this.#state.sideJobs.has(key) || !this.#wantsLook(key, now)) return false;
    this.#checkedAt.set(key, now);
    if (!groups.compactionDue(group.id, vorlId)) return false;

    this.#startSideJob(key, 'compact', async (signal) => {
      const outcome = await groups.compact(group.id, vorlId, signal);
      if (outcome === 'cut') this.#checkedAt.set(key, now + CUT_PAUSE_MS);
    });
    return true;
  }

  get #compacting(): boolean {
    return [...this.#state.sideJobs.values()].some(({ kind }) => kind === 'compact');
  }

  #wantsLook(key: string, now: number): boolean {
    return now - (this.#checkedAt.get(key) ?? Number.NEGATIVE_INFINITY) >= WARM_GAP_MS;
  }

  #startSideJob(key: string, kind: SideJob['kind'], work: (signal: AbortSignal) => Promise<unknown>): void {
    const { sideJobs } = this.#state;
    const controller = new AbortController();
    const done = Promise.resolve()
      .then(() => work(controller.signal))
      .catch((error) => {
        if (kind === 'warm' || controller.signal.aborted) return;
        this.#context.log.warn("couldn't summarize the chat", { vorlId: key, error: errorMessage(error) });
      })
      .then(() => {
        if (sideJobs.get(key) === job) sideJobs.delete(key);
      });
    const job: SideJob = { kind, controller, done };
    sideJobs.set(key, job);
    this.#state.inBackground(done);
  }
}
