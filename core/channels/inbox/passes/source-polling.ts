/*
 * Polls one source and records the outcome. `pollSource` gets the entries from `answerOf`, which
 * puts a time limit on the source, and then stores the good check and the new messages in one
 * transaction. An error on the way leads to a failed check instead, which pushes the next poll
 * further off. The source's earlier state is read before the poll, because both the failure count
 * and the choice of a first look depend on it.
 */
import { MINUTE_MS, timeAfter } from '../../../foundation/clock.ts';
import { unlessAborted } from '../../../foundation/time-limits.ts';
import { failureText, type InboxContext } from '../inbox-context.ts';
import type { InboxItem, InboxSource, SourceKind } from '../inbox-types.ts';
import { LONGEST_BACKOFF_MS } from '../sources.ts';
import { admitItems, FIRST_LOOK_MS } from './admission.ts';

const INBOX_POLL_EVERY_MS: Record<SourceKind, number> = { email: 5 * MINUTE_MS, whatsapp: 10 * MINUTE_MS };
const POLL_TIMEOUT_MS = { usual: 20_000, longest: 120_000 };

/** Stores what the source brings, or why it brought nothing. One that is stopped stores neither. */
export async function pollSource(
  context: InboxContext,
  vorlId: string,
  source: InboxSource,
  signal: AbortSignal,
): Promise<void> {
  const { store, records, clock, log } = context;
  const now = clock.now();
  const before = records.getSource(vorlId, source.id);
  const saveCheck = (failures: number, error: string | null) => {
    // Each failure in a row doubles the wait, up to an hour. Email goes from 5 minutes to 10, 20
    // and 40, and the fourth failure would give 80 but gets 60.
    const wait = Math.min(INBOX_POLL_EVERY_MS[source.kind] * 2 ** failures, LONGEST_BACKOFF_MS);
    records.saveCheck(vorlId, source.id, {
      at: now.toISOString(),
      error,
      failures,
      nextPollAt: timeAfter(now, wait),
    });
  };

  try {
    const entries = await answerOf(source, signal);
    // A source last reached three days ago gets a first look again; one reached yesterday is read
    // as usual.
    const firstLook = (before?.lastOkAt ?? '') < timeAfter(now, -FIRST_LOOK_MS);
    // The check and the messages belong together: if admitting throws, the good check mustn't
    // stand, and the catch below records a failure in its place.
    const admitted = store.transaction(() => {
      source.keepPlace?.();
      saveCheck(0, null);
      return admitItems(context, { vorlId, source, firstLook, now }, entries);
    });
    log.info('inbox: looked at a source', { vorlId, source: source.id, new: admitted });
  } catch (error) {
    // A stop says nothing about the source, so its failure count and its next poll stay as they
    // were.
    if (signal.aborted) return;
    const failures = (before?.failures ?? 0) + 1;
    saveCheck(failures, failureText(context, vorlId, error, 160));
    log.warn("inbox: a source couldn't be checked", { vorlId, source: source.id, failures });
  }
}

/** A source that overruns its time may go on; nobody waits for it. */
async function answerOf(source: InboxSource, stop: AbortSignal): Promise<InboxItem[]> {
  const overrun = new AbortController();
  // A missing or zero limit becomes 20 seconds, and one of five minutes is cut to two.
  const limit = Math.min(source.timeoutMs || POLL_TIMEOUT_MS.usual, POLL_TIMEOUT_MS.longest);
  const timer = setTimeout(() => overrun.abort(new Error('It took too long to answer.')), limit);
  const signal = AbortSignal.any([stop, overrun.signal]);
  try {
    const answer = await unlessAborted(signal, Promise.resolve(source.poll(signal)), () => signal.reason);
    if (!Array.isArray(answer)) throw new Error("It gave an answer I couldn't read.");
    return answer;
  } catch (error) {
    // An aborted source may throw an error of its own; the signal's reason replaces it, so an
    // overrun is recorded as having taken too long.
    throw signal.aborted ? signal.reason : error;
  } finally {
    clearTimeout(timer);
  }
}
