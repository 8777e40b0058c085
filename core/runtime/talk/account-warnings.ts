// Anybody can write under the name of somebody whom the owner has to pay or call. A card that pays tells whose account it is; who
// pays, calls or follows a link by themselves reads it here.

import { namesOfLinks } from '../../apps/things-told.ts';
import type { Attachment, AttachmentStore } from '../../files/attachments.ts';
import { codesIn } from '../../files/codes-in-files.ts';
import { wholeText } from '../../files/whole-text.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { writtenBy } from '../../foundation/text/pasted.ts';
import { siteOf, siteOfHost } from '../../foundation/text/sites.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { isSlackThread } from '../../foundation/vocabulary/channels.ts';
import { attachmentsOf } from '../../foundation/vocabulary/message-data.ts';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { toolCallsIn } from '../../foundation/vocabulary/transcript.ts';
import type { Writing } from '../../foundation/writing.ts';
import { warnOfCode } from '../../tools/codes-asked-for.ts';
import { GAP, isMailAddress } from '../../tools/payees.ts';
import {
  listed,
  noteSources,
  originOf,
  type StrangePayee,
  sourcesOf,
  strangePayeesIn,
} from '../../tools/payees-read.ts';
import { writtenFor } from '../../tools/policy/owner-order.ts';
import { textsIn } from '../../tools/private-words.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { withScheme } from '../../tools/web-links.ts';
import { Read } from '../../tools/what-was-read.ts';
import type { RuntimeState } from '../ground/state.ts';

const READING_MS = 20_000;

interface Needs {
  bus: EventBus;
  store: Store;
  writing: Writing;
  state: RuntimeState;
  log: Logger;
  attachments: AttachmentStore | null;
}

/** Adds a line below what a vorl says or makes: where an account, a number or an address in it stood. */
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
  const files = await filesOf(needs, message);
  if (!store.getVorl(vorlId) || !store.getMessage(message.id)) return;
  const task = store.getTask(taskId ?? '');
  // "Yes" tells what was asked.
  const asked = task ? writtenFor({ task }) : store.recentOwnerTexts(chat, 1, writtenBy).join();
  const made = [asked, ...files, ...callsBehind(needs, message)].join(`\n${GAP}\n`);
  const letters = lettersOn(message);
  const written = strangePayeesIn(store, made, { task, shown: asked });
  const payees = [
    ...(letters.length > 0
      ? letters.flatMap((letter) => quotedIn(store, letter))
      : // A project is called by what its owner asked.
        strangePayeesIn(store, message.text, message.kind === 'task' ? { task, shown: asked } : { task })),
    // A table of businesses names its own sources.
    ...written.filter(({ kind, reads }) => kind === 'account' || reads.length > 0),
  ];
  const onCard = String(Object(message.data).reason);
  const isNews = (payee: StrangePayee) => letters.length > 0 || !isAddressee(message, payee);
  // "[Floor plan](…)" could lead to any other file.
  const names = namesOfLinks({ services: { store }, task }, message.text);
  const lines = [
    warnOfCode(store, task, [message.text, ...files].join('\n'), store.recentOwnerTexts(chat, 1).join()),
    names.length > 0 && `What is linked here is called ${listed(names)}.`,
    sourcesOf(payees.filter((payee) => isNews(payee) && !onCard.includes(sourcesOf([payee])))),
  ];
  const text = lines.filter(Boolean).join(' ');
  // Its owner may type off what it made, what its card shows, and who wrote a letter.
  const shown = strangePayeesIn(store, [text, ...textsIn(message.data)].join('\n'), { task });
  noteSources(store, vorlId, [...payees, ...[...written, ...shown].filter(isMailAddress)], message.createdAt);
  // Above the answer, as below the card that came first, or between it and this line
  const lately = store.listMessages(chat, { limit: 5 });
  const sinceAsked = lately.slice(lately.findLastIndex(({ role }) => role === 'owner') + 1);
  const isTold = sinceAsked.some((one) => one.text === text);
  if (!text || isTold) return;
  // Colleagues read along in a thread, and it tells who writes to the owner.
  const place = isSlackThread(channel) ? {} : { channel };
  writing.postMessage({ vorlId: chat, kind: 'notice', text, data: { noteTo: message.id }, ...place });
}

/** Whether a card is about writing to them, or to their site: it names them, and that they have written before is no news. */
function isAddressee({ kind, data, text }: Message, payee: StrangePayee): boolean {
  if (kind !== 'approval' && kind !== 'mail') return false;
  const { written, reads } = payee;
  const isReply = kind === 'mail' || data.tool === ('mail_reply' satisfies ToolName);
  // Also in the subject, which is theirs
  if (isReply && payee.kind !== 'account' && text.includes(written)) return true;
  if (reads.length === 0) return false;
  const siteBehind = (from: string) => siteOfHost(from.replace(/.*@/, ''));
  return reads
    .map((read) => originOf(read, payee))
    .every(
      (from) =>
        from === written || (!written.includes('@') && siteBehind(from) === siteOf(withScheme(written))),
    );
}

/** Those that a card quotes, and that no brain has read. Its own words are about the first. */
const lettersOn = ({ text, data }: { text: string; data: JsonObject }): Read[] =>
  [data.heard, data.items, data.skipped]
    .flat()
    .filter((letter) => 'snippet' in Object(letter) || 'itemId' in Object(letter))
    .map((letter, at) => {
      const { subject = '', snippet = '', fromAddress } = Object(letter);
      const words = [at === 0 && text, subject, snippet].filter(Boolean).join('\n');
      return new Read(words, true, [fromAddress || 'a message'], 'letter');
    });

const quotedIn = (store: Store, letter: Read): StrangePayee[] =>
  strangePayeesIn(store, letter.text, {})
    .filter(({ written }) => written !== letter.hosts[0])
    .map((payee) => ({ ...payee, reads: [letter] }));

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
      return typeof value === 'string' ? value.replace(LINES_DRAWN, '').replace(MAIL_IDS, '') : value;
    }).replaceAll('\\n', '\n'),
  );
}

/** Where something is in a drawing looks like an account. */
const LINES_DRAWN = /\s(?:viewBox|d|points|transform|xmlns(?::\w+)?)=(?:"[^"]*"|'[^']*')/g;
/** In a goal, the vorl says which mail it means. */
const MAIL_IDS = /\bmail_\w+:[^\s:]+:\d+:\d+/g;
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
