import { InboxStore } from '../../channels/inbox/inbox-store.ts';
import { DAY_MS } from '../../foundation/clock.ts';
import { collapseSpaces, firstChars } from '../../foundation/text/text.ts';
import { cleanerFor, type LearningContext } from './context.ts';
import { learningEnabled } from './switch.ts';

const NEUTRAL_IMPORTANCE = 0.5;
const HALF_LIFE_MS = 60 * DAY_MS;
/** How far one decision moves a score towards "matters" or "doesn't". */
const STEP = 0.3;
const MOST_SENDERS = 400;

/** What the owner decided about somebody's message. */
export interface SenderSignal {
  /** Only "importance" is learned from. */
  kind: string;
  /** The sender. */
  subject: string;
  important: boolean;
  /** Why, in words. */
  note?: string;
}

export interface SenderView {
  address: string;
  important: boolean;
  /** How many decisions it rests on. */
  seen: number;
  note: string | null;
  updatedAt: string;
}

type KeptSender = Omit<SenderView, 'important'> & { score: number };

const SENDERS = `SELECT address, score, signals AS seen, note, updated_at AS updatedAt
  FROM sender_importance WHERE vorl_id = ?`;

/** How much each sender of mail or chat messages matters to the owner. Without news it fades. */
export class SenderScores {
  readonly #needs: LearningContext;

  constructor(options: LearningContext) {
    this.#needs = options;
  }

  record(vorlId: string, { kind, subject, important, note = '' }: SenderSignal): void {
    const { store, clock } = this.#needs;
    const address = senderKey(subject);
    if (kind !== 'importance' || !address || !learningEnabled(store, vorlId)) return;

    const known = store.db.get<KeptSender>(`${SENDERS} AND address = ?`, vorlId, address);
    const score = known ? decayedImportance(known, clock.now()) : NEUTRAL_IMPORTANCE;
    store.db.run(
      `INSERT OR REPLACE INTO sender_importance (vorl_id, address, score, signals, note, updated_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      vorlId,
      address,
      score + (Number(important) - score) * STEP,
      (known?.seen ?? 0) + 1,
      cleanerFor(this.#needs, vorlId)(note, 160) || (known?.note ?? null),
      clock.now().toISOString(),
    );
    store.db.run(
      `DELETE FROM sender_importance WHERE rowid IN
       (SELECT rowid FROM sender_importance WHERE vorl_id = ? ORDER BY updated_at DESC, address LIMIT -1 OFFSET ?)`,
      vorlId,
      MOST_SENDERS,
    );
  }

  /** Those that clearly matter or clearly don't, the clearest first. */
  list(vorlId: string, limit = 60): SenderView[] {
    const { store, clock } = this.#needs;
    const now = clock.now();
    return store.db
      .all<KeptSender>(`${SENDERS} ORDER BY updated_at DESC, address`, vorlId)
      .map((sender) => ({ ...sender, lean: decayedImportance(sender, now) - NEUTRAL_IMPORTANCE }))
      .filter(({ lean }) => Math.abs(lean) >= 0.05)
      .sort((a, b) => Math.abs(b.lean) - Math.abs(a.lean))
      .slice(0, limit)
      .map(({ lean, score, ...sender }) => ({ ...sender, important: lean > 0 }));
  }

  /** Here and in the inbox, which judges by what it saw too. False when nothing was known of them. */
  forget(vorlId: string, sender: string): boolean {
    const { store } = this.#needs;
    const address = senderKey(sender);
    if (!store.db.get(`${SENDERS} AND address = ?`, vorlId, address)) return false;
    store.transaction(() => {
      store.db.run('DELETE FROM sender_importance WHERE vorl_id = ? AND address = ?', vorlId, address);
      new InboxStore(store.db).forgetSenders(vorlId, address);
    });
    return true;
  }

  clear(vorlId: string): void {
    const { db } = this.#needs.store;
    db.run('DELETE FROM sender_importance WHERE vorl_id = ?', vorlId);
    new InboxStore(db).forgetSenders(vorlId);
  }
}

/** The address in "Ana <ana@x.test>", or else the name, in one spelling. */
export function senderKey(text: string): string {
  const isAddress = (run: string) => run.includes('@');
  const bracketed = text.match(/(?<=<)[^\s<>]+(?=>)/g)?.find(isAddress);
  const address = bracketed ?? text.split(/[\s<>"',;]+/).find(isAddress) ?? text;
  return firstChars(collapseSpaces(address.toLowerCase()), 120);
}

function decayedImportance({ score, updatedAt }: KeptSender, now: Date): number {
  const ageMs = Math.max(0, now.getTime() - Date.parse(updatedAt));
  return NEUTRAL_IMPORTANCE + (score - NEUTRAL_IMPORTANCE) * 0.5 ** (ageMs / HALF_LIFE_MS);
}
