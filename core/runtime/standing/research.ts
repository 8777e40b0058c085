import { inQuietHours } from '../../foundation/local-time.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Task, Vorl } from '../../foundation/vocabulary/records.ts';
import { hasGrounds, suggestionPace, suggestionsOf } from '../people/suggestions.ts';
import type { RuntimeState } from '../state.ts';
import type { NewTask } from '../work/projects.ts';

const MINUTE_MS = 60_000;
const LOOK_EVERY_MS = MINUTE_MS;
const OWNER_AWAY_MS = 15 * MINUTE_MS;

export interface ResearchOptions {
  store: Store;
  state: RuntimeState;
  startTask: (input: NewTask) => Task;
  family: { quietNow(): boolean };
}

/** Lets vorls look for something useful to suggest, while nobody needs them. */
export class Research {
  readonly #needs: ResearchOptions;
  #lookedAt = Number.NEGATIVE_INFINITY;

  constructor(options: ResearchOptions) {
    this.#needs = options;
  }

  startDue(now: Date): void {
    if (now.getTime() - this.#lookedAt < LOOK_EVERY_MS) return;
    this.#lookedAt = now.getTime();
    const { store, state, family, startTask } = this.#needs;
    if (family.quietNow() || state.conversations.size > 0) return;
    const lastHeard = store.lastOwnerMessageAt();
    if (lastHeard && now.getTime() - Date.parse(lastHeard) < OWNER_AWAY_MS) return;

    for (const vorl of store.listVorls()) {
      if (!this.#isFree(vorl, now) || !this.#maySuggest(vorl, now)) continue;
      startTask({
        vorlId: vorl.id,
        title: 'Background research',
        goal:
          "See whether there's something genuinely useful you could do for them, going only on what they've told you. " +
          'Suggest at most one thing, and only if it follows from their own words; otherwise suggest nothing.',
        origin: 'proactive',
        mode: 'background',
      });
    }
  }

  #isFree({ id, ownerId, status, proactive, createdAt }: Vorl, now: Date): boolean {
    const { store } = this.#needs;
    if (status !== 'active' || !proactive.enabled) return false;
    if (inQuietHours(now, store.getOwner(ownerId)?.timezone || 'UTC', proactive.quietHours)) return false;
    if (store.listTasks(id, { statuses: ['queued', 'running'], limit: 1 }).length > 0) return false;

    const last = store.lastTaskWithOrigin(id, 'proactive')?.createdAt ?? createdAt;
    return now.getTime() - Date.parse(last) >= proactive.intervalMinutes * MINUTE_MS;
  }

  #maySuggest(vorl: Vorl, now: Date): boolean {
    const { store } = this.#needs;
    return suggestionPace(suggestionsOf(store, vorl.id), now) === null && hasGrounds(store, vorl);
  }
}
