// Anybody can write under the name of somebody whom the owner has to pay. A card that pays tells whose account it is; who pays by
// themselves reads it here.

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
import type { Read } from '../../tools/what-was-read.ts';
import type { RuntimeState } from '../ground/state.ts';

/** Who pays a false friend or rings a false bank loses everything. A parcel's number does nothing. */
const SPEAKS_OF_PAYING = new RegExp(
  `(?<!\\p{L})(?:${[
    '(?:re)?pay\\p{L}*|paid|owe\\p{L}*|accounts?|iban|transfer|deposit|invoices?|bills?|rent|money|\\p{L}*bank\\p{L}*|cards?|insurance|phone|mobile|contacts?|bizum|mb ?way|paypal|revolut|venmo|upi|twint|donate|euros? (?:to|by)',
    '(?:be)?zahl\\p{L}*|überweis\\p{L}*|konto|rechnung|geld|miete|\\p{L}*karte|versicherung|telefon\\p{L}*|handy|kontakte?|compte|virement|facture|argent|loyer|banque|carte|assurance|téléphone',
    'pag\\p{L}*|cuenta|transferencia|factura|dinero|alquiler|banc[oa]|tarjeta|seguro|conto|bonifico|fattura|soldi|affitto|carta|assicurazione|tel[eé]fono|m[oó]vil',
    'conta|fatura|dinheiro|renda|cartão|betaal\\p{L}*|betalen|rekening|factuur|huur|verzekering|telefone',
  ].join('|')})(?!\\p{L})`,
  'iu',
);
/** "What's Mum's number?" */
const ASKS_FOR_NUMBER = /(?<!\p{L})(?:numbers?|nummer|num[eé]ro|número)(?!\p{L})/iu;
const IN_ITS_WORDS: ReadonlySet<MessageKind> = new Set(['text', 'result', 'question', 'suggestion', 'flag']);
const LONGEST_FILE = 20_000;
const IN_VIEW = 10;
const MOST_NAMED = 3;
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

/** Adds a line below what a vorl says or makes if money or a call could go where only strangers say. */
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
  const { vorlId, taskId, channel } = message;
  const [asked = ''] = store.recentOwnerTexts(vorlId, 1);
  const choices = message.kind === 'question' ? [JSON.stringify(message.data)] : [];
  const shown = [message.text, ...choices, ...(await filesOf(needs, message))].join('\n');
  const text = [shown, ...callsBehind(needs, message)].join('\n');
  if (!SPEAKS_OF_PAYING.test(`${asked}\n${text}`) && !ASKS_FOR_NUMBER.test(asked)) return;
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: asked };
  const payees = strangePayeesIn(store, text, way);
  const known = await knownAmong(
    needs,
    payees.flatMap(({ reads }) => reads.flatMap(sendersOf)),
  );
  if (!store.getVorl(vorlId)) return;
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
  const found = strange.flatMap(({ written, signs, isAccount, reads }) => {
    // Whoever looks for a phone number finds it on a page.
    const others = reads.filter(({ author }) => author && (isAccount || !/^(?:page|search)$/.test(author)));
    return others.length > 0 ? { written, signs, from: others.map(originOf) } : [];
  });
  const madeUp = strange.filter(
    ({ written, isAccount, reads }) =>
      !reads.some(({ author }) => author) &&
      IS_NUMBER.test(written) &&
      (isAccount || asRead(shown).includes(written)),
  );
  const told = [...found, ...madeUp].map(({ signs }) => signs);
  const isNew = told.some((signs) => !strangeBefore.includes(signs));
  if (isNew) store.setKvJson(key, [...new Set([...strangeBefore, ...told])].slice(-MOST_KEPT));
  const from = [...new Set(found.flatMap((payee) => payee.from))].slice(0, MOST_NAMED).join(' and ');
  const lines = [
    found.length > 0 && `I have ${inWords(found)} only from ${from}, and can't tell whether it's true.`,
    madeUp.length > 0 && `I can't find where I have ${inWords(madeUp)} from.`,
  ].filter(Boolean);
  const line = [...lines, ADVICE].join(' ');
  const isTold = store.listMessages(vorlId, { limit: IN_VIEW }).some((one) => one.text === line);
  if (lines.length > 0 && !isTold) writing.postMessage({ vorlId, kind: 'notice', text: line, channel });
}

const sendersOf = ({ author, hosts: [from = ''] }: Read): string[] =>
  author === 'letter' && from.includes('@') ? [from.toLowerCase()] : [];

const IS_NUMBER = /(?:\d\P{L}*){8}/u;

const inWords = (payees: { written: string }[]): string =>
  payees
    .slice(0, MOST_NAMED)
    .map(({ written }) => truncate(written, LONGEST_NAMED))
    .join(', ');

const ADVICE =
  'Before you pay, call or pass it on, ask them on a number that you already had, or look at a letter that came by post.';

/** What the vorl has written for this into apps, files and notes. */
function callsBehind({ store }: Needs, { vorlId, taskId }: Message): string[] {
  const session = taskId ? store.getSessionForTask(taskId) : store.getConversationSession(vorlId);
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
