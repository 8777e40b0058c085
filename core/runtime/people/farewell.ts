import { removeFolder } from '#platform/files';
import { errorMessage } from '../../foundation/text/text.ts';
import { vorlFolder } from '../../foundation/vorl-folder.ts';
import type { ServiceContext } from '../context.ts';
import type { Calls } from '../talk/calls.ts';
import type { Conversations } from '../talk/conversations.ts';
import type { Computers } from '../work/computers.ts';

/** What a vorl has beside its rows in the store. */
interface Belongings {
  conversations: Conversations;
  calls: Calls;
  computers: Computers;
}

/** Ends all of a vorl's work and clears out what it leaves behind. */
export class Farewell {
  readonly #context: ServiceContext;
  readonly #has: Belongings;

  constructor(context: ServiceContext, belongings: Belongings) {
    this.#context = context;
    this.#has = belongings;
  }

  /** Deletes the vorl with everything it owns. A second call joins the first. */
  remove(vorlId: string): Promise<void> {
    return this.#once(vorlId, async () => {
      const { store, bus } = this.#context;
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
    const { store, bus } = this.#context;
    const group = store.getGroup(groupId);
    if (group) bus.emit({ type: 'group.updated', vorlId: groupId, group });
    else bus.emit({ type: 'group.deleted', vorlId: groupId });
  }

  #once(vorlId: string, work: () => Promise<void>): Promise<void> {
    const { removing } = this.#context.state;
    const running = removing.get(vorlId);
    if (running) return running;
    const removal = Promise.resolve()
      .then(work)
      .finally(() => removing.delete(vorlId));
    removing.set(vorlId, removal);
    return removal;
  }

  async #endWork(vorlId: string): Promise<void> {
    const { state } = this.#context;
    const { conversations, calls } = this.#has;
    const projects = [...state.runningTasks.values(), ...state.approvedActions.values()].filter(
      (work) => work.vorlId === vorlId,
    );
    const running = [...projects, state.conversations.get(vorlId), state.sideJobs.get(vorlId)].filter(
      (work) => work !== undefined,
    );
    for (const { controller } of running) controller.abort();
    state.stopInGroups(vorlId);
    await Promise.allSettled(running.map(({ done }) => done));
    // Last, since the owner may have written or called while the work came to its end.
    conversations.forget(vorlId);
    calls.forget(vorlId);
    state.settled();
  }

  async #clearOut(vorlId: string): Promise<void> {
    const { attachments, config } = this.#context;
    await this.#logged("couldn't clear out a vorl's attachments", vorlId, async () =>
      attachments?.removeForVorl(vorlId),
    );
    await this.#logged('workspace reset failed', vorlId, () => this.#has.computers.forget(vorlId));
    const folder = vorlFolder(config.dataDir, vorlId);
    if (folder) await this.#logged("couldn't remove a vorl's folder", vorlId, () => removeFolder(folder));
  }

  async #logged(whenItFails: string, vorlId: string, work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#context.log.warn(whenItFails, { vorlId, error: errorMessage(error) });
    }
  }
}
