/*
 * Decides when a habit is worth an offer and carries an accepted one through to its result. A
 * decided approval may lead to a rule offer through considerRule, and offerPlaybooks goes over the
 * vorls looking for a finished project worth remembering; both end in opening a card. After a yes,
 * accepted adds a rule right away, but a playbook waits as an accepted row until nextToWrite picks
 * it and write finishes it. Progress lives in the offer rows and not in this object, so waiting
 * playbooks and tries don't depend on it staying alive.
 */
import { oneLineCut } from '../../brains/memory/lesson-text.ts';
import { stemSimilarity } from '../../brains/memory/text-search.ts';
import { DAY_MS, isRecent } from '../../foundation/clock.ts';
import type { Approval, Message } from '../../foundation/vocabulary/records.ts';
import { matchRule } from '../../tools/policy/decide.ts';
import { takesStandingYes } from '../../tools/policy/tables.ts';
import type { Rules } from '../work/rules.ts';
import type { LearningContext } from './context.ts';
import { type Offer, OfferCards, type OfferCardsOptions } from './offer-cards.ts';
import { isDecided, isThumbs, type LearningSignal, type Outcome, type OutcomeService } from './outcomes.ts';
import { MAX_PLAYBOOKS, PLAYBOOKS_TITLE, type PlaybookService } from './playbooks.ts';
import { learningEnabled } from './switch.ts';

/** Nothing that sends, deletes or spends is ever offered a standing rule. */
const SUGGESTABLE_EFFECT = 'modify';
/**
 * After an earlier offer, only approvals newer than its last moment count towards these.
 */
const APPROVALS_BEFORE_ASKING = 3;
/**
 * Bounds rule offers: a dismissed first offer may come back as ask 2, and a dismissed second one
 * may not.
 */
const MOST_ASKS = 2;
/**
 * Counted from the answer to the last rule offer, or from the asking if it has no answer.
 */
const NO_NAG_MS = 30 * DAY_MS;
const PLAYBOOK_MIN_STEPS = 5;
/**
 * The first failed attempt leaves the offer waiting with tries at 1; the second makes 2 and gives
 * it up.
 */
const MOST_TRIES = 2;

const NOT_FOUND = "I couldn't find how I did that one any more.";

export interface OfferOptions extends LearningContext, OfferCardsOptions {
  outcomes: OutcomeService;
  playbooks: PlaybookService;
  rules: Rules;
}

/** A playbook that the owner wants, and what it is written from. */
export interface ToWrite {
  /**
   * Holds the tries as they were before this attempt; write adds one to them.
   */
  offer: Offer;
  digest: string;
}

/** Offers to stop asking about a tool, or to remember how a project was done. One card at a time, and it doesn't nag. */
export class OfferService {
  readonly cards: OfferCards;
  readonly #needs: OfferOptions;

  constructor(options: OfferOptions) {
    this.#needs = options;
    this.cards = new OfferCards(options);
  }

  /**
   * Goes from the approval itself to switches, rules and open cards, and reads the history last,
   * so most calls can end before that query.
   */
  considerRule({ vorlId, kind, status, tool, app, effect }: Approval): void {
    const { store } = this.#needs;
    if (
      kind !== 'ask' ||
      status !== 'approved' ||
      effect !== SUGGESTABLE_EFFECT ||
      !takesStandingYes(tool, effect)
    )
      return;
    // A matching rule rules out the offer whatever its level, so one that the owner set to
    // something stricter isn't argued with.
    if (!learningEnabled(store, vorlId) || this.#hasRule(vorlId, tool, app) || this.cards.hasOpenCard(vorlId))
      return;

    // Reads approvals of every status, since a single denial has to be seen as well as the yeses.
    const asked = store.db.all<Pick<Approval, 'status' | 'effect' | 'kind' | 'source' | 'decidedAt'>>(
      'SELECT status, effect, kind, source, decided_at AS decidedAt FROM approvals WHERE vorl_id = ? AND tool = ? AND app = ?',
      vorlId,
      tool,
      app,
    );
    // One denial, at any time, or one use with another effect ends it: ten yeses and one no lead
    // to no offer.
    if (asked.some(({ status, effect }) => status === 'denied' || effect !== SUGGESTABLE_EFFECT)) return;
    const key = `${tool}|${app}`;
    const earlier = this.cards.find(vorlId, 'rule', key);
    // An earlier offer that is open, done or failed blocks a new one; only a dismissed one can be
    // made again.
    if (earlier && !this.#mayAskAgain(earlier)) return;
    // What was read can lead to any number of harmless cards.
    const approved = asked.filter(
      ({ status, kind, source }) => status === 'approved' && kind === 'ask' && source !== 'read',
    );
    // After a dismissal the count starts afresh, so the three old approvals that led to the first
    // offer can't lead to the second.
    const since = earlier ? lastMomentOf(earlier) : '';
    if (approved.filter(({ decidedAt }) => (decidedAt ?? '') > since).length < APPROVALS_BEFORE_ASKING)
      return;

    const label = ruleToolLabel(tool, app);
    // The text names the total and not just the fresh ones: three approvals before a dismissal and
    // three after it read as 6 times.
    this.cards.open(
      { vorlId, kind: 'rule', key, asks: (earlier?.asks ?? 0) + 1 },
      `You've said yes to ${label} ${approved.length} times and never no. Want me to just go ahead with that from now on? You can undo it any time in Rules.`,
      {
        title: `Always allow ${label}?`,
        tool,
        app,
        acceptLabel: 'Yes, always',
        doneLabel: 'Rule added ✓ You can change it in Rules.',
      },
    );
  }

  /**
   * Opens at most one card for each vorl in a run, because it takes a single outcome from
   * #worthAPlaybook.
   */
  offerPlaybooks(now: Date): void {
    for (const { id: vorlId } of this.#needs.store.listVorls()) {
      const outcome = this.#mayOfferPlaybook(vorlId, now) && this.#worthAPlaybook(vorlId, now);
      if (!outcome) continue;
      // Asks is fixed at 1, since a project that already has an offer is never picked again.
      this.cards.open(
        { vorlId, kind: 'playbook', key: outcome.taskId, asks: 1 },
        `That one went well. Want me to remember how I did “${oneLineCut(outcome.title, 60)}”, so I can do it the same way next time?`,
        {
          title: 'Remember how I did this?',
          taskId: outcome.taskId,
          acceptLabel: 'Yes, remember it',
          doneLabel: "Okay. I'll write it up when things are quiet.",
        },
      );
    }
  }

  /** A rule holds at once; a playbook is written when the owner is away. */
  accepted(card: Message<'suggestion'>): void {
    const { store, rules } = this.#needs;
    const { vorlId, data } = card;
    const [tool, app] = [String(data.tool ?? ''), String(data.app ?? '')];
    // The rule and the answer are stored together, so an offer can't be marked done while its rule
    // is missing. The check for a rule is repeated here because one may have been added while the
    // card stood open.
    store.transaction(() => {
      if (data.learn === 'rule' && tool && app && !this.#hasRule(vorlId, tool, app))
        rules.add(vorlId, {
          tool,
          app,
          effect: SUGGESTABLE_EFFECT,
          level: 'auto',
          note: 'Allowed from a suggestion',
        });
      this.cards.answered(card, 'accepted');
    });
  }

  /** One that can never be written is given up here, so that its card promises nothing. */
  nextToWrite(): ToWrite | null {
    const { store, playbooks } = this.#needs;
    for (const offer of this.cards.inState('accepted')) {
      // Skipped, not failed: the offer keeps waiting until the vorl is active and learning is on
      // again.
      if (!this.#learns(offer.vorlId)) continue;
      const task = store.getTask(offer.key);
      // The project must still exist, belong to the same vorl and be completed, and must yield a
      // digest.
      const digest = task?.vorlId === offer.vorlId && task.status === 'completed' && playbooks.digest(task);
      if (digest) return { offer, digest };
      // The loop goes on after giving one up, so a single call can fail several offers before it
      // returns one to write.
      this.cards.finish(offer, 'failed', NOT_FOUND);
    }
    return null;
  }

  async write({ offer, digest }: ToWrite, signal: AbortSignal): Promise<void> {
    const written = await this.#needs.playbooks.write(offer.vorlId, digest, signal);
    // An interrupted attempt saves nothing, so it costs no try and the offer stays accepted.
    if (written.status === 'aborted') return;
    // Traced with a limit of 2: an offer at 0 goes to 1, is saved and comes up again in
    // nextToWrite; at 1 it goes to 2 and fails. A full list fails at once, since trying again
    // wouldn't make room.
    const tried = { ...offer, tries: offer.tries + 1 };
    if (written.status === 'saved')
      this.cards.finish(offer, 'done', `Saved to ${PLAYBOOKS_TITLE} as “${written.name}” ✓`);
    else if (written.status === 'full')
      this.cards.finish(
        offer,
        'failed',
        `You already have ${MAX_PLAYBOOKS} playbooks. Remove one in Apps to make room.`,
      );
    else if (tried.tries < MOST_TRIES) this.cards.save(tried);
    else this.cards.finish(tried, 'failed', "I couldn't write that one up this time.");
  }

  /** Gives up the playbooks that were still to be written. */
  forget(vorlId: string): void {
    // inState covers all vorls, so the others have to be filtered out here.
    for (const offer of this.cards.inState('accepted'))
      if (offer.vorlId === vorlId) this.cards.finish(offer, 'failed', NOT_FOUND);
  }

  #learns(vorlId: string): boolean {
    const { store } = this.#needs;
    return store.getVorl(vorlId)?.status === 'active' && learningEnabled(store, vorlId);
  }

  /**
   * Only matches for the one effect that can be offered count; a rule for another effect doesn't
   * stand in the way.
   */
  #hasRule(vorlId: string, tool: string, app: string): boolean {
    return matchRule(this.#needs.store.listRules(vorlId), tool, app, SUGGESTABLE_EFFECT) !== null;
  }

  /**
   * A first offer dismissed on day 0 may be repeated after day 30, as asks is 1 and below the
   * limit. Once the repeat is dismissed asks is 2, and the answer stays no.
   */
  #mayAskAgain(offer: Offer): boolean {
    const wouldNag = isRecent(NO_NAG_MS, lastMomentOf(offer), this.#needs.clock.now());
    return offer.state === 'dismissed' && offer.asks < MOST_ASKS && !wouldNag;
  }

  /** Once a day at most, and not for a week after two were turned down. */
  #mayOfferPlaybook(vorlId: string, now: Date): boolean {
    const hasRoom = this.#needs.playbooks.list(vorlId).length < MAX_PLAYBOOKS;
    if (!this.#learns(vorlId) || !hasRoom || this.cards.hasOpenCard(vorlId)) return false;
    // Newest first, so these are the last two offers, whatever became of them.
    const [last, before] = this.cards.latest(vorlId, 'playbook', 2);
    if (!last) return true;
    // With just one earlier offer, before is undefined and the week's pause can't apply.
    const isTurnedDown = last.state === 'dismissed' && before?.state === 'dismissed';
    // The day runs from when the last card was shown, the week from when it was answered.
    return (
      !isRecent(DAY_MS, last.askedAt, now) && !(isTurnedDown && isRecent(7 * DAY_MS, lastMomentOf(last), now))
    );
  }

  #worthAPlaybook(vorlId: string, now: Date): Outcome | undefined {
    const { outcomes, playbooks } = this.#needs;
    const known = playbooks.list(vorlId).map(({ name, description }) => `${name} ${description}`);
    // Takes the newest that fits, as outcomes come newest first. A project similar by half or more
    // to any known playbook is dropped, so nearly the same one isn't written twice. #wentWell
    // stands last because it queries signals, and find stops at the first success.
    return outcomes
      .outcomes(vorlId, { limit: 30 })
      .filter(
        ({ origin, status, steps }) =>
          origin === 'owner' && status === 'completed' && steps >= PLAYBOOK_MIN_STEPS,
      )
      .filter(
        ({ finishedAt, taskId }) =>
          isRecent(3 * DAY_MS, finishedAt, now) && !this.cards.find(vorlId, 'playbook', taskId),
      )
      .filter(({ title, request }) =>
        known.every((playbook) => stemSimilarity(playbook, `${title} ${request}`) < 0.5),
      )
      .find((outcome) => this.#wentWell(vorlId, outcome, now));
  }

  /** The owner said so, or has been back since and had nothing against it for a day. */
  #wentWell(vorlId: string, { taskId, finishedAt, toolErrors, steps }: Outcome, now: Date): boolean {
    const { store, outcomes } = this.#needs;
    const signals = outcomes.allSignalsFor(taskId);
    // A complaint outweighs any thanks for the same project, so it has to be checked first.
    if (signals.some(isComplaint)) return false;
    // Praise is enough by itself: it needs neither the day's wait nor few errors.
    if (signals.some((signal) => isThumbs(signal, 1) || signal.kind === 'thanks')) return true;
    // Both are ISO times, so comparing them as text tells which came later.
    const wasBack = (store.lastOwnerMessageAt(vorlId) ?? '') > finishedAt;
    // At most a third of the steps may have failed: with 12 steps, 4 errors pass (12 <= 12) and 5
    // don't (15 > 12).
    return wasBack && !isRecent(DAY_MS, finishedAt, now) && toolErrors * 3 <= steps;
  }
}

/**
 * An offer that was never answered counts from when it was asked.
 */
const lastMomentOf = ({ answeredAt, askedAt }: Offer): string => answeredAt ?? askedAt;

/**
 * Asking for the same thing again counts as a complaint too, as does an approval that the owner
 * denied or skipped.
 */
const isComplaint = (signal: LearningSignal): boolean =>
  isThumbs(signal, -1) ||
  ['correction', 'repeat'].includes(signal.kind) ||
  isDecided(signal, 'denied') ||
  isDecided(signal, 'skipped');

/** "tracker__create_issue" of the app Tracker reads “create issue” in Tracker. */
function ruleToolLabel(tool: string, app: string): string {
  // A name without a double underscore is kept whole, since split then gives just one part.
  const own = tool.split('__').at(-1) ?? tool;
  return `“${own.replace(/[_-]+/g, ' ').trim().toLowerCase()}” in ${app}`;
}
