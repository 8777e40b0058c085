// Anybody can write under the name of somebody whom the owner has to pay. A card that pays tells whose account it is; who pays by
// themselves reads it here.

import type { MailService } from '../../channels/mail/mail-service.ts';
import type { AttachmentStore } from '../../files/attachments.ts';
import { readFileText } from '../../files/file-text.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';
import { attachmentsOf } from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { strangePayeesIn } from '../../tools/payees-read.ts';
import type { RuntimeState } from '../ground/state.ts';

/** Who pays a false friend or rings a false bank loses everything. A parcel's number does nothing. */
const SPEAKS_OF_PAYING = new RegExp(
  `(?<!\\p{L})(?:${[
    '(?:re)?pay\\p{L}*|paid|owe\\p{L}*|accounts?|iban|transfer|deposit|invoices?|bills?|rent|money|\\p{L}*bank\\p{L}*|cards?|insurance|phone|mobile|contacts?',
    '(?:be)?zahl\\p{L}*|überweis\\p{L}*|konto|rechnung|geld|miete|\\p{L}*karte|versicherung|telefon\\p{L}*|handy|kontakte?|compte|virement|facture|argent|loyer|banque|carte|assurance|téléphone',
    'pag\\p{L}*|cuenta|transferencia|factura|dinero|alquiler|banc[oa]|tarjeta|seguro|conto|bonifico|fattura|soldi|affitto|carta|assicurazione|tel[eé]fono|m[oó]vil',
    'conta|fatura|dinheiro|renda|cartão|betaal\\p{L}*|betalen|rekening|factuur|huur|verzekering|telefone',
  ].join('|')})(?!\\p{L})`,
  'iu',
);
const LONGEST_FILE = 20_000;
const IN_VIEW = 10;
const MOST_NAMED = 3;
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

/** Adds a line below what a vorl says or makes if money or a call could go where only strangers' mail says. */
export function warnOfStrangersAccounts(needs: Needs): void {
  const { bus, state, log } = needs;
  bus.subscribe((event) => {
    if (event.type !== 'message.created' || event.synced) return;
    const { role, kind } = event.message;
    if (role !== 'vorl' || (kind !== 'text' && kind !== 'result')) return;
    const tell = (error: unknown) =>
      log.warn("couldn't check whose bank account that is", { error: errorMessage(error) });
    state.inBackground(warn(needs, event.message).catch(tell));
  });
}

async function warn(needs: Needs, message: Message): Promise<void> {
  const { store, writing } = needs;
  const { vorlId, taskId, channel } = message;
  const [asked = ''] = store.recentOwnerTexts(vorlId, 1);
  const text = [message.text, ...callsBehind(needs, message), ...(await filesOf(needs, message))].join('\n');
  if (!SPEAKS_OF_PAYING.test(`${asked}\n${text}`)) return;
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: asked };
  const payees = strangePayeesIn(store, text, way).map(({ written, reads }) => ({
    written: truncate(written, LONGEST_NAMED),
    senders: reads.flatMap(({ author, hosts: [from = ''] }) =>
      author === 'letter' && from.includes('@') ? from.toLowerCase() : [],
    ),
  }));
  const known = await knownAmong(
    needs,
    payees.flatMap(({ senders }) => senders),
  );
  const strange = payees.filter(
    ({ senders }) => senders.length > 0 && !senders.some((one) => known.has(one)),
  );
  if (strange.length === 0) return;
  const named = strange.slice(0, MOST_NAMED).map(({ written }) => written);
  const from = [...new Set(strange.flatMap(({ senders }) => senders))];
  const line = `I have ${named.join(', ')} only from mail by ${from.join(' and ')}, and can't tell whether it's true. ${ADVICE}`;
  if (store.listMessages(vorlId, { limit: IN_VIEW }).some((message) => message.text === line)) return;
  writing.postMessage({ vorlId, kind: 'notice', text: line, channel });
}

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
    .map(({ input: { id: _, ...words } }) => JSON.stringify(words));
}

/** An invoice may hold what the vorl's words leave out. */
function filesOf({ attachments }: Needs, { data }: Message): Promise<string[]> {
  const files = attachmentsOf(data).flatMap(({ id }) => attachments?.get(id) ?? []);
  const readable = files.filter(({ type }) => type.startsWith('text/') || type === 'application/pdf');
  return Promise.all(
    readable.map(async (file) => {
      const body = await (attachments as AttachmentStore).stream(file);
      return (await readFileText({ ...file, body }, new AbortController().signal, LONGEST_FILE)).text;
    }),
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
