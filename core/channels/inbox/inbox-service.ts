import { quoted } from '../../foundation/text/quoted.ts';
import type { InboxDecision } from '../../foundation/vocabulary/inbox-words.ts';
import type { ModelRouter } from '../../models/router.ts';
import { type CardWriter, FlagCards } from './flag-cards.ts';
import type { InboxContext } from './inbox-context.ts';
import { InboxError, InboxSettings } from './inbox-settings.ts';
import { InboxStore } from './inbox-store.ts';
import type { InboxSettingsRecord, InboxSourceProvider } from './inbox-types.ts';
import { type InboxView, itemView, senderView } from './inbox-views.ts';
import { type ChoiceEffects, type Decided, OwnerChoices } from './owner-choices.ts';
import type { InboxPasses } from './passes/inbox-passes.ts';
import { Sources, type SourceView } from './sources.ts';

const RECENT_SHOWN = 50;

export interface InboxServiceOptions extends Omit<InboxContext, 'records' | 'settings'>, ChoiceEffects {
  router: ModelRouter;
  writing: CardWriter;
  family: { quietNow(): boolean };
}

/** Looks through the places where messages reach the owner, and flags those that matter. It changes nothing there. */
export class InboxService {
  readonly choices: OwnerChoices;
  readonly #context: InboxContext & InboxServiceOptions;
  readonly #sources: Sources;
  readonly #cards: FlagCards;
  /** Loaded for the first pass: an inbox that is off needs none of it. */
  #passes: InboxPasses | undefined;
  #isWanted = false;

  constructor(options: InboxServiceOptions) {
    const records = new InboxStore(options.store.db);
    const context = { ...options, records, settings: new InboxSettings({ ...options, records }) };
    this.#context = context;
    this.#sources = new Sources(context, () => {
      this.#isWanted = true;
    });
    this.#cards = new FlagCards(context, options.writing);
    this.choices = new OwnerChoices(context, this.#cards, options);
  }

  addProvider(provider: InboxSourceProvider): void {
    this.#sources.addProvider(provider);
  }

  /** Whether any vorl's inbox is on. */
  active(): boolean {
    return this.#context.settings.watching().length > 0;
  }

  /** Whether something has changed that shouldn't wait for the next pass. */
  wanted(): boolean {
    return this.#isWanted;
  }

  async view(vorlId: string): Promise<InboxView> {
    await this.#sources.refresh(vorlId);
    const { records, settings, family, clock } = this.#context;
    const { start = null, end = null } = settings.of(vorlId).quietHours ?? {};
    return {
      sources: this.#sources.views(vorlId),
      settings: settings.of(vorlId),
      recent: records.recent(vorlId, RECENT_SHOWN).map(itemView),
      senders: {
        vip: records.listSenders(vorlId, 'vip').map(senderView),
        muted: records.listSenders(vorlId, 'muted').map(senderView),
      },
      quiet: { now: settings.inQuietHours(vorlId, clock.now()), parent: family.quietNow(), start, end },
    };
  }

  updateSettings(vorlId: string, change: Partial<InboxSettingsRecord>): InboxSettingsRecord {
    this.#isWanted = true;
    return this.#context.settings.change(vorlId, change, this.#context.clock.now());
  }

  async setSourceEnabled(vorlId: string, sourceId: string, enabled: boolean): Promise<SourceView> {
    await this.#sources.refresh(vorlId);
    this.#isWanted = true;
    return this.#sources.setEnabled(vorlId, sourceId, enabled);
  }

  /** Has the next pass begin with the vorl's sources. Answers how many. */
  async checkNow(vorlId: string): Promise<number> {
    if (!this.#context.settings.of(vorlId).enabled)
      throw new InboxError("Turn this on first, and I'll look.", 409);
    await this.#sources.refresh(vorlId);
    this.#isWanted = true;
    return this.#sources.force(vorlId);
  }

  /** Whom a name alone tells apart from nobody is never muted: it could be the wrong one. */
  async decide(vorlId: string, itemId: string, decision: InboxDecision): Promise<Decided> {
    const { from, fromAddress, sourceId } = this.choices.item(vorlId, itemId);
    if (decision === 'mute_sender' && !fromAddress && (await this.#sources.isShared(vorlId, sourceId, from)))
      throw new InboxError(
        `Several of your chats are called ${quoted(from)}, and I can't tell them apart. Archive the one that you don't want to hear of.`,
        409,
      );
    return this.choices.decide(vorlId, itemId, decision);
  }

  /** One pass over all inboxes that are on. `idle` is asked between its steps. */
  async work(signal: AbortSignal, idle: () => boolean): Promise<void> {
    this.#isWanted = false;
    const { InboxPasses } = await import('./passes/inbox-passes.ts');
    this.#passes ??= new InboxPasses(this.#context, this.#sources, this.#cards);
    await this.#passes.run(signal, idle);
  }

  /** Call it when no pass runs. */
  forget(vorlId: string): void {
    for (const part of [this.#context.settings, this.#sources, this.#passes]) part?.forget(vorlId);
  }
}
