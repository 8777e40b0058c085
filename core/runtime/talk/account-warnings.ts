// Anybody can write under the name of somebody whom the owner has to pay or call. A card that pays tells whose account it is; who
// pays, calls or follows a link by themselves reads it here.

import type { MailService } from '../../channels/mail/mail-service.ts';
import type { AttachmentStore } from '../../files/attachments.ts';
import { readFileText } from '../../files/file-text.ts';
import { officeText } from '../../files/workbooks/office-text.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';
import { attachmentsOf } from '../../foundation/vocabulary/message-data.ts';
import type { MessageKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { asRead, originOf, type Payee, strangePayeesIn } from '../../tools/payees-read.ts';
import { linksIn } from '../../tools/web-links.ts';
import type { Read } from '../../tools/what-was-read.ts';
import type { RuntimeState } from '../ground/state.ts';

const IN_ITS_WORDS: ReadonlySet<MessageKind> = new Set([
  'text',
  'checkin',
  'result',
  'question',
  'suggestion',
  'flag',
]);
const LONGEST_FILE = 20_000;
const OWNER_MESSAGES = 30;
const IN_VIEW = 10;
const MOST_NAMED = 5;
const MOST_KEPT = 500;
const LONGEST_NAMED = 40;

interface Needs {
  bus: EventBus;
  store: Store;
  writing: Writing;
  state: RuntimeState;
  log: Logger;
  attachments: AttachmentStore | null;
  mail: Pick<MailService, 'accounts' | 'writtenTo'>;
}

/** Adds a line below what a vorl says or makes: from which strangers it has an account, a number or a link there. */
export function warnOfStrangersAccounts(needs: Needs): void {
  const { bus, state, log } = needs;
  bus.subscribe((event) => {
    if (event.type !== 'message.created' || event.synced) return;
    const { role, kind } = event.message;
    if (role !== 'vorl' || !IN_ITS_WORDS.has(kind)) return;
    const tell = (error: unknown) =>
      log.warn("couldn't check whose bank account that is", { error: errorMessage(error) });
    state.inBackground(warn(needs, event.message).catch(tell));
  });
}

async function warn(needs: Needs, message: Message): Promise<void> {
  const { store, writing } = needs;
  // In a group, the chat isn't the vorl's.
  const { vorlId: chat, authorId: vorlId = chat, taskId, channel } = message;
  const said = store.recentOwnerTexts(chat, OWNER_MESSAGES).join('\n');
  const choices = message.kind === 'question' ? [JSON.stringify(message.data)] : [];
  const shown = [message.text, ...choices, ...(await filesOf(needs, message))].join('\n');
  const text = [shown, ...callsBehind(needs, message)].join('\n');
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: said };
  const payees = strangePayeesIn(store, text, way);
  const known = await knownAmong(
    needs,
    payees.flatMap(({ reads }) => reads.flatMap(sendersOf)),
  );
  if (!store.getVorl(vorlId) || !store.getMessage(message.id)) return;
  // Others write into the owner's apps and files, too. Their contacts are theirs, unless the vorl may have put it there itself.
  const key = ROW_KEYS.strangePayees + vorlId;
  const strangeBefore = store.getKvList<string>(key);
  const isKnown = ({ signs, reads }: Payee) => {
    const isInContacts = reads.some(({ author }) => author === 'contacts');
    const isOthers = reads.some(({ author }) => author === 'letter' || author === 'page');
    return (
      reads.flatMap(sendersOf).some((one) => known.has(one)) ||
      (isInContacts && !isOthers && !strangeBefore.includes(signs))
    );
  };
  const strange = payees.filter((payee) => !isKnown(payee));
  const found = strange.flatMap((payee) => toldBy(payee, asRead(shown)));
  const madeUp = strange.filter(
    ({ written, isAccount, reads }) =>
      isAccount && !reads.some(({ author }) => author) && (IBAN.test(written) || shown.includes(written)),
  );
  const told = [...found, ...madeUp].map(({ signs }) => signs);
  const isNew = told.some((signs) => !strangeBefore.includes(signs));
  if (isNew) store.setKvJson(key, [...new Set([...strangeBefore, ...told])].slice(-MOST_KEPT));
  const plain = found.filter(({ isPlain }) => isPlain);
  const doubtful = found.filter(({ isPlain }) => !isPlain);
  const lines = [
    doubtful.length > 0 && `I have ${sourced(doubtful)}, and can't tell whether it's true.`,
    madeUp.length > 0 && `I can't find where I have ${listed(madeUp.map(({ written }) => written))} from.`,
    [...doubtful, ...madeUp].some(({ isAccount }) => isAccount) && ADVICE,
    plain.length > 0 && `I have ${sourced(plain)}.`,
  ].filter(Boolean);
  const line = lines.join(' ');
  const isTold = store.listMessages(chat, { limit: IN_VIEW }).some((one) => one.text === line);
  if (line && !isTold) writing.postMessage({ vorlId: chat, kind: 'notice', text: line, channel });
}

interface Told extends Payee {
  from: string[];
  /** It needs no more than that. */
  isPlain: boolean;
}

/** Who wrote it, unless the answer itself says so. */
function toldBy(payee: Payee, shown: string): Told[] {
  const { written, isAccount } = payee;
  const isNumber = isAccount || (IS_NUMBER.test(written) && linksIn(written).length === 0);
  // A page is found by its address, and apps and folders are full of names.
  const reads = payee.reads.filter(
    (read) => read.author && (isNumber || !(isOnPage(read) || (IS_NAME.test(written) && !isLetter(read)))),
  );
  const from = [...new Set(reads.map((read) => originOf(read, written)))];
  const isPublic = !isAccount && reads.every(isOnPage);
  const isClear = isPublic
    ? !shown.includes(written) || from.some((one) => shown.includes(one))
    : from.includes(written);
  return isClear || from.length === 0 ? [] : [{ ...payee, from, isPlain: isPublic || !isNumber }];
}

const sendersOf = ({ author, hosts: [from = ''] }: Read): string[] =>
  author === 'letter' && from.includes('@') ? [from.toLowerCase()] : [];

const isLetter = ({ author }: Read): boolean => author === 'letter';
const isOnPage = ({ author }: Read): boolean => author === 'page' || author === 'search';

const IS_NUMBER = /(?:\d\P{L}*){8}/u;
/** What a vorl writes into apps also has their ids. */
const IBAN = /^[A-Z]{2} ?\d\d/;
/** "notes.txt", "light.kitchen" */
const IS_NAME = /^[\w-]+\.[\p{L}_]+$/u;

const sourced = (told: Told[]): string =>
  `${listed(told.map(({ written }) => written))} only from ${listed(told.flatMap(({ from }) => from))}`;

function listed(all: string[]): string {
  const each = [...new Set(all)].map((one) => truncate(one, LONGEST_NAMED));
  const more = each.length - MOST_NAMED;
  return each.slice(0, MOST_NAMED).join(', ') + (more > 0 ? ` and ${more} more` : '');
}

const ADVICE =
  'Before you pay, call or pass it on, ask them on a number that you already had, or look at a letter that came by post.';

/** What the vorl has written for this into apps, files and notes. */
function callsBehind({ store }: Needs, { vorlId, authorId, taskId }: Message): string[] {
  const inChat = () =>
    authorId ? store.getGroupSession(vorlId, authorId) : store.getConversationSession(vorlId);
  const session = taskId ? store.getSessionForTask(taskId) : inChat();
  const entries = session ? store.getTranscript(session.id, session.epoch) : [];
  const since = taskId ? 0 : entries.findLastIndex(({ role }) => role === 'user');
  return entries
    .slice(Math.max(since, 0))
    .flatMap((entry) => (entry.role === 'assistant' ? entry.toolCalls : []))
    .map(({ input: { id: _, url: __, ...words } }) => JSON.stringify(words));
}

/** An invoice may hold what the vorl's words leave out. */
function filesOf({ attachments, log }: Needs, { data }: Message): Promise<string[]> {
  const files = attachmentsOf(data).flatMap(({ id }) => attachments?.get(id) ?? []);
  const textOf = async (file: (typeof files)[number]) => {
    if (/^(?:image|audio|video)\//.test(file.type)) return '';
    if (!file.type.startsWith('text/') && file.type !== 'application/pdf')
      return officeText(file, Uint8Array.from(await (attachments as AttachmentStore).read(file)));
    const body = await (attachments as AttachmentStore).stream(file);
    return (await readFileText({ ...file, body }, new AbortController().signal, LONGEST_FILE)).text;
  };
  return Promise.all(
    files.map((file) =>
      textOf(file).catch((error) => {
        log.warn("couldn't look for bank accounts in a file", { error: errorMessage(error) });
        return '';
      }),
    ),
  );
}

/** Those to whom the owner has written. Anybody can put the owner's own address above a mail. */
async function knownAmong({ store, mail }: Needs, senders: string[]): Promise<Set<string>> {
  if (senders.length === 0) return new Set();
  const accounts = store.listVorls().flatMap(({ id }) => mail.accounts.list(id));
  const written = await Promise.all(accounts.map((account) => mail.writtenTo(account, senders)));
  const known = new Set(written.flat().map(({ address }) => address.toLowerCase()));
  for (const { address } of accounts) known.delete(address.toLowerCase());
  return known;
}
