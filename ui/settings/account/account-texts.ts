/*
 * Checks the form of an email address and words account errors and sync times for the screens of
 * this folder.
 */
import { ApiError } from '../../client/request.ts';
import { errorText } from '../../kit/actions/refusal.ts';
import { clockTime, isSameDay, monthAndDay } from '../../kit/words/times.ts';

export const looksLikeEmail = (text: string): boolean =>
  /^[^\s@<>()[\]\\,;:"]{1,64}@[a-z\d-]+(\.[a-z\d-]+)+$/i.test(text.trim());

export function accountErrorText(error: unknown): string {
  if (!(error instanceof ApiError && error.kind === 'rest' && error.retryAfterSeconds))
    return errorText(error);
  // Never below one: 20 seconds round to 0 and become “a minute”, while 90 seconds give 1.5 and
  // become “2 minutes”.
  const minutes = Math.max(1, Math.round(error.retryAfterSeconds / 60));
  return `Too many tries. Wait ${inMinutes(minutes)}, then try again.`;
}

export function syncedText(lastSyncAt: string | null, now = Date.now()): string {
  // A missing time parses to NaN and is caught below. 150,000 ms give 2.5, so “2 minutes ago”; a
  // time slightly ahead gives a negative number and reads “just now”.
  const minutes = Math.floor((now - Date.parse(lastSyncAt ?? '')) / 60_000);
  if (!lastSyncAt || Number.isNaN(minutes)) return 'Not synced yet';
  if (minutes < 1) return 'Synced just now';
  if (minutes < 60) return `Synced ${inMinutes(minutes)} ago`;
  return isSameDay(lastSyncAt, now)
    ? `Synced at ${clockTime(lastSyncAt)}`
    : `Synced ${monthAndDay(lastSyncAt)}`;
}

const inMinutes = (minutes: number) => (minutes === 1 ? 'a minute' : `${minutes} minutes`);
