import { DAY_MS, HOUR_MS, isRecent, MINUTE_MS, timeAfter } from '../../foundation/clock.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { hourIn, localDay } from '../../foundation/text/local-time.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { FlagCardData, FlagCardEntry } from '../../foundation/vocabulary/cards/flag-card.ts';
import { digestText } from '../../foundation/vocabulary/inbox-words.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { namedWithAddress } from '../mail/addresses.ts';
import type { InboxContext } from './inbox-context.ts';
import { URGENT_ONLY_NOTE } from './inbox-settings.ts';
import { DEFAULT_SENDER_SCORE, type InboxRecord } from './inbox-types.ts';

/** What is urgent passes these two. */
const MAX_FLAGS_PER_HOUR = 4;
const MIN_FLAG_GAP_MS = 10 * MINUTE_MS;
/** Nothing passes this one. Cards for strangers count neither against whom the owner knows nor against who wrote long ago. */
const MAX_FLAGS_PER_DAY = 12;
const LONG_AGO_MS = 7 * DAY_MS;

const MAX_ITEMS_PER_FLAG = 5;
const MAX_LISTED_AS_SKIPPED = 40;
/** A little longer than a message is kept. */
const CARDS_CHANGE_FOR_MS = 31 * DAY_MS;

export type CardWriter = Pick<Writing, 'postMessage' | 'mergeMessageData'>;

/** What the inbox says in the chat: the cards, never too many of them, and the daily summary. */
export class FlagCards {
  readonly #context: InboxContext;
  readonly #writing: CardWriter;

  constructor(context: InboxContext, writing: CardWriter) {
    this.#context = context;
    this.#writing = writing;
  }

  /** Posts the next card, if something waits for one and the limits allow it. */
  sendFlags(vorlId: string, now: Date): void {
    const { records, settings } = this.#context;
    const threshold = settings.threshold(vorlId);
    const pending = records.pendingFlags(vorlId);
    // They were let in before the owner asked for less.
    for (const item of pending.filter(({ importance }) => importance < threshold))
      records.updateItem(item, { status: 'skipped', reason: URGENT_ONLY_NOTE });

    const items = pending.filter(({ importance }) => importance >= threshold);
    if (items.length === 0) return;
    const cards = records.recentFlags(vorlId, timeAfter(now, -DAY_MS));
    const allowed = [0, 1, 2].flatMap((distance) =>
      allowedAfter(
        cards.filter((card) => this.#itemsOn(card).some((item) => this.#distanceOf(item, now) <= distance)),
        items.filter((item) => this.#distanceOf(item, now) === distance),
        now,
      ),
    );
    const [first, ...more] = allowed.slice(0, MAX_ITEMS_PER_FLAG);
    const waiting = items.length - 1 - more.length;
    if (first) this.postFlag([first, ...more], waiting > 0 ? { waiting } : {});
  }

  postFlag(
    items: [InboxRecord, ...InboxRecord[]],
    also: Pick<FlagCardData, 'waiting' | 'requested'>,
  ): Message {
    const { store, records } = this.#context;
    const { line, ...first } = toFlagEntry(items[0]);
    const text = flagText(line, items.length, also.waiting);
    return store.transaction(() => {
      const card = this.#post(items[0].vorlId, text, { ...first, items: items.map(toFlagEntry), ...also });
      for (const item of items) records.updateItem(item, { status: 'flagged', flagMessageId: card.id });
      return card;
    });
  }

  /** Once a day, from the hour that the owner chose. A day with nothing to tell is spent all the same. */
  sendDigest(vorlId: string, now: Date): void {
    const { store, records, settings } = this.#context;
    const { digestHour } = settings.of(vorlId);
    if (digestHour === null) return;
    const zone = settings.timeZone(vorlId);
    const day = localDay(now, zone);
    if (hourIn(now, zone) < digestHour || day === records.digestDay(vorlId)) return;

    store.transaction(() => {
      records.setDigestDay(vorlId, day);
      const items = records.uncounted(vorlId);
      if (items.length === 0) return;
      const others = items.filter(({ status }) => status !== 'flagged');
      const digest = {
        day,
        looked: items.length,
        flagged: items.length - others.length,
        skipped: others.length,
      };
      const skipped = others.slice(0, MAX_LISTED_AS_SKIPPED).map((item) => ({
        itemId: item.id,
        // Anybody can call themselves "Mum".
        from: namedWithAddress(item.fromName, this.#distanceOf(item, now) === 0 ? null : item.fromAddress),
        fromAddress: item.fromAddress,
        subject: item.subject,
      }));
      this.#post(vorlId, digestText(digest), { items: [], digest, skipped });
      for (const item of items) records.updateItem(item, { digested: day });
    });
  }

  /** Shows what the owner chose wherever a card has the message in that list. */
  updateEntries(
    { id, vorlId }: InboxRecord,
    change: Partial<FlagCardEntry>,
    list: 'items' | 'skipped' = 'items',
  ): void {
    const { records, clock } = this.#context;
    const isIt = (entry: unknown) => isRecord(entry) && entry.itemId === id;
    for (const card of records.recentFlags(vorlId, timeAfter(clock.now(), -CARDS_CHANGE_FOR_MS))) {
      const entries = card.data[list];
      if (!Array.isArray(entries) || !entries.some(isIt)) continue;
      this.#writing.mergeMessageData(card, {
        [list]: entries.map((entry) => (isIt(entry) ? { ...entry, ...change } : entry)),
      });
    }
  }

  /** 0 for whom the owner has marked, answered or written to, 1 for who wrote long ago, such as a bank, and 2 for strangers. */
  #distanceOf({ vorlId, senderKey }: InboxRecord, now: Date): number {
    const { records } = this.#context;
    const sender = records.getSender(vorlId, senderKey);
    if (sender && (sender.vip || sender.replies > 0 || sender.score > DEFAULT_SENDER_SCORE)) return 0;
    return records.hasWrittenBefore(vorlId, senderKey, timeAfter(now, -LONG_AGO_MS)) ? 1 : 2;
  }

  #itemsOn({ vorlId, data }: Message<'flag'>): InboxRecord[] {
    return (Array.isArray(data.items) ? data.items : []).flatMap(
      (entry) => (isRecord(entry) && this.#context.records.getItem(vorlId, String(entry.itemId))) || [],
    );
  }

  #post(vorlId: string, text: string, data: FlagCardData): Message {
    return this.#writing.postMessage({ vorlId, role: 'vorl', kind: 'flag', text, data });
  }
}

/** Those that may get a card after these. Summaries, and cards that were asked for, don't count. */
function allowedAfter(cards: Message<'flag'>[], items: InboxRecord[], now: Date): InboxRecord[] {
  const counted = cards.filter(({ data }) => !data.digest && data.requested !== true);
  const within = (spanMs: number) =>
    counted.filter(({ createdAt }) => isRecent(spanMs, createdAt, now)).length;
  if (within(DAY_MS) >= MAX_FLAGS_PER_DAY) return [];
  const isFull = within(HOUR_MS) >= MAX_FLAGS_PER_HOUR || within(MIN_FLAG_GAP_MS) > 0;
  return isFull ? items.filter(({ importance }) => importance >= 3) : items;
}

function toFlagEntry(item: InboxRecord): FlagCardEntry {
  const { sourceKind, fromAddress, subject, snippet, reason, action } = item;
  return {
    itemId: item.id,
    source: item.sourceId,
    sourceKind,
    from: item.fromName,
    fromAddress,
    subject,
    snippet,
    importance: Math.max(2, item.importance),
    reason,
    action,
    line: item.oneLine,
  };
}

function flagText(firstLine: string, count: number, waiting = 0): string {
  const text = firstLine + (waiting > 0 ? ` (and ${waiting} more that can wait)` : '');
  return count === 1
    ? truncate(text, 220)
    : truncate(`${count} messages need a look, starting with: ${text}`, 260);
}
