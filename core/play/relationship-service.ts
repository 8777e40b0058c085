import type { Clock } from '../foundation/clock.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS, timeAfter } from '../foundation/clock.ts';
import { sha256Hex } from '../foundation/crypto.ts';
import type { Store } from '../foundation/storage/store.ts';
import { dayNumber, inQuietHours, localDay, zoneClock } from '../foundation/text/local-time.ts';
import type { RelationshipView } from '../foundation/vocabulary/play.ts';
import type { Vorl } from '../foundation/vocabulary/records.ts';

const MOST_CHECKINS_A_WEEK = 3;
const RETRY_AFTER_MS = 30 * 60_000;
/** The wait before a vorl's next check-in, by how many of its own went unanswered. After three it gives up. */
const CHECKIN_SPACING = [0, 3 * DAY_MS, 7 * DAY_MS];

const SEEN_KEY = 'presence.seenAt';
const TRIED_KEY = 'checkin.triedAt';

/** What the owner wrote to a vorl; what was said on calls doesn't count. */
const WRITTEN_TO = `SELECT created_at AS at FROM messages
  WHERE vorl_id = ? AND role = 'owner' AND channel NOT GLOB 'call:*'`;

export interface RelationshipOptions {
  store: Store;
  clock: Clock;
  family: { allows(what: 'checkIns'): boolean; quietNow(): boolean };
}

export interface CheckInDue {
  vorl: Vorl;
  awayMs: number;
  /** The same on every device, so that of two check-ins written at once one remains. */
  messageId: string;
}

interface CheckIn {
  id: string;
  at: string;
}

/** When the owner was last here, who checks in on them, and how long they have known a vorl. */
export class RelationshipService {
  readonly #needs: RelationshipOptions;

  constructor(options: RelationshipOptions) {
    this.#needs = options;
  }

  /** The owner is looking at Kelvo now. */
  seen(): void {
    this.#needs.store.setKv(SEEN_KEY, this.#needs.clock.now().toISOString());
  }

  /** When the owner last wrote or looked. */
  lastActiveAt(): string | null {
    const { store } = this.#needs;
    return [store.lastOwnerMessageAt(), store.getKv(SEEN_KEY)].filter(Boolean).sort().at(-1) ?? null;
  }

  /** One check-in for each absence of a day or more, by the vorl that the owner wrote to last. */
  due(): CheckInDue | null {
    const { store, family } = this.#needs;
    if (!family.allows('checkIns') || family.quietNow()) return null;
    const vorls = store.listVorls();
    const candidates = vorls.filter(({ status, proactive }) => status === 'active' && proactive.checkIns);
    const [firstMade] = candidates.map(({ createdAt }) => createdAt).sort();
    if (!firstMade) return null;

    const lastActive = this.lastActiveAt() ?? firstMade;
    const awayMs = this.#since(lastActive);
    if (awayMs < DAY_MS) return null;

    const checkIns = vorls.flatMap(({ id }) => this.#newestCheckIns(id)).sort(newestFirst);
    const [newest] = checkIns;
    if (newest && newest.at > lastActive) return null;
    if (checkIns.filter(({ at }) => this.#since(at) <= 7 * DAY_MS).length >= MOST_CHECKINS_A_WEEK)
      return null;
    const triedAt = store.getKv(TRIED_KEY);
    if (triedAt && this.#since(triedAt) < RETRY_AFTER_MS) return null;

    const vorl = candidates
      .map((vorl) => ({ vorl, at: store.lastOwnerMessageAt(vorl.id) ?? vorl.createdAt }))
      .sort(newestFirst)
      .find(({ vorl, at }) => this.#mayWrite(vorl, at))?.vorl;
    if (!vorl) return null;
    const messageId = `msg_${sha256Hex(`checkin|${newest?.id ?? vorl.ownerId}`).slice(0, 21)}`;
    return { vorl, awayMs, messageId };
  }

  /** What the vorl is told to write its check-in from. */
  brief(awayMs: number, short: boolean): string {
    const days = Math.floor(awayMs / DAY_MS);
    const away = `They haven't been here for ${days >= 2 ? `${days} days` : 'a day'}.`;
    if (short)
      return `${away} Check in on them, as a friend would: one or two short, warm sentences. One question at most. No projects, no lists.`;
    return [
      `${away} Check in on them, as a friend would.`,
      '- One or two short sentences, in your own voice.',
      '- If your notes or the chat mention something they were working on or looking forward to, ask about it lightly; otherwise just ask how they are.',
      "- At most one question. Don't start projects, don't list what you could do, and don't say that this is automatic or scheduled.",
    ].join('\n');
  }

  /** The next try waits a while. */
  couldntCheckIn(): void {
    this.#needs.store.setKv(TRIED_KEY, this.#needs.clock.now().toISOString());
  }

  view(vorl: Vorl): RelationshipView {
    const { store, clock, family } = this.#needs;
    const zone = this.#timeZone();
    const dayOf = (time: Date | string) => dayNumber(localDay(new Date(time), zone));
    const last = store.db.get<{ at: string }>(`${WRITTEN_TO} ORDER BY created_at DESC LIMIT 1`, vorl.id);
    return {
      since: vorl.createdAt,
      daysTogether: Math.max(1, dayOf(clock.now()) - dayOf(vorl.createdAt) + 1),
      daysTalked: this.#daysTalked(vorl.id, zone),
      lastTalkedAt: last?.at ?? null,
      checkIns: vorl.proactive.checkIns === true && family.allows('checkIns'),
    };
  }

  /** Looks into each day once, however much was said on it. */
  #daysTalked(vorlId: string, zone: string): number {
    const days = new Set<string>();
    const nextFrom = (time: string) =>
      this.#needs.store.db.get<{ at: string }>(
        `${WRITTEN_TO} AND created_at >= ? ORDER BY created_at LIMIT 1`,
        vorlId,
        time,
      )?.at;
    for (let at = nextFrom(''); at; at = nextFrom(earliestNextDay(at, zone))) {
      days.add(localDay(new Date(at), zone));
    }
    return days.size;
  }

  #mayWrite(vorl: Vorl, writtenToAt: string): boolean {
    if (inQuietHours(this.#needs.clock.now(), this.#timeZone(), vorl.proactive.quietHours)) return false;
    const unanswered = this.#newestCheckIns(vorl.id).filter(({ at }) => at > writtenToAt);
    const [last] = unanswered;
    return !last || this.#since(last.at) >= (CHECKIN_SPACING[unanswered.length] ?? Number.POSITIVE_INFINITY);
  }

  /** No rule looks further back than three. */
  #newestCheckIns(vorlId: string): CheckIn[] {
    // Only with "kind <> 'text'" spelled out does SQLite use the index of the cards.
    return this.#needs.store.db.all<CheckIn>(
      `SELECT id, created_at AS at FROM messages WHERE vorl_id = ? AND kind = 'checkin' AND kind <> 'text'
       ORDER BY created_at DESC LIMIT 3`,
      vorlId,
    );
  }

  #since(time: string): number {
    return this.#needs.clock.now().getTime() - Date.parse(time);
  }

  #timeZone(): string {
    return this.#needs.store.listOwners()[0]?.timezone ?? 'UTC';
  }
}

/** No later than the next day begins there, and rarely before. */
function earliestNextDay(time: string, zone: string): string {
  const [hour = 0, minute = 0] = zoneClock(new Date(time), zone).split(':').map(Number);
  const untilMidnight = DAY_MS - hour * HOUR_MS - minute * MINUTE_MS;
  const midnight = timeAfter(`${time.slice(0, 16)}Z`, untilMidnight);
  if (zoneClock(new Date(midnight), zone) === '00:00') return midnight;
  // The clocks change before it. A day may be an hour short, and each begins on a quarter of an hour.
  const quarter = 15 * MINUTE_MS;
  const untilQuarter = quarter - (Date.parse(time) % quarter);
  return timeAfter(time, Math.max(untilMidnight - HOUR_MS - MINUTE_MS, untilQuarter));
}

const newestFirst = (one: { at: string }, other: { at: string }) => Date.parse(other.at) - Date.parse(one.at);
