// What a poll brought is cleaned, judged by the rules, and stored.

import { DAY_MS, timeAfter } from '../../../foundation/clock.ts';
import { newId } from '../../../foundation/identifiers.ts';
import { firstChars } from '../../../foundation/text/text.ts';
import { flagLine } from '../../../foundation/vocabulary/cards/flag-card.ts';
import { namedWithAddress } from '../../mail/addresses.ts';
import type { InboxContext } from '../inbox-context.ts';
import { URGENT_ONLY_NOTE } from '../inbox-settings.ts';
import { addressOf, clipInboxText, inboxSenderKey, senderName } from '../inbox-text.ts';
import {
  type CleanItem,
  DEFAULT_SENDER_FACTS,
  type InboxItem,
  type InboxRecord,
  type InboxSource,
  type Judgement,
} from '../inbox-types.ts';
import { type InboxVerdict, triageMessage } from '../triage/triage-rules.ts';

/**
 * Counts entries in the order the source gave them, before they are sorted by time: what comes
 * after the first thousand is dropped, even if it is newer.
 */
const MOST_READ = 1000;
/**
 * Applied once the newest come first, but before repeats and stored messages are taken out, so
 * those use up places too: if 150 of the newest 200 are stored already, at most 50 are left to
 * judge.
 */
const MOST_JUDGED = 200;

/** A source that is new, or wasn't reached for this long, gets a first look: so far back, and only the few best. */
export const FIRST_LOOK_MS = 2 * DAY_MS;
const FIRST_LOOK_FLAGS = 5;
const FIRST_LOOK_NOTE =
  'I found more than five that matter when I first looked, so this one is saved for later';

/**
 * One `now` serves the whole look: it sets the age limit, replaces dates in the future, and
 * becomes `firstSeenAt`.
 */
export interface Look {
  vorlId: string;
  source: InboxSource;
  firstLook: boolean;
  now: Date;
}

/** Answers how many messages were new. Call it inside a transaction. */
export function admitItems(context: InboxContext, look: Look, entries: InboxItem[]): number {
  const { records } = context;
  // Drawn from the raw entries, those already stored included, so one entry marked `fromKnown`
  // vouches for new messages whose sender key equals its address.
  const known = new Set(entries.map((entry) => entry.fromKnown && addressOf(entry.fromAddress)));
  // All are judged before the first is recorded, so the opens and replies that this batch adds to
  // a sender don't sway verdicts within the same batch.
  const judged = unseenItems(context, look, entries)
    .map((item) => {
      const sender = records.getSender(look.vorlId, item.senderKey) ?? DEFAULT_SENDER_FACTS;
      return { item, verdict: triageMessage({ ...item, kind: look.source.kind }, sender) };
    })
    // The most important first: they get the few places of a first look.
    .sort((a, b) => b.verdict.importance - a.verdict.importance);
  // One by one and in this order, because `placeFor` compares the count of admitted first-look
  // messages with the limit before the next is stored: once five are in, the sixth that matters is
  // skipped. Equals keep their newest-first order, as the sort is stable.
  for (const { item, verdict } of judged) recordItem(context, look, item, verdict, known.has(item.senderKey));
  return judged.length;
}

/** Whether a message of this importance goes on to wait for a card, and if not, why. */
export function placeFor(
  { records, settings }: InboxContext,
  item: Pick<InboxRecord, 'vorlId' | 'sourceId' | 'firstSeenAt' | 'firstLook'>,
  { importance, reason }: Pick<Judgement, 'importance' | 'reason'>,
): Pick<Judgement, 'status' | 'reason'> {
  if (importance < 2) return { status: 'skipped', reason };
  // With a threshold of 3, a message of importance 2 ends here, and the note replaces the reason
  // that the judge gave.
  if (importance < settings.threshold(item.vorlId)) return { status: 'skipped', reason: URGENT_ONLY_NOTE };
  // The mark is stored with the message, so the limit also holds when the brain decides on it in a
  // later pass.
  if (item.firstLook && records.firstLookAdmitted(item) >= FIRST_LOOK_FLAGS)
    return { status: 'skipped', reason: FIRST_LOOK_NOTE };
  return { status: 'new', reason };
}

/** Newest first. */
function unseenItems(
  { records }: InboxContext,
  { vorlId, source, firstLook, now }: Look,
  entries: InboxItem[],
): CleanItem[] {
  const oldest = firstLook ? timeAfter(now, -FIRST_LOOK_MS) : '';
  return entries
    .slice(0, MOST_READ)
    .flatMap((entry) => normaliseItem(entry, now) ?? [])
    .sort((a, b) => Date.parse(b.receivedAt) - Date.parse(a.receivedAt))
    .slice(0, MOST_JUDGED)
    .filter(({ itemId }, place, all) => all.findIndex((other) => other.itemId === itemId) === place)
    .filter(({ itemId, receivedAt }) => receivedAt >= oldest && !records.hasItem(vorlId, source.id, itemId));
}

function normaliseItem(entry: InboxItem, now: Date): CleanItem | null {
  // Cut before it is compared or stored, so two ids that differ only beyond the cut count as one
  // message. An entry with a blank id is dropped, since nothing could tell it from others later.
  const itemId = firstChars(String(entry?.itemId ?? ''), 200);
  if (!itemId.trim()) return null;
  const [from, subject, snippet] = [entry.from, entry.subject, entry.snippet].map((text) =>
    typeof text === 'string' ? text : '',
  );
  const fromAddress = addressOf(entry.fromAddress);
  // A date that can't be read fails the comparison with `now` below, and so becomes `now`, just
  // like one in the future. That also keeps `toISOString` from throwing.
  const received = new Date(entry.receivedAt ?? now);
  // Marks that the source leaves out fall to the side that gets a message judged: unread, not
  // automated, not replied to.
  return {
    itemId,
    fromName: senderName(from, fromAddress),
    fromAddress,
    senderKey: inboxSenderKey(from, fromAddress),
    subject: clipInboxText(subject, 160),
    snippet: clipInboxText(snippet, 200),
    receivedAt: (received < now ? received : now).toISOString(),
    unread: entry.unread !== false,
    automated: entry.automated === true,
    threadKey: entry.threadKey ? firstChars(entry.threadKey, 200) : null,
    replied: entry.replied === true,
  };
}

function recordItem(
  context: InboxContext,
  { vorlId, source, firstLook, now }: Look,
  item: CleanItem,
  verdict: InboxVerdict,
  isKnown: boolean,
): void {
  const { records } = context;
  const { kind, ...marks } = verdict;
  const firstSeenAt = now.toISOString();
  const sender = records.senderOrNew(vorlId, item.senderKey, item.fromName);
  // A message that arrives already read counts as one open. Stored messages were filtered out
  // before, so the next poll doesn't count it again.
  const opens = sender.opens + Number(!item.unread);
  // Being known sets a floor of one and adds nothing: 0 replies become 1, while 3 stay 3. The
  // floor alone is less than the two replies that the rules ask for before they call a sender
  // engaged.
  const replies = Math.max(sender.replies + Number(item.replied), Number(isKnown));
  const from = namedWithAddress(item.fromName, item.fromAddress.includes('@') ? item.fromAddress : null);
  const origin = { vorlId, sourceId: source.id, sourceKind: source.kind, firstSeenAt, firstLook };
  // The order of the spreads matters: the reason from `placeFor` has to overwrite the one in
  // `marks`. An `ask` is stored as new, with no decider and no decision time, while `muted` and
  // `seen` become the status as they are.
  records.insertItem({
    id: newId('inb'),
    ...origin,
    ...item,
    ...marks,
    ...(kind === 'decided' ? placeFor(context, origin, verdict) : { status: kind === 'ask' ? 'new' : kind }),
    oneLine: flagLine(source.kind, from, item.subject, item.snippet),
    decidedBy: kind === 'ask' ? null : 'rules',
    decidedAt: kind === 'ask' ? null : firstSeenAt,
    flagMessageId: null,
    attempts: 0,
    digested: null,
  });
  records.saveSender({ ...sender, opens, replies }, firstSeenAt);
}
