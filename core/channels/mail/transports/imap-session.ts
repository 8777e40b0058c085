// One IMAP connection, from its login to its logout.

import type { FetchQueryObject, ImapFlow, SearchObject } from 'imapflow';
import { checkStopped, type MailFolder, MailProblem } from '../transport.ts';
import { roleOf } from './folders.ts';
import { parseReceived, type Received } from './received-message.ts';

/** Lists read only the start of each mail. */
const LIST_ITEMS: FetchQueryObject = {
  uid: true,
  flags: true,
  envelope: true,
  internalDate: true,
  source: { maxLength: 24_000 },
};
const WHOLE_MAIL: FetchQueryObject = { ...LIST_ITEMS, bodyStructure: true, source: { maxLength: 1_500_000 } };

/** Connects, does the work, and leaves. The time limit and the signal cut it off wherever it is. */
export async function inSession<T>(
  client: ImapFlow,
  { host, limitMs, signal }: { host: string; limitMs: number; signal?: AbortSignal },
  work: (session: ImapSession) => Promise<T>,
): Promise<T> {
  if (signal?.aborted) throw checkStopped();
  // The command that fails tells of it; unheard, the event would end the process.
  client.on('error', () => undefined);
  const cutOff = Promise.withResolvers<never>();
  const timer = setTimeout(
    () => cutOff.reject(new MailProblem(`${host} took too long to answer.`, 'connect')),
    limitMs,
  );
  const stop = () => cutOff.reject(checkStopped());
  signal?.addEventListener('abort', stop);
  try {
    const result = await Promise.race([
      client.connect().then(() => work(new ImapSession(client))),
      cutOff.promise,
    ]);
    // The work is done, however the goodbye goes.
    await Promise.race([client.logout(), cutOff.promise]).catch(() => undefined);
    return result;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', stop);
    client.close();
  }
}

export interface OpenFolder {
  folder: string;
  uidValidity: number;
  nextUid: number;
  count: number;
}

export class ImapSession {
  readonly client: ImapFlow;

  constructor(client: ImapFlow) {
    this.client = client;
  }

  async folders(): Promise<MailFolder[]> {
    return (await this.client.list())
      .filter(({ flags }) => !flags.has('\\Noselect') && !flags.has('\\NonExistent'))
      .map(({ path, name, specialUse }) => ({ path, name, role: roleOf(path, specialUse) }));
  }

  /** What follows concerns this folder. Opened for reading, nothing in it can be marked as seen. */
  async open(folder: string, purpose: 'read' | 'change' = 'read'): Promise<OpenFolder> {
    const { uidValidity, uidNext, exists } = await this.client.mailboxOpen(folder, {
      readOnly: purpose === 'read',
    });
    return { folder, uidValidity: Number(uidValidity), nextUid: uidNext, count: exists };
  }

  /** Lowest first. */
  async uids(criteria: SearchObject): Promise<number[]> {
    const uids = await this.client.search(criteria, { uid: true });
    // Taken for "nothing found", a refusal would move the cursor past mail that nobody saw.
    if (!uids) throw new MailProblem("The server wouldn't search that folder.");
    return uids.sort((a, b) => a - b);
  }

  /** By their uids, or by a range of places in the folder such as "91:*". Lowest uid first. */
  async mails(
    { folder, uidValidity }: OpenFolder,
    which: number[] | string,
    extent: 'start' | 'whole' = 'start',
  ): Promise<Received[]> {
    if (which.length === 0) return [];
    const items = extent === 'whole' ? WHOLE_MAIL : LIST_ITEMS;
    const fetched = await this.client.fetchAll(String(which), items, { uid: Array.isArray(which) });
    const mails: Received[] = [];
    // Changes that another program makes meanwhile come along as entries without a mail.
    for (const one of fetched.filter(({ envelope }) => envelope).sort((a, b) => a.uid - b.uid))
      mails.push(await parseReceived({ folder, uidValidity }, one));
    return mails;
  }
}
