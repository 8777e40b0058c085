import type { RuntimeContext } from '../../brains/context.ts';
import { compactChat, warmConversation } from '../../brains/sessions/compaction.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { BrainWait } from '../ground/brain-wait.ts';
import { ownerIsAway } from '../ground/owner-away.ts';
import type { RuntimeState, SideJob } from '../ground/state.ts';
import type { GroupService } from '../groups/group-service.ts';
import type { Conversations } from './conversations.ts';

/** Least time between two warm-ups of one vorl, and between two looks at whether a chat wants compacting. */
const WARM_GAP_MS = MINUTE_MS;

/** How much longer a chat is left alone after a compaction that could only cut it. */
const CUT_PAUSE_MS = 30 * MINUTE_MS;

export interface ChatUpkeepOptions {
  store: Store;
  clock: Clock;
  log: Logger;
  state: RuntimeState;
  brainWait: BrainWait;
  conversations: Conversations;
  groups: GroupService;
  context: RuntimeContext;
}

/** Keeps chats short enough and brains warm, in the moments when nobody is talking. */
export class ChatUpkeep {
  readonly #needs: ChatUpkeepOptions;
  readonly #warmedAt = new Map<string, Date>();
  readonly #checkedAt = new Map<string, Date>();
  readonly #cutAt = new Map<string, Date>();

  constructor(options: ChatUpkeepOptions) {
    this.#needs = options;
  }

  /** Prepares the brain for the vorl's next reply, at most once a minute, and only while nobody else needs it. */
  warm(vorlId: string, { call = false }: { call?: boolean } = {}): void {
    const { store, state, clock, context, brainWait } = this.#needs;
    if (state.conversations.has(vorlId) || state.removing.has(vorlId) || !store.getVorl(vorlId)) return;
    const isNeeded = state.busy || state.runningTasks.size > 0;
    if (isNeeded && !call) return;
    const sideJob = state.sideJobs.get(vorlId);
    if (sideJob && !(call && sideJob.kind === 'warm')) return;

    const key = call ? `${vorlId}:call` : vorlId;
    const now = clock.now();
    if (isRecent(WARM_GAP_MS, this.#warmedAt.get(key), now)) return;
    this.#warmedAt.set(key, now);
    state.stopWarming();
    this.#startSideJob(vorlId, 'warm', async (signal) => {
      if (await brainWait.isReady()) await warmConversation(context, vorlId, signal, call);
    });
  }

  compactChats(now: Date): void {
    if (!this.#mayCompact(now)) return;
    this.#needs.store.listVorls().some(({ id }) => this.#compactVorl(id, now));
  }

  compactGroupChats(now: Date): void {
    if (!this.#mayCompact(now)) return;
    this.#needs.store
      .listGroups()
      .some(({ id, members }) => members.some(({ vorlId }) => this.#compactMember(id, vorlId, now)));
  }

  /** One chat at a time, and only while nobody needs the brain. */
  #mayCompact(now: Date): boolean {
    const { state, context } = this.#needs;
    const isCompacting = [...state.sideJobs.values()].some(({ kind }) => kind === 'compact');
    // A local server remembers one text: a project would have to read all of its own again after each look here.
    const wouldDisturb = context.router.brain.onThisDevice === true && state.runningTasks.size > 0;
    return !isCompacting && !wouldDisturb && ownerIsAway(this.#needs, now);
  }

  /** Answers, like the next, whether it started one. */
  #compactVorl(id: string, now: Date): boolean {
    const { state, conversations } = this.#needs;
    if (conversations.hasNote(id) || state.removing.has(id) || !this.#wantsLook(id, now)) return false;
    this.#startSideJob(id, 'compact', async (signal) => {
      const outcome = await compactChat(this.#needs.context, id, signal);
      if (outcome === 'cut') this.#cutAt.set(id, now);
      // The shorter chat has to be read afresh: better now than when the owner writes.
      if (outcome) await warmConversation(this.#needs.context, id, signal).catch(() => undefined);
    });
    return true;
  }

  #compactMember(groupId: string, vorlId: string, now: Date): boolean {
    const { groups } = this.#needs;
    const key = `${groupId}:${vorlId}`;
    if (!this.#wantsLook(key, now) || !groups.compactionDue(groupId, vorlId)) return false;

    this.#startSideJob(key, 'compact', async (signal) => {
      const outcome = await groups.compact(groupId, vorlId, signal);
      if (outcome === 'cut') this.#cutAt.set(key, now);
    });
    return true;
  }

  /** At most once a minute, and not while something is done for the chat. */
  #wantsLook(key: string, now: Date): boolean {
    const rests =
      isRecent(WARM_GAP_MS, this.#checkedAt.get(key), now) ||
      isRecent(WARM_GAP_MS + CUT_PAUSE_MS, this.#cutAt.get(key), now);
    if (rests || this.#needs.state.sideJobs.has(key)) return false;
    this.#checkedAt.set(key, now);
    return true;
  }

  #startSideJob(key: string, kind: SideJob['kind'], work: (signal: AbortSignal) => Promise<unknown>): void {
    const { state, log } = this.#needs;
    const controller = new AbortController();
    // Whoever writes, in whichever chat, would wait for a brain that is busy with this.
    const signal = AbortSignal.any([controller.signal, state.stopping.signal, state.interruptions()]);
    const done = Promise.resolve()
      .then(() => work(signal))
      .catch((error) => {
        if (kind === 'warm' || signal.aborted) return;
        log.warn("couldn't summarize the chat", { vorlId: key, error: errorMessage(error) });
      })
      .then(() => {
        if (state.sideJobs.get(key) === job) state.sideJobs.delete(key);
      });
    const job: SideJob = { kind, controller, done };
    state.sideJobs.set(key, job);
    state.inBackground(done);
  }
}
