/*
 * Binds the parts that judging and running a tool call share into one object, so that they are
 * handed on as a single argument. It holds types alone, with nothing left of it at run time. The
 * fields are readonly: a holder may call these parts but not swap one for another.
 */
import type { Clock } from '../foundation/clock.ts';
import type { EventBus } from '../foundation/events.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Vault } from '../foundation/storage/vault.ts';
import type { Deed, GuardianRule } from '../foundation/vocabulary/family.ts';
import type { Writing } from '../foundation/writing.ts';
import type { MessageWriter } from './policy/message-writer.ts';
import type { AutoReviewer } from './policy/reviewer.ts';
import type { ToolRegistry } from './registry.ts';
import type { ToolServices } from './tool.ts';

/** What it takes to judge and run tool calls. */
export interface CallContext {
  readonly store: Store;
  readonly bus: EventBus;
  readonly registry: ToolRegistry;
  readonly reviewer: AutoReviewer;
  readonly writer: MessageWriter;
  readonly vault: Vault;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  /** What the tools themselves are given. */
  readonly services: ToolServices;
  readonly writing: Writing;
  /**
   * Any object with this one method will do. Whoever calls it has to deal with undefined, for a
   * deed that no rule covers.
   */
  readonly family: { ruleFor(deed: Deed): GuardianRule | undefined };
}
