import { bytesToHex, equalBytes, randomBytes, sha256 } from '../../foundation/crypto.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { firstChars, truncate } from '../../foundation/text/text.ts';
import { OPEN_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Task, Trigger } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { Projects } from '../work/projects.ts';

const LONGEST_PAYLOAD = 20_000;
/** Who is away for a weekend may come back to many cards. */
const MOST_OPEN = 200;

export interface NewTrigger {
  title: string;
  instructions: string;
}

export interface TriggersOptions {
  store: Store;
  writing: Writing;
  vault: Vault;
  projects: Pick<Projects, 'begin'>;
}

/** Lets the owner's other systems start projects, each with a secret of its own. */
export class Triggers {
  readonly #needs: TriggersOptions;
  /** Those of which the owner was told that they take nothing more. */
  readonly #full = new Set<string>();

  constructor(options: TriggersOptions) {
    this.#needs = options;
  }

  /** Answers the trigger with its secret, which the database only keeps sealed. */
  create(vorlId: string, input: NewTrigger): Trigger {
    const { store, vault, writing } = this.#needs;
    writing.requireVorl(vorlId);
    const instructions = firstChars(input.instructions.trim(), 8000);
    if (!instructions) throw new RuntimeError('Tell your vorl what to do when this fires.');
    const trigger: Trigger = {
      id: newId('trg'),
      vorlId,
      title: truncate(input.title.trim() || 'Trigger', 80),
      instructions,
      secret: bytesToHex(randomBytes(24)),
      status: 'active',
      lastFiredAt: null,
      createdAt: writing.now(),
    };
    store.insertTrigger({ ...trigger, secret: vault.sealText(trigger.secret) });
    writing.listsChanged(vorlId);
    return trigger;
  }

  list(vorlId: string): Trigger[] {
    const triggers = this.#needs.store.listTriggers(vorlId);
    return triggers.map((trigger) => ({ ...trigger, secret: this.#secretOf(trigger) }));
  }

  delete(vorlId: string, triggerId: string): void {
    const { store, writing } = this.#needs;
    if (store.getTrigger(triggerId)?.vorlId !== vorlId) throw new RuntimeError('Trigger not found.', 404);
    store.deleteTrigger(triggerId);
    writing.listsChanged(vorlId);
  }

  /** Starts the trigger's project, with what the caller sent for it to read. */
  fire(triggerId: string, secret: string, payload: string): Task {
    const { store, projects, writing } = this.#needs;
    const trigger = store.getTrigger(triggerId);
    if (!trigger || !this.#isSecretOf(trigger, secret)) {
      throw new RuntimeError('Unknown trigger or wrong secret.', 403);
    }
    if (trigger.status !== 'active') throw new RuntimeError('This trigger is paused.', 409);

    const { vorlId, title, instructions } = trigger;
    const open = store.listTasks(vorlId, { statuses: OPEN_STATUSES });
    if (open.filter(({ originRef }) => originRef === triggerId).length >= MOST_OPEN) {
      const text = `“${title}” has ${MOST_OPEN} events that aren't done yet, so I turn away all that come now. Answer those cards, or cancel some.`;
      if (!this.#full.has(triggerId)) writing.postMessage({ vorlId, kind: 'notice', text });
      this.#full.add(triggerId);
      throw new RuntimeError("There's too much of this to do already. Send it again later.", 429);
    }
    this.#full.delete(triggerId);

    const kept = firstChars(payload, LONGEST_PAYLOAD);
    return store.transaction(() => {
      const task = projects.begin({
        vorlId,
        title,
        goal: instructions,
        origin: 'trigger',
        originRef: triggerId,
        ownerRequest: `Standing instruction for the trigger "${title}": ${instructions}`,
      });
      store.setKv(ROW_KEYS.triggerPayload + task.id, kept);
      store.updateTrigger({ ...trigger, lastFiredAt: writing.now() });
      writing.listsChanged(vorlId);
      return task;
    });
  }

  /** A secret that can't be read any more is nobody's: not even that of a caller who sends none. */
  #isSecretOf(trigger: Trigger, given: string): boolean {
    const secret = this.#secretOf(trigger);
    return secret !== '' && equalBytes(sha256(given), sha256(secret));
  }

  /** "" when it was sealed with another key. */
  #secretOf({ secret }: Trigger): string {
    if (!secret.startsWith('v1:')) return secret;
    try {
      return this.#needs.vault.openText(secret);
    } catch {
      return '';
    }
  }
}
