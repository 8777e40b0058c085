import type { Database } from '../foundation/storage/database.ts';
import { localDay } from '../foundation/text/local-time.ts';
import type { Playing } from '../foundation/vocabulary/play.ts';
import type { Owner } from '../foundation/vocabulary/records.ts';

type EntryKind = 'daily' | 'chat' | 'streak' | 'task' | 'vorl' | 'spend';

/**
 * An owner's days and sparkles, opened for one moment. A row's id says what it is for, so whatever happens twice,
 * here or on two devices, is still one row.
 */
export class Ledger {
  /** The owner's date. */
  readonly today: string;
  readonly #db: Database;
  readonly #owner: Owner;
  readonly #now: string;

  constructor(db: Database, owner: Owner, now: Date) {
    this.#db = db;
    this.#owner = owner;
    this.#now = now.toISOString();
    this.today = localDay(now, owner.timezone);
  }

  sparkles(): Playing['sparkles'] {
    const sums = this.#db.get<{ earned: number; spent: number; today: number }>(
      `SELECT total(max(amount, 0)) AS earned, total(max(-amount, 0)) AS spent,
         total(max(amount, 0)) FILTER (WHERE day = ?) AS today
       FROM sparkles WHERE owner_id = ?`,
      this.today,
      this.#owner.id,
    );
    const { earned = 0, spent = 0, today = 0 } = sums ?? {};
    return { earned, spent, balance: earned - spent, today };
  }

  /** Answers what it gave: nothing when this was awarded before. */
  award(kind: EntryKind, key: string, amount: number, ref: string | null = null): number {
    const id = `spark:${this.#owner.id}:${key}`;
    if (this.#has(id)) return 0;
    this.#enter(id, kind, amount, ref);
    return amount;
  }

  spend(amount: number, reference: string): 'paid' | 'paid before' | 'short' {
    const id = `spend:${this.#owner.id}:${reference}`;
    if (this.#has(id)) return 'paid before';
    if (this.sparkles().balance < amount) return 'short';
    this.#enter(id, 'spend', -amount, reference);
    return 'paid';
  }

  /** The dates on which the owner wrote. */
  days(): string[] {
    return this.#db
      .all<{ day: string }>('SELECT day FROM activity_days WHERE owner_id = ?', this.#owner.id)
      .map(({ day }) => day);
  }

  /** Counts one more message today, and answers how many those are now. */
  countMessage(): number {
    const before = this.#db.get<{ messages: number }>(
      'SELECT messages FROM activity_days WHERE id = ?',
      this.#dayId(this.today),
    );
    const messages = (before?.messages ?? 0) + 1;
    this.#raiseDay(this.today, messages);
    return messages;
  }

  /** Enters the days on which the owner wrote while nobody counted. */
  countEarlierDays(): void {
    // Everywhere a day begins on a quarter of an hour, so no quarter lies in two days.
    const quarters = this.#db.all<{ quarter: number; messages: number }>(
      `SELECT unixepoch(created_at) / 900 AS quarter, count(*) AS messages FROM messages
       WHERE vorl_id IN (SELECT id FROM vorls WHERE owner_id = ?)
         AND role = 'owner' AND kind <> 'call' AND channel NOT GLOB 'call:*'
       GROUP BY quarter HAVING quarter IS NOT NULL`,
      this.#owner.id,
    );
    const days = new Map<string, number>();
    for (const { quarter, messages } of quarters) {
      const day = localDay(new Date(quarter * 900_000), this.#owner.timezone);
      days.set(day, (days.get(day) ?? 0) + messages);
    }
    for (const [day, messages] of days) if (day <= this.today) this.#raiseDay(day, messages);
  }

  #dayId(day: string): string {
    return `day:${this.#owner.id}:${day}`;
  }

  #raiseDay(day: string, messages: number): void {
    this.#db.run(
      `INSERT INTO activity_days (id, owner_id, day, messages, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET messages = excluded.messages, updated_at = excluded.updated_at
       WHERE excluded.messages > messages`,
      this.#dayId(day),
      this.#owner.id,
      day,
      messages,
      this.#now,
      this.#now,
    );
  }

  #has(id: string): boolean {
    return this.#db.get('SELECT 1 FROM sparkles WHERE id = ?', id) !== undefined;
  }

  #enter(id: string, kind: EntryKind, amount: number, ref: string | null): void {
    this.#db.run(
      'INSERT INTO sparkles (id, owner_id, kind, amount, ref, day, created_at) VALUES (?, ?, ?, ?, ?, ?, ?)',
      id,
      this.#owner.id,
      kind,
      amount,
      ref,
      this.today,
      this.#now,
    );
  }
}
