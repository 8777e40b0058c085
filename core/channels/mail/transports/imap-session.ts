// One IMAP connection, from its login to its logout.

import type {
  FetchMessageObject,
  FetchQueryObject,
  ImapFlow,
  MessageStructureObject,
  SearchObject,
} from 'imapflow';
import { checkStopped, type MailFolder, MailProblem } from '../transport.ts';
import { roleOf } from './folders.ts';
import {
  HEADER_FIELDS,
  isMultipart,
  parseHead,
  parseParts,
  parseSource,
  type Received,
} from './received-message.ts';
import { type PartToRead, type ShownPart, shownParts } from './shown-parts.ts';

const HEAD: FetchQueryObject = {
  uid: true,
  flags: true,
  envelope: true,
  internalDate: true,
  headers: HEADER_FIELDS,
};

/** So many bytes of each part. Lists read only its start. */
const EXTENTS = { start: 24_000, whole: 1_500_000 };

/** Servers refuse commands that name thousands. */
const MOST_AT_ONCE = 200;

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

  /** By their uids, or by a range of places in the folder such as "91:*". Lowest uid first, and without their text. */
  async heads({ folder, uidValidity }: OpenFolder, which: number[] | string): Promise<Received[]> {
    const mails: Received[] = [];
    for (const one of await this.#fetch(which, HEAD)) {
      // Changes that another program makes meanwhile come along as entries without a mail.
      if (one.envelope) mails.push(await parseHead({ folder, uidValidity }, one));
    }
    return mails.sort((a, b) => a.ref.uid - b.ref.uid);
  }

  /** Adds what the mails say. */
  async read(mails: Received[], extent: keyof typeof EXTENTS = 'start'): Promise<Received[]> {
    const structures = await this.#byUid(mails, { bodyStructure: true });
    const plans = mails.map((mail) => {
      const structure = structures.get(mail.ref.uid)?.bodyStructure;
      return { mail, structure, shown: structure ? shownParts(structure) : [] };
    });
    const contents = await this.#contents(plans, EXTENTS[extent]);

    const read: Received[] = [];
    for (const { mail, structure, shown } of plans) {
      const content = contents.get(mail.ref.uid) ?? new Map();
      if (structure && !isLost(mail, structure, shown, content)) {
        read.push({ ...mail, ...(await parseParts(structure, shown, content)) });
      } else {
        const found = await this.#byUid([mail], { source: { maxLength: EXTENTS[extent] } });
        read.push({ ...mail, ...(await parseSource(found.get(mail.ref.uid)?.source)) });
      }
    }
    return read;
  }

  /** By their uids, the bytes of each mail's shown parts. Mails of the same build are asked for together. */
  async #contents(plans: { mail: Received; shown: ShownPart[] }[], maxLength: number) {
    const keysOf = (shown: ShownPart[]) => partsToRead(shown).map(({ key }) => key);
    const contents = new Map<number, Map<string, Buffer>>();
    for (const [build, alike] of Map.groupBy(plans, ({ shown }) => keysOf(shown).join())) {
      if (!build) continue;
      const bodyParts = build.split(',').map((key) => ({ key, maxLength }));
      const found = await this.#byUid(
        alike.map(({ mail }) => mail),
        { bodyParts },
      );
      for (const [uid, one] of found) if (one.bodyParts) contents.set(uid, one.bodyParts);
    }
    return contents;
  }

  async #byUid(mails: Received[], items: FetchQueryObject): Promise<Map<number, FetchMessageObject>> {
    const byUid = new Map<number, FetchMessageObject>();
    const uids = mails.map(({ ref }) => ref.uid);
    // A change of its flags can come as one more entry of the same mail.
    for (const one of await this.#fetch(uids, { uid: true, ...items }))
      byUid.set(one.uid, { ...byUid.get(one.uid), ...one });
    return byUid;
  }

  async #fetch(which: number[] | string, items: FetchQueryObject): Promise<FetchMessageObject[]> {
    if (typeof which === 'string') return this.client.fetchAll(which, items);
    const fetched: FetchMessageObject[] = [];
    for (let at = 0; at < which.length; at += MOST_AT_ONCE) {
      const some = which.slice(at, at + MOST_AT_ONCE);
      fetched.push(...(await this.client.fetchAll(String(some), items, { uid: true })));
    }
    return fetched;
  }
}

/** Whether the server took the mail for something simpler than it is, or gives none of its parts. It still has its bytes. */
function isLost(
  mail: Received,
  structure: MessageStructureObject,
  shown: ShownPart[],
  content: Map<string, Buffer>,
): boolean {
  const parts = partsToRead(shown);
  const isMissing = ({ key, size }: PartToRead) => size > 0 && !content.get(key.toLowerCase())?.length;
  return (isMultipart(mail) && !structure.childNodes) || (parts.length > 0 && parts.every(isMissing));
}

function partsToRead(shown: ShownPart[]): PartToRead[] {
  return shown.flatMap(({ text, html, calendar }) =>
    [text, html, calendar].filter((part) => part !== undefined),
  );
}
