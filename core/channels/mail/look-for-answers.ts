import { DAY_MS } from '../../foundation/clock.ts';
import { hears, type MailWatch } from './mail-watches.ts';
import {
  type MailCursor,
  type MailLook,
  MailProblem,
  type MailTransport,
  type NewHeader,
  type NewMail,
} from './transport.ts';

export interface AnswersWanted {
  /** The running waits on one account. */
  waits: MailWatch[];
  /** The addresses of the vorl's accounts. */
  own: string[];
  /** Where the last look ended. */
  cursor: MailCursor | null;
  now: string;
  fetchNew: MailTransport['fetchNew'];
  signal?: AbortSignal;
}

/** What came for these waits since the last look. Of all other mail only the head is read. */
export async function lookForAnswers(wanted: AnswersWanted): Promise<NewMail> {
  const { waits, own, cursor, now, fetchNew, signal } = wanted;
  const look = (since: string[]): MailLook => ({
    // A server knows the day of a mail, in a time zone of its own.
    sinceDays: (Date.parse(now) - Math.min(...since.map(Date.parse))) / DAY_MS + 1,
    limit: Number.POSITIVE_INFINITY,
    wants: (header) => waits.some((watch) => hears(watch, header, own)),
    signal,
  });
  // What a new wait is for may have come just before it began, so then the days count, not the cursor.
  const place = waits.every(({ checkedAt }) => checkedAt) ? cursor : null;
  const lastLooks = waits.map(({ checkedAt, createdAt }) => checkedAt ?? createdAt);
  const inbox = await fetchNew('INBOX', place, look(lastLooks));

  const ending = waits.filter(({ expiresAt }) => expiresAt <= now).map(({ createdAt }) => createdAt);
  if (ending.length === 0) return inbox;
  // The answer may have been filed before Kelvo looked. What was taken for spam proves nothing.
  const filed = await unlessMissing(fetchNew('archive', null, look(ending)));
  return { ...inbox, headers: [...inbox.headers, ...filed] };
}

/** Not every mailbox has such a folder. */
async function unlessMissing(looking: Promise<NewMail>): Promise<NewHeader[]> {
  try {
    return (await looking).headers;
  } catch (error) {
    if (error instanceof MailProblem && error.kind === 'missing') return [];
    throw error;
  }
}
