/*
 * Turns what the owner does into sparkles and announces the changes on the event bus. Deeds and
 * spending open a ledger for the current moment; when play is off or the family forbids it there
 * is none, and nothing is counted. Deeds share one earning path, which counts inside a savepoint
 * and logs a failure instead of passing it on. Spending runs in a transaction. Awards and payments
 * are keyed in the ledger, so the same one asked for twice is entered once.
 */
import type { Clock } from '../foundation/clock.ts';
import type { EventBus } from '../foundation/events.ts';
import type { Logger } from '../foundation/logger.ts';
import type { Store } from '../foundation/storage/store.ts';
import { errorMessage } from '../foundation/text/text.ts';
import { isCallChannel } from '../foundation/vocabulary/channels.ts';
import type { PlayView } from '../foundation/vocabulary/play.ts';
import type { Message, Owner, Task, Vorl } from '../foundation/vocabulary/records.ts';
import { Ledger } from './ledger.ts';
import { villageFor } from './levels.ts';
import { STREAK_REWARDS, streakOf } from './streaks.ts';

const SPARKLES_FOR = { daily: 5, chat: 1, task: 10, vorl: 20 };
const MESSAGES_FOR_A_SPARKLE = 5;
/**
 * Reached at 25 messages in a day; later ones earn nothing.
 */
const MOST_CHAT_SPARKLES = 5;

export interface PlayOptions {
  store: Store;
  clock: Clock;
  bus: EventBus;
  log: Logger;
  family: { allows(what: 'play'): boolean };
}

/** What one deed brought. */
interface Gain {
  /**
   * Includes the milestone's sparkles, so the two must not be added up.
   */
  sparkles: number;
  isNewDay?: boolean;
  milestone?: { days: number; sparkles: number };
}

/** Play mode: talking, projects and new vorls earn sparkles, and those grow the village. */
export class PlayService {
  readonly #needs: PlayOptions;

  constructor(options: PlayOptions) {
    this.#needs = options;
  }

  view(): PlayView {
    const ledger = this.#ledgerOf(this.#owner());
    if (!ledger) return { enabled: false, allowed: this.#needs.family.allows('play') };
    const { today } = ledger;
    const sparkles = ledger.sparkles();
    const streak = streakOf(ledger.days(), today);
    return { enabled: true, day: today, streak, sparkles, village: villageFor(sparkles.earned) };
  }

  /** Earlier days join the streak when it is turned on, but earn nothing. */
  setEnabled(on: boolean): PlayView {
    const { store, bus, family } = this.#needs;
    const owner = this.#owner();
    // An unset preference counts as off. Turning play off works even when the family forbids it.
    if (!owner || (on && !family.allows('play')) || on === (owner.prefs.play === true)) return this.view();

    const changed = { ...owner, prefs: { ...owner.prefs, play: on } };
    store.transaction(() => {
      store.updateOwner(changed);
      // Needs the changed record, because the ledger opens only for an owner whose preference is
      // already on. After turning play off there is no ledger, and no days are entered.
      this.#ledgerOf(changed)?.countEarlierDays();
    });
    // Sent after the transaction, so nobody hears of a change that was rolled back.
    bus.emit({ type: 'owner.updated', ownerId: owner.id, what: 'play' });
    return this.view();
  }

  onOwnerMessage({ vorlId, channel }: Message): void {
    if (!isCallChannel(channel)) this.#earn(vorlId, gainOfMessage);
  }

  onTaskCompleted({ id, vorlId }: Task): void {
    this.#earn(vorlId, (ledger) => ({ sparkles: ledger.award('task', `task:${id}`, SPARKLES_FOR.task, id) }));
  }

  onVorlCreated({ id }: Vorl): void {
    this.#earn(id, (ledger) => ({ sparkles: ledger.award('vorl', `vorl:${id}`, SPARKLES_FOR.vorl, id) }));
  }

  /** True when it is paid, now or before under the same reference. */
  spend(amount: number, reference: string): boolean {
    const { store, bus } = this.#needs;
    const ledger = this.#ledgerOf(this.#owner());
    // The ledger enters the negated amount, so a negative one would add sparkles. An empty
    // reference would give unrelated payments the same row id.
    if (!ledger || !Number.isInteger(amount) || amount <= 0 || !reference) return false;

    // The balance check and the entry belong together, so that one balance isn't spent twice.
    const outcome = store.transaction(() => ledger.spend(amount, reference));
    if (outcome === 'paid') {
      // Spending lowers the balance but not what was earned, so the level stays.
      const { level } = villageFor(ledger.sparkles().earned);
      bus.emit({ type: 'play.updated', what: 'sparkles', sparkles: -amount, level });
    }
    return outcome !== 'short';
  }

  /** A game must never be why a message or a project fails. */
  #earn(chatId: string, count: (ledger: Ledger) => Gain): void {
    const { store, log } = this.#needs;
    try {
      const vorl = store.getVorl(chatId);
      const ledger = this.#ledgerOf(vorl ? store.getOwner(vorl.ownerId) : this.#owner());
      if (!ledger) return;
      // Counting a message can write several rows; if one fails, the savepoint takes back the
      // others too.
      const gain = store.db.savepoint(() => count(ledger));
      if (gain.sparkles > 0 || gain.isNewDay) this.#announce(gain, ledger.sparkles().earned);
    } catch (error) {
      log.warn("play mode couldn't count that", { error: errorMessage(error) });
    }
  }

  #announce({ sparkles, milestone }: Gain, earned: number): void {
    const { bus } = this.#needs;
    const { level, buildings } = villageFor(earned);
    bus.emit({ type: 'play.updated', what: 'sparkles', sparkles, level });
    if (milestone) bus.emit({ type: 'play.updated', what: 'streak', ...milestone, level });
    const building = buildings.at(-1);
    // The total already holds this gain, so taking it off gives the level before. With 25 earned
    // after a gain of 15, the village goes from level 1 at 10 to level 2. A gain that passes
    // several levels names only the last building.
    if (building && level > villageFor(earned - sparkles).level)
      bus.emit({ type: 'play.updated', what: 'level', level, building });
  }

  #owner(): Owner | null {
    return this.#needs.store.listOwners()[0] ?? null;
  }

  /** Null unless the owner plays. */
  #ledgerOf(owner: Owner | null): Ledger | null {
    const { store, clock, family } = this.#needs;
    return owner?.prefs.play === true && family.allows('play')
      ? new Ledger(store.db, owner, clock.now())
      : null;
  }
}

function gainOfMessage(ledger: Ledger): Gain {
  const { today } = ledger;
  // Comes before the streak is read, because this enters today among the ledger's days.
  const messages = ledger.countMessage();
  let sparkles = ledger.award('daily', `${today}:daily`, SPARKLES_FOR.daily);
  // Message 10 gives 2, the second chat sparkle; message 7 gives 1.4 and earns none; message 30
  // gives 6, above the limit.
  const nth = messages / MESSAGES_FOR_A_SPARKLE;
  if (Number.isInteger(nth) && nth <= MOST_CHAT_SPARKLES)
    sparkles += ledger.award('chat', `${today}:chat:${nth}`, SPARKLES_FOR.chat, `${nth}`);
  // Only the first message of a day can lengthen the streak.
  if (messages > 1) return { sparkles };

  const days = streakOf(ledger.days(), today).current;
  const reward = STREAK_REWARDS[days];
  // The key holds the length but no date, so each length pays once per owner, even when a later
  // streak reaches it again.
  if (!reward || !ledger.award('streak', `streak:${days}`, reward, `${days}`))
    return { sparkles, isNewDay: true };
  return { sparkles: sparkles + reward, isNewDay: true, milestone: { days, sparkles: reward } };
}
