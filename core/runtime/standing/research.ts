/*
 * Starts a background project for each vorl that is free and may suggest something. A call to
 * startDue checks the pause since the last look, then either starts at once or, when the account
 * is signed in and a vorl is due, hands the start to LookFirst as a callback. Both ways end in the
 * same start, which works out the due vorls itself.
 */
import { isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { inQuietHours } from '../../foundation/text/local-time.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import { ownerWroteWithin } from '../ground/owner-away.ts';
import { hasGrounds, suggestionPace, suggestionsOf } from '../people/suggestions.ts';
import type { Projects } from '../work/projects.ts';
import type { LookFirstOptions } from './look-first.ts';
import { LookFirst } from './look-first.ts';

const LOOK_EVERY_MS = MINUTE_MS;
const OWNER_AWAY_MS = 15 * MINUTE_MS;

export interface ResearchOptions extends LookFirstOptions {
  store: Store;
  projects: Pick<Projects, 'begin'>;
  family: { quietNow(): boolean };
}

/** Lets vorls look for something useful to suggest, while nobody needs them. */
export class Research {
  readonly #needs: ResearchOptions;
  readonly #lookFirst: LookFirst;
  #lookedAt: Date | null = null;

  constructor(options: ResearchOptions) {
    this.#needs = options;
    this.#lookFirst = new LookFirst(options);
  }

  startDue(now: Date): void {
    if (isRecent(LOOK_EVERY_MS, this.#lookedAt, now)) return;
    if (this.#needs.account.signedIn && this.#due(now).length > 0) {
      this.#lookFirst.before(() => this.#start(now));
      return;
    }
    this.#lookedAt = now;
    this.#start(now);
  }

  /**
   * The first two checks hold for the whole family: quiet, an open conversation or an owner's
   * message within 15 minutes leaves no vorl due.
   */
  #due(now: Date): Vorl[] {
    const { store, state, family } = this.#needs;
    if (family.quietNow() || state.conversations.size > 0) return [];
    if (ownerWroteWithin(OWNER_AWAY_MS, this.#needs, now)) return [];
    return store.listVorls().filter((vorl) => this.#isFree(vorl, now) && this.#maySuggest(vorl, now));
  }

  /**
   * Asks again who is due, as the callback may come after things have changed; `now` is still that
   * of startDue.
   */
  #start(now: Date): void {
    for (const vorl of this.#due(now)) {
      this.#needs.projects.begin({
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
    // One task is enough to know that the vorl is busy, hence the limit.
    if (store.listTasks(id, { statuses: ['queued', 'running'], limit: 1 }).length > 0) return false;

    // A vorl that has never looked counts from its creation. Made at 9:00 with an interval of 180
    // minutes, it's first due at 12:00.
    const last = store.lastTaskWithOrigin(id, 'proactive')?.createdAt ?? createdAt;
    return !isRecent(proactive.intervalMinutes * MINUTE_MS, last, now);
  }

  #maySuggest(vorl: Vorl, now: Date): boolean {
    const { store } = this.#needs;
    // A pace of null means that nothing holds a suggestion back.
    return suggestionPace(suggestionsOf(store, vorl.id), now) === null && hasGrounds(store, vorl);
  }
}
