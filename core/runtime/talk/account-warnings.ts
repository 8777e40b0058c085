// Anybody can write under the name of somebody whom the owner has to pay or call. A card that pays tells whose account it is; who
// pays, calls or follows a link by themselves reads it here.

import { namesOfLinks } from '../../apps/things-told.ts';
import type { Attachment, AttachmentStore } from '../../files/attachments.ts';
import { codesIn } from '../../files/codes-in-files.ts';
import { wholeText } from '../../files/whole-text.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { shownText } from '../../foundation/text/markdown/shown-text.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { namesHost } from '../../foundation/text/sites.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';
import { isSlackThread } from '../../foundation/vocabulary/channels.ts';
import { attachmentsOf } from '../../foundation/vocabulary/message-data.ts';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { toolCallsIn } from '../../foundation/vocabulary/transcript.ts';
import type { Writing } from '../../foundation/writing.ts';
import { warnOfCode } from '../../tools/codes-asked-for.ts';
import { sitesShown } from '../../tools/made-up-addresses.ts';
import { isAmong, marksIn } from '../../tools/payees.ts';
import {
  adviceOn,
  IS_SITE,
  isPage,
  listed,
  noteSources,
  originOf,
  type StrangePayee,
  strangePayeesIn,
} from '../../tools/payees-read.ts';
import type { Way } from '../../tools/private-words.ts';
import { withScheme } from '../../tools/web-links.ts';
import { Read } from '../../tools/what-was-read.ts';
import type { RuntimeState } from '../ground/state.ts';

const OWNER_MESSAGES = 30;
const READING_MS = 20_000;
const LONGEST_NAMED = 40;

type Told = StrangePayee & { from: string[] };

interface Needs {
  bus: EventBus;
  store: Store;
  writing: Writing;
  state: RuntimeState;
  log: Logger;
  attachments: AttachmentStore | null;
}

/** Adds a line below what a vorl says or makes: from whom it has an account, a number or a link there. */
export function warnOfAccounts(needs: Needs): void {
  const { bus, state, log } = needs;
  bus.subscribe((event) => {
    if (event.type !== 'message.created' || event.synced) return;
    const { role, kind, data } = event.message;
    // Cards tell it themselves, but for those that send a message.
    if (role !== 'vorl' || kind === 'notice' || (kind === 'approval' && data.effect !== 'communicate'))
      return;
    const tell = (error: unknown) =>
      log.warn("couldn't check whose bank account that is", { error: errorMessage(error) });
    state.inBackground(warn(needs, event.message).catch(tell));
  });
}

async function warn(needs: Needs, message: Message): Promise<void> {
  const { store, writing } = needs;
  // In a group, the chat isn't the vorl's.
  const { vorlId: chat, authorId: vorlId = chat, taskId, channel } = message;
  const answer = [message.text, ...(await filesOf(needs, message))].join('\n');
  if (!store.getVorl(vorlId) || !store.getMessage(message.id)) return;
  const said = store.recentOwnerTexts(chat, OWNER_MESSAGES).join('\n');
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: said };
  const payees = [
    ...strangePayeesIn(store, answer, way),
    ...accountsQuoted(store, message, way),
    ...strangePayeesIn(store, callsBehind(needs, message).join('\n'), way),
  ];
  noteSources(store, vorlId, payees, message.createdAt);
  const told = payees
    .map((payee) => ({ ...payee, from: writersOf(payee, shownText(message.text)) }))
    .filter(({ from }) => from.length > 0)
    .filter(isOnce);
  const bySource = [...Map.groupBy(told, ({ from }) => listed(from))].map(
    ([from, payees]) => `I have ${payees.map(nameOf).join(', ')} only from ${from}.`,
  );
  // "[Floor plan](…)" could lead to any other file.
  const names = namesOfLinks({ services: { store }, task: way.task }, message.text);
  const lines = [
    warnOfCode(store, way.task, answer, store.recentOwnerTexts(chat, 1).join()),
    names.length > 0 && `What is linked here is called ${listed(names)}.`,
    ...bySource,
  ];
  const text = lines.filter(Boolean).join(' ') + adviceOn(told);
  // Right above the answer, or between it and this line
  const isTold = store.listMessages(chat, { limit: 2 }).some((one) => one.text === text);
  if (!text || isTold) return;
  // Colleagues read along in a thread, and it tells who writes to the owner.
  const place = isSlackThread(channel) ? {} : { channel };
  writing.postMessage({ vorlId: chat, kind: 'notice', text, ...place });
}

/** A link by whose site it leads to: people read where an address begins. */
function nameOf({ written }: StrangePayee): string {
  const link = withScheme(written);
  const site = /^(?:https?:|www\.)/i.test(written) ? sitesShown(link).replace(/[ ,].*/, '') : '';
  const path = IS_SITE.test(site) ? URL.parse(link)?.pathname.replace(/^\/$/, '') : '';
  return truncate(site ? site + path : written, LONGEST_NAMED);
}

/** The accounts in what a card quotes of letters that no brain has read */
const accountsQuoted = (store: Store, { data }: { data: JsonObject }, way: Way): StrangePayee[] =>
  [data.heard, data.items]
    .flat()
    .filter(isRecord)
    .flatMap(({ snippet, from, fromAddress }) => {
      const writer = String(fromAddress ?? `somebody called ${quoted(String(from))}`);
      const reads = [new Read(String(snippet), true, [writer], 'letter')];
      return strangePayeesIn(store, String(snippet), way)
        .filter(({ kind }) => kind === 'account')
        .map((payee) => ({ ...payee, reads }));
    });

/** "evil.example" and "https://evil.example/" are one, and so is a number with its country and without. */
const isOnce = ({ written, sign, from }: Told, at: number, all: Told[]): boolean => {
  const isSame = (one: Told) => one.sign === sign || isAmong(one, marksIn(written));
  return all.findIndex((one) => isSame(one) && listed(one.from) === listed(from)) === at;
};

/** Of whom the owner should hear. An account is told from whoever wrote it, all else if the answer doesn't name them. */
function writersOf(payee: StrangePayee, answer: string): string[] {
  const { written, kind, reads } = payee;
  // Apps, folders and pages are full of names such as "notes.txt".
  const isName = kind === 'address' && !/^www\.|[/@$]/i.test(written);
  const others = reads.filter(({ author }) => author === 'letter' || (author && !isName));
  // It mostly holds what was read before.
  const known = others.filter(({ author }) => author !== 'workspace');
  const told = known.length > 0 ? known : others;
  const from = told.map((read) => originOf(read, payee));
  // It may have stood in a picture.
  if (reads.length === 0) return IBAN.test(written) || isPage(payee) ? ["a source that I can't find"] : [];
  if (kind === 'account') return from;
  // Where the owner is signed in, people write to them.
  const isNamed = (one: string, at: number) =>
    one === written ||
    one === sitesShown(written) ||
    (IS_SITE.test(one) && !told[at]?.isPrivate && namesHost(answer, one.replace(/ .*/, '')));
  return from.filter((one, at) => !isNamed(one, at) && !IS_ADDRESS_BOOK.test(one));
}

const IBAN = /^[A-Z]{2} ?\d\d/;
/** An app of that name. In one for chats, strangers are contacts, too. */
const IS_ADDRESS_BOOK = /^\w*contacts$/;

/** What the vorl has written for this into apps, files and notes, and a project's last words, where they became a document. */
function callsBehind({ store }: Needs, { vorlId, authorId, taskId }: Message): string[] {
  const inChat = () =>
    authorId ? store.getGroupSession(vorlId, authorId) : store.getConversationSession(vorlId);
  const session = taskId ? store.getSessionForTask(taskId) : inChat();
  const entries = session ? store.getTranscript(session.id, session.epoch) : [];
  const since = taskId ? 0 : entries.findLastIndex(({ role }) => role === 'user');
  const calls = toolCallsIn(entries.slice(Math.max(since, 0)));
  const { title, body } = store.getDocumentForTask(taskId ?? '') ?? {};
  return [...calls.map(({ input }) => input), { title, body }].map((written) =>
    JSON.stringify(written, (name, value) => {
      if (NAMES_THING.test(name)) return undefined;
      return typeof value === 'string' ? value.replace(LINES_DRAWN, '') : value;
    }).replaceAll('\\n', '\n'),
  );
}

/** Where something is in a drawing looks like an account. */
const LINES_DRAWN = /\s(?:viewBox|d|points|transform|xmlns(?::\w+)?)=(?:"[^"]*"|'[^']*')/g;
/** "id", "event_id", "fileIds": they look like accounts. */
const NAMES_THING = /(?:^|_)ids?$|Ids?$|^url$/;

/** An invoice may hold what the vorl's words leave out, and nobody can read its codes. */
function filesOf({ attachments, log }: Needs, { data }: Message): Promise<string[]> {
  if (!attachments) return Promise.resolve([]);
  const wordsIn = async (file: Attachment) =>
    wholeText(file, await attachments.read(file), AbortSignal.timeout(READING_MS));
  const codesOn = async (file: Attachment) =>
    (await codesIn(await attachments.read(file), AbortSignal.timeout(READING_MS))).join('\n');
  const tell = (error: unknown) => {
    log.warn("couldn't look for bank accounts in a file", { error: errorMessage(error) });
    return '';
  };
  const files = attachmentsOf(data).flatMap(({ id }) => attachments.get(id) ?? []);
  return Promise.all(
    files
      .filter(({ type }) => !/^(?:audio|video)\//.test(type))
      .flatMap((file) => [wordsIn(file), codesOn(file)])
      .map((text) => text.catch(tell)),
  );
}
