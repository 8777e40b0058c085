import { DAY_MS, HOUR_MS, isRecent, timeAfter } from '../../foundation/clock.ts';
import type { ModelRouter } from '../../models/router.ts';
import { BrainSorting } from './brain-sorting.ts';
import { type CardWriter, FlagCards } from './flag-cards.ts';
import type { InboxGround } from './inbox-ground.ts';
import { InboxError, InboxSettings } from './inbox-settings.ts';
import { InboxStore } from './inbox-store.ts';
import type { InboxSettingsRecord, InboxSourceProvider } from './inbox-types.ts';
import { type InboxView, itemView, senderView } from './inbox-views.ts';
import { type ChoiceEffects, OwnerChoices } from './owner-choices.ts';
import { Sources, type SourceView } from './source-polling.ts';

/** For all vorls together. */
const STEPS_PER_PASS = 12;
const RECENT_SHOWN = 50;
const STALE_AFTER_MS = 3 * DAY_MS;
const KEPT_MS = { messages: 30 * DAY_MS, senders: 365 * DAY_MS };

export interface InboxServiceOptions extends Omit<InboxGround, 'records' | 'settings'>, ChoiceEffects {
  router: ModelRouter;
  writing: CardWriter;
  family: { quietNow(): boolean };
}

/** Looks through the places where messages reach the owner, and flags those that matter. It changes nothing there. */
export class InboxService {
  readonly choices: OwnerChoices;
  readonly #ground: InboxGround & InboxServiceOptions;
  readonly #sources: Sources;
  readonly #sorting: BrainSorting;
  readonly #cards: FlagCards;
  #isWanted = false;
  #purgedAt: Date | null = null;

  constructor(options: InboxServiceOptions) {
    const records = new InboxStore(options.store.db);
    const ground = { ...options, records, settings: new InboxSettings({ ...options, records }) };
    this.#ground = ground;
    this.#sources = new Sources(ground, () => {
      this.#isWanted = true;
    });
    this.#sorting = new BrainSorting(ground, options.router);
    this.#cards = new FlagCards(ground, options.writing);
    this.choices = new OwnerChoices(ground, this.#cards, options);
  }

  addProvider(provider: InboxSourceProvider): void {
    this.#sources.addProvider(provider);
  }

  /** Whether any vorl's inbox is on. */
  active(): boolean {
    return this.#ground.settings.watching().length > 0;
  }

  /** Whether something has changed that shouldn't wait for the next pass. */
  wanted(): boolean {
    return this.#isWanted;
  }

  async view(vorlId: string): Promise<InboxView> {
    await this.#sources.refresh(vorlId);
    const { records, settings, family, clock } = this.#ground;
    const { start = null, end = null } = settings.of(vorlId).quietHours ?? {};
    return {
      sources: this.#sources.views(vorlId),
      settings: settings.of(vorlId),
      recent: records.recent(vorlId, RECENT_SHOWN).map(itemView),
      senders: {
        vip: records.listSenders(vorlId, 'vip').map(senderView),
        muted: records.listSenders(vorlId, 'muted').map(senderView),
      },
      quiet: { now: settings.isQuiet(vorlId, clock.now()), parent: family.quietNow(), start, end },
    };
  }

  updateSettings(vorlId: string, change: Partial<InboxSettingsRecord>): InboxSettingsRecord {
    this.#isWanted = true;
    return this.#ground.settings.change(vorlId, change, this.#ground.clock.now());
  }

  async setSourceEnabled(vorlId: string, sourceId: string, enabled: boolean): Promise<SourceView> {
    await this.#sources.refresh(vorlId);
    this.#isWanted = true;
    return this.#sources.setEnabled(vorlId, sourceId, enabled);
  }

  /** Has the next pass begin with the vorl's sources. Answers how many. */
  async checkNow(vorlId: string): Promise<number> {
    if (!this.#ground.settings.of(vorlId).enabled)
      throw new InboxError("Turn this on first, and I'll look.", 409);
    await this.#sources.refresh(vorlId);
    this.#isWanted = true;
    return this.#sources.force(vorlId);
  }

  /** One pass over all inboxes that are on. `idle` is asked between its steps. */
  async work(signal: AbortSignal, idle: () => boolean): Promise<void> {
    const { store, settings } = this.#ground;
    this.#isWanted = false;
    let steps = 0;
    const mayGoOn = () => steps < STEPS_PER_PASS && !signal.aborted && idle();
    for (const vorlId of settings.watching()) {
      if (!mayGoOn()) return;
      if (store.getVorl(vorlId)?.status !== 'active') continue;
      await this.#sources.refresh(vorlId);
      while (mayGoOn() && settings.of(vorlId).enabled && (await this.#step(vorlId, signal))) steps += 1;
    }
  }

  /** Call it when no pass runs. */
  forget(vorlId: string): void {
    for (const part of [this.#ground.settings, this.#sources, this.#sorting]) part.forget(vorlId);
  }

  /** Polls one source, or else has the brain sort one batch. Answers whether there was either to do. */
  async #step(vorlId: string, signal: AbortSignal): Promise<boolean> {
    const source = this.#sources.next(vorlId);
    if (source) {
      await this.#sources.poll(vorlId, source, signal);
    } else {
      this.#tidyAndTell(vorlId);
      const batch = this.#sorting.nextBatch(vorlId);
      if (batch.length === 0) return false;
      await this.#sorting.sort(vorlId, batch, signal);
    }
    if (!signal.aborted) this.#tidyAndTell(vorlId);
    return true;
  }

  #tidyAndTell(vorlId: string): void {
    const { settings, clock } = this.#ground;
    const now = clock.now();
    this.#purgeOld(now);
    this.#expireStale(vorlId, now);
    if (settings.isQuiet(vorlId, now)) return;
    this.#cards.sendFlags(vorlId, now);
    this.#cards.sendDigest(vorlId, now);
  }

  #purgeOld(now: Date): void {
    if (isRecent(HOUR_MS, this.#purgedAt, now)) return;
    this.#purgedAt = now;
    this.#ground.records.purge(timeAfter(now, -KEPT_MS.messages));
    this.#ground.records.pruneSenders(timeAfter(now, -KEPT_MS.senders));
  }

  #expireStale(vorlId: string, now: Date): void {
    const { records } = this.#ground;
    const decidedAt = now.toISOString();
    for (const item of records.stale(vorlId, timeAfter(now, -STALE_AFTER_MS))) {
      records.updateItem(item, {
        status: 'skipped',
        reason: 'it waited too long to be news',
        decidedBy: 'rules',
        decidedAt,
      });
    }
  }
}
