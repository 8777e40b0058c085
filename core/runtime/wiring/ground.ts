// What nearly every service stands on. Each is handed all of it, and takes what its options name.

import { withPlainCells } from '../../files/making/formulas.ts';
import { type Clock, systemClock } from '../../foundation/clock.ts';
import { EventBus } from '../../foundation/events.ts';
import { type Logger, silentLogger } from '../../foundation/logger.ts';
import { DEFAULT_RUNTIME_CONFIG, type RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { Vault } from '../../foundation/storage/vault.ts';
import { Writing } from '../../foundation/writing.ts';
import type { ModelRouter } from '../../models/router.ts';
import { withOpenLinks } from '../../tools/open-links.ts';
import type { RuntimeServices } from '../built-in-tools/runtime-services.ts';
import { BrainWait } from '../ground/brain-wait.ts';
import { Services } from '../ground/services.ts';
import { RuntimeState } from '../ground/state.ts';
import type { GroupService } from '../groups/group-service.ts';
import type { VorlRemoval } from '../people/vorl-removal.ts';
import type { Calls } from '../talk/calls.ts';
import type { Conversations } from '../talk/conversations.ts';
import type { VorlRelay } from '../talk/relay.ts';
import type { Documents } from '../work/documents.ts';
import type { Projects } from '../work/projects.ts';
import { Rules } from '../work/rules.ts';
import type { WaitingCalls } from '../work/waiting-calls.ts';

export interface GroundOptions {
  store: Store;
  router: ModelRouter;
  /** 32 bytes that seal the owner's secrets. */
  vaultKey: Uint8Array;
  clock?: Clock;
  config?: Partial<RuntimeConfig>;
  bus?: EventBus;
  log?: Logger;
  /** Whether routines, research and learning run here; a phone passes false. */
  background?: boolean;
}

/** What is called by services that are built before it. They ask for it when they call, never while they are built. */
export interface Later {
  projects: Projects;
  waitingCalls: WaitingCalls;
  documents: Documents;
  conversations: Conversations;
  calls: Calls;
  groups: GroupService;
  relay: VorlRelay;
  removal: VorlRemoval;
  runtime: RuntimeServices;
}

/**
 * The type follows what buildGround returns, so a field added there reaches each service that is
 * given the spread ground, with no second list to keep.
 */
export type Ground = ReturnType<typeof buildGround>;

/**
 * `later` is passed on as a function and called in callbacks alone, since the services it gives
 * don't exist yet while this runs.
 */
export function buildGround(options: GroundOptions, later: () => Later) {
  const { store, router, clock = systemClock, log = silentLogger, background = true } = options;
  // The merge is shallow: an option replaces its default whole, nested objects such as
  // `webAddresses` included, and a key given as undefined also overrides the default.
  const config = { ...DEFAULT_RUNTIME_CONFIG, ...options.config };
  // The handler that logs a failed listener belongs to the bus made here. A bus that is passed in
  // keeps its own.
  const bus =
    options.bus ?? new EventBus((error) => log.error('a listener failed', { error: String(error) }));
  // This is done for a bus that was passed in as well. It matters to code that emits inside a
  // store transaction, as Approvals does while it takes a decision: what it announces could still
  // be rolled back.
  bus.waitForCommitsOf(store);

  const services = new Services(log);
  const state = new RuntimeState(clock, log);
  const brainWait = new BrainWait(router);
  const vault = new Vault(store, options.vaultKey, clock);
  const writing = new Writing({
    store,
    bus,
    clock,
    // Writing is built long before Projects, so the cards are looked up when there is progress to
    // show.
    onProjectActivity: (taskId, line) => later().projects.cards.showProgress(taskId, line),
    // Links are handled first, with the project that the text belongs to, and withPlainCells then
    // works on that result. Both apply to what is shown through this callback.
    shown: (text, taskId) => withPlainCells(withOpenLinks(store, text, store.getTask(taskId ?? ''))),
  });
  // Comes after Writing because it is handed that same instance.
  const rules = new Rules({ store, writing });
  return {
    store,
    router,
    clock,
    config,
    log,
    background,
    bus,
    services,
    state,
    brainWait,
    vault,
    writing,
    rules,
    later,
  };
}
