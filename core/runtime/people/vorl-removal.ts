import { removeFolder } from '#platform/files';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import { vorlFolder } from '../../foundation/paths.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Service } from '../../foundation/service.ts';
import { deleteForGood, isBeingDeleted } from '../../foundation/storage/delete-in-slices.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { Services } from '../ground/services.ts';
import type { RuntimeState } from '../ground/state.ts';

export interface VorlRemovalOptions {
  store: Store;
  bus: EventBus;
  config: RuntimeConfig;
  log: Logger;
  state: RuntimeState;
  services: Services;
  writing: Writing;
}

/** Ends all of a vorl's work and clears out what it leaves behind. */
export class VorlRemoval implements Service {
  readonly #needs: VorlRemovalOptions;

  constructor(options: VorlRemovalOptions) {
    this.#needs = options;
  }

  /** Deletes the vorl for its owner, who doesn't wait until all is gone: it is out of sight once its work has ended. */
  begin(vorlId: string): Promise<void> {
    const ended = Promise.withResolvers<void>();
    this.remove(vorlId, ended.resolve).then(ended.resolve, (error) => {
      this.#logFailure(vorlId, error);
      ended.reject(error);
    });
    return ended.promise;
  }

  /** Deletes the vorl with everything it owns. A second call joins the first. */
  remove(vorlId: string, onEnded?: () => void): Promise<void> {
    this.#needs.writing.requireVorl(vorlId);
    return this.#once(vorlId, async () => {
      const { store, bus } = this.#needs;
      const groups = store.groupsOfVorl(vorlId);
      await deleteForGood(store, vorlId, {
        alongWith: groups.filter((groupId) => store.listGroupMembers(groupId).length === 1),
        endWork: () => this.#endWork(vorlId),
        onEnded,
        deleteRest: () => store.deleteVorlCascade(vorlId),
      });
      await this.#clearOut(vorlId);
      bus.emit({ type: 'vorl.deleted', vorlId });
      for (const groupId of groups) this.#announceGroup(groupId);
    });
  }

  /** Finishes the deletions that were cut off. */
  recover(): void {
    const { store } = this.#needs;
    for (const { id } of store.listVorls()) {
      if (isBeingDeleted(store, id)) this.remove(id).catch((error) => this.#logFailure(id, error));
    }
  }

  /** Clears out a vorl whose rows are gone already, since another device deleted it. */
  forget(vorlId: string): Promise<void> {
    return this.#once(vorlId, async () => {
      await this.#endWork(vorlId);
      await this.#clearOut(vorlId);
    });
  }

  /** The next start tries again. */
  #logFailure(vorlId: string, error: unknown): void {
    this.#needs.log.warn("couldn't delete a vorl", { vorlId, error: errorMessage(error) });
  }

  /** The last member takes the group with it. */
  #announceGroup(groupId: string): void {
    const { store, bus } = this.#needs;
    const group = store.getGroup(groupId);
    if (group) bus.emit({ type: 'group.updated', vorlId: groupId, group });
    else bus.emit({ type: 'group.deleted', vorlId: groupId });
  }

  #once(vorlId: string, work: () => Promise<void>): Promise<void> {
    const { removing } = this.#needs.state;
    const running = removing.get(vorlId);
    if (running) return running;
    const removal = Promise.resolve()
      .then(work)
      .finally(() => removing.delete(vorlId));
    removing.set(vorlId, removal);
    return removal;
  }

  async #endWork(vorlId: string): Promise<void> {
    const { state, services } = this.#needs;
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
    await services.forgetVorl(vorlId);
    state.settled();
  }

  async #clearOut(vorlId: string): Promise<void> {
    const { services, config, log } = this.#needs;
    await services.clearOutVorl(vorlId);
    try {
      await removeFolder(vorlFolder(config.dataDir, vorlId));
    } catch (error) {
      log.warn("couldn't remove a vorl's folder", { vorlId, error: errorMessage(error) });
    }
  }
}
