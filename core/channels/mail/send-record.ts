import type { Clock } from '../../foundation/clock.ts';
import { DAY_MS, HOUR_MS } from '../../foundation/clock.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Database } from '../../foundation/storage/database.ts';
import { counted } from '../../foundation/text/text.ts';
import type { MailAccount } from './mail-accounts.ts';
import { MailProblem } from './transport.ts';

/** For each account. */
const LIMITS = [
  { ms: HOUR_MS, limit: 20, name: 'an hour' },
  { ms: DAY_MS, limit: 100, name: 'a day' },
];

/** One that stays "sending" may or may not have gone out. */
export type SendStatus = 'sending' | 'sent';

/** So long it is known whom an account has written to. */
const KEPT_MS = 400 * DAY_MS;
/** So long a mail counts for the limits, and isn't sent again. */
const RECENT_MS = 2 * DAY_MS;

/** Every mail that was sent or may have been. */
export class SendRecord {
  readonly #db: Database;
  readonly #clock: Clock;

  constructor(db: Database, clock: Clock) {
    this.#db = db;
    this.#clock = clock;
  }

  statusOf(callKey: string): SendStatus | undefined {
    return this.#db.get<{ status: SendStatus }>('SELECT status FROM mail_sent WHERE call_key = ?', callKey)
      ?.status;
  }

  /** The keys, among those that begin so, of the sends to any of these people. */
  keysOf(keyStart: string, recipients: string[], status: SendStatus): string[] {
    const sql = `SELECT call_key AS key FROM mail_sent
      WHERE status = ? AND at >= ? AND instr(call_key, ?) = 1 AND EXISTS
        (SELECT value FROM json_each(recipients_json) INTERSECT SELECT value FROM json_each(?))`;
    return this.#db
      .all<{ key: string }>(sql, status, this.#before(RECENT_MS), keyStart, JSON.stringify(recipients))
      .map(({ key }) => key);
  }

  assertCanSend({ id, address }: MailAccount): void {
    const now = this.#clock.now().getTime();
    this.#db.run('DELETE FROM mail_sent WHERE at < ?', this.#before(KEPT_MS));
    const times = this.#db
      .all<{ at: string }>(
        'SELECT at FROM mail_sent WHERE account_id = ? AND at >= ? ORDER BY at',
        id,
        this.#before(RECENT_MS),
      )
      .map(({ at }) => Date.parse(at));

    for (const { ms, limit, name } of LIMITS) {
      const oldest = times.filter((time) => time > now - ms).at(-limit);
      if (oldest === undefined) continue;
      const minutes = Math.max(1, Math.ceil((oldest + ms - now) / 60_000));
      throw new MailProblem(
        `${address} has reached its limit of ${limit} ${name}. That limit keeps a mistake from flooding anyone's inbox. It can send again in about ${counted(minutes, 'minute')}.`,
        'limit',
      );
    }
  }

  begin({ id, vorlId }: MailAccount, callKey: string, recipients: string[]): void {
    this.#db.run(
      `INSERT INTO mail_sent (id, vorl_id, account_id, call_key, status, recipients_json, at)
       VALUES (?, ?, ?, ?, 'sending', ?, ?)`,
      newId('snt'),
      vorlId,
      id,
      callKey,
      JSON.stringify(recipients.toSorted()),
      this.#clock.now().toISOString(),
    );
  }

  sent(callKey: string): void {
    this.#db.run("UPDATE mail_sent SET status = 'sent' WHERE call_key = ?", callKey);
  }

  /** It surely didn't go out, so the call may be tried again. */
  notSent(callKey: string): void {
    this.#db.run('DELETE FROM mail_sent WHERE call_key = ?', callKey);
  }

  /** Whom Kelvo has written to, from which account and when. */
  recipients(): { address: string; accountId: string }[] {
    return this.#db.all(
      `SELECT value AS address, account_id AS accountId FROM mail_sent, json_each(recipients_json)
       WHERE json_valid(recipients_json)`,
    );
  }

  #before(ms: number): string {
    return new Date(this.#clock.now().getTime() - ms).toISOString();
  }

  forget(accountId: string): void {
    this.#db.run('DELETE FROM mail_sent WHERE account_id = ?', accountId);
  }
}
