import { HOUR_MS, isRecent } from '../../foundation/clock.ts';
import { failureText, type InboxContext } from './inbox-context.ts';
import { InboxError } from './inbox-settings.ts';
import { clipInboxText } from './inbox-text.ts';
import type { InboxSource, InboxSourceProvider, InboxSourceState } from './inbox-types.ts';

export const LONGEST_BACKOFF_MS = HOUR_MS;
/** Between any two polls that the owner didn't ask for. */
const POLL_GAP_MS = 15_000;
const JUST_CHECKED_MS = 30_000;
const MAX_SOURCES = 20;

export type SourceView = Pick<InboxSource, 'id' | 'kind' | 'label'> &
  Pick<InboxSourceState, 'enabled' | 'lastCheckedAt' | 'error'>;

/** The places that each vorl looks through: which there are, and which is due. */
export class Sources {
  readonly #context: InboxContext;
  readonly #onNewSource: () => void;
  readonly #providers: InboxSourceProvider[] = [];
  readonly #listed = new Map<string, InboxSource[]>();
  /** By vorl, the ids of those that the owner wants looked at now. */
  readonly #forced = new Map<string, Set<string>>();
  #lastPollAt: Date | null = null;

  constructor(context: InboxContext, onNewSource: () => void) {
    this.#context = context;
    this.#onNewSource = onNewSource;
  }

  addProvider(provider: InboxSourceProvider): void {
    this.#providers.push(provider);
  }

  /** When a provider fails, the vorl keeps the sources that it had. */
  async refresh(vorlId: string): Promise<void> {
    const { store, log } = this.#context;
    const sources: InboxSource[] = [];
    try {
      for (const provider of this.#providers) sources.push(...(await provider.sourcesFor(vorlId)));
    } catch (error) {
      log.warn("inbox: couldn't list the vorl's accounts", {
        vorlId,
        error: failureText(this.#context, vorlId, error),
      });
      return;
    }
    if (store.getVorl(vorlId)) this.#keep(vorlId, sources);
  }

  views(vorlId: string): SourceView[] {
    return this.#withStates(vorlId).map(({ source: { id, kind }, label, enabled, lastCheckedAt, error }) => ({
      id,
      kind,
      label,
      enabled,
      lastCheckedAt,
      error,
    }));
  }

  setEnabled(vorlId: string, sourceId: string, enabled: boolean): SourceView {
    const view = this.views(vorlId).find(({ id }) => id === sourceId);
    if (!view) throw new InboxError("That isn't one of this vorl's accounts.", 404);
    this.#context.records.setSourceEnabled(vorlId, sourceId, enabled);
    return { ...view, enabled };
  }

  /** Has all that are on polled ahead of everything, unless they just were. Answers how many. */
  force(vorlId: string): number {
    const switchedOn = this.views(vorlId).filter(({ enabled }) => enabled);
    if (switchedOn.length === 0)
      throw new InboxError("There's nothing to look through yet. Connect an email account or WhatsApp.", 409);
    const now = this.#context.clock.now();
    const rested = switchedOn.filter(({ lastCheckedAt }) => !isRecent(JUST_CHECKED_MS, lastCheckedAt, now));
    this.#forced.set(vorlId, new Set([...(this.#forced.get(vorlId) ?? []), ...rested.map(({ id }) => id)]));
    return rested.length;
  }

  /** The one to poll now: a forced one, even in quiet hours, or else the one that is due the longest. */
  next(vorlId: string): InboxSource | undefined {
    const { clock, settings } = this.#context;
    const now = clock.now();
    const switchedOn = this.#withStates(vorlId).filter(({ enabled }) => enabled);
    const forced = switchedOn.find(({ source }) => this.#forced.get(vorlId)?.has(source.id));
    if (forced) return forced.source;
    if (isRecent(POLL_GAP_MS, this.#lastPollAt, now) || settings.inQuietHours(vorlId, now)) return undefined;

    return (
      switchedOn
        .map(({ source, nextPollAt }) => ({
          source,
          wait: (nextPollAt ? Date.parse(nextPollAt) : 0) - now.getTime(),
        }))
        // Further ahead than any poll is ever planned: the clock was set back.
        .filter(({ wait }) => wait <= 0 || wait > LONGEST_BACKOFF_MS)
        .sort((a, b) => a.wait - b.wait)[0]?.source
    );
  }

  /** Whether that name may be somebody else's too. False where it can't be looked up. */
  async isShared(vorlId: string, sourceId: string, name: string): Promise<boolean> {
    await this.refresh(vorlId);
    const source = this.#listed.get(vorlId)?.find(({ id }) => id === sourceId);
    try {
      return (await source?.isShared?.(name)) ?? false;
    } catch (error) {
      this.#context.log.warn("inbox: couldn't look up a name", {
        vorlId,
        error: failureText(this.#context, vorlId, error),
      });
      return false;
    }
  }

  /** A poll of it begins: it is no longer forced, and the others keep their distance. */
  notePoll(vorlId: string, source: InboxSource): void {
    this.#lastPollAt = this.#context.clock.now();
    this.#forced.get(vorlId)?.delete(source.id);
  }

  forget(vorlId: string): void {
    this.#listed.delete(vorlId);
    this.#forced.delete(vorlId);
  }

  #keep(vorlId: string, offered: InboxSource[]): void {
    const { records, clock } = this.#context;
    const sources = offered
      .filter(({ id }, place) => offered.findIndex((other) => other.id === id) === place)
      .slice(0, MAX_SOURCES);
    for (const { id, kind, label: written } of sources) {
      const label = clipInboxText(written, 60) || id;
      if (records.getSource(vorlId, id)?.label === label) continue;
      records.ensureSource(vorlId, { id, kind, label }, clock.now().toISOString());
      this.#onNewSource();
    }
    this.#listed.set(vorlId, sources);
  }

  #withStates(vorlId: string): (InboxSourceState & { source: InboxSource })[] {
    return (this.#listed.get(vorlId) ?? []).flatMap((source) => {
      const state = this.#context.records.getSource(vorlId, source.id);
      return state ? { ...state, source } : [];
    });
  }
}
