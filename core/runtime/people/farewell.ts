import { removeFolder } from '#platform/files';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/store.ts';
import { errorMessage } from '../../foundation/text.ts';
import { vorlFolder } from '../../foundation/vorl-folder.ts';
import type { EventBus } from '../events.ts';
import type { Attachments } from '../neighbours.ts';
import type { RuntimeState } from '../state.ts';
import type { Calls } from '../talk/calls.ts';
import type { Conversations } from '../talk/conversations.ts';
import type { Computers } from '../work/computers.ts';

export interface FarewellOptions {
  store: Store;
  bus: EventBus;
  log: Logger;
  state: RuntimeState;
  dataDir: string;
  conversations: Conversations;
  calls: Calls;
  computers: Computers;
  attachments: Attachments | null;
}

/** Ends all of a vorl's work and clears out what it leaves behind. */
export class Farewell {
  readonly #options: FarewellOptions;

  constructor(options: FarewellOptions) {
    this.#options = options;
  }

  /** Deletes the vorl with everything it owns. A second call joins the first. */
  remove(vorlId: string): Promise<void> {
    return this.#once(vorlId, async () => {
      const { store, bus } = this.#options;
      await this.#endWork(vorlId);
      const groups = store.groupsOfVorl(vorlId);
      store.deleteVorlCascade(vorlId);
      await this.#clearOut(vorlId);
      bus.emit({ type: 'vorl.deleted', vorlId });
      for (const groupId of groups) this.#announceGroup(groupId);
    });
  }

  /** Clears out a vorl whose rows are gone already, since another device deleted it. */
  forget(vorlId: string): Promise<void> {
    return this.#once(vorlId, async () => {
      await this.#endWork(vorlId);
      await this.#clearOut(vorlId);
    });
  }

  /** The last member takes the group with it. */
  #announceGroup(groupId: string): void {
    const { store, bus } = this.#options;
    const group = store.getGroup(groupId);
    if (group) bus.emit({ type: 'group.updated', vorlId: groupId, group });
    else bus.emit({ type: 'group.deleted', vorlId: groupId });
  }

  #once(vorlId: string, work: () => Promise<void>): Promise<void> {
    const { removing } = this.#options.state;
    const running = removing.get(vorlId);
    if (running) return running;
    const removal = Promise.resolve()
      .then(work)
      .finally(() => removing.delete(vorlId));
    removing.set(vorlId, removal);
    return removal;
  }

  async #endWork(vorlId: string): Promise<void> {
    const { state, conversations, calls } = this.#options;
    const projects = [...state.runningTasks.values(), ...state.approvedActions.values()].filter(
      (work) => work.vorlId === vorlId,
    );
    const running = [...projects, state.conversations.get(vorlId), state.sideJobs.get(vorlId)].filter(
      (work) => work !== undefined,
    );
    for (const { controller } of running) controller.abort();
    conversations.forget(vorlId);
    state.stopInGroups(vorlId);
    calls.forget(vorlId);
    await Promise.allSettled(running.map(({ done }) => done));
    state.settled();
  }

  async #clearOut(vorlId: string): Promise<void> {
    const { attachments, computers, dataDir } = this.#options;
    await this.#logged("couldn't clear out a vorl's attachments", vorlId, async () =>
      attachments?.removeForVorl(vorlId),
    );
    await this.#logged('workspace reset failed', vorlId, () => computers.forget(vorlId));
    const folder = vorlFolder(dataDir, vorlId);
    if (folder) await this.#logged("couldn't remove a vorl's folder", vorlId, () => removeFolder(folder));
  }

  async #logged(whenItFails: string, vorlId: string, work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#options.log.warn(whenItFails, { vorlId, error: errorMessage(error) });
    }
  }
}
