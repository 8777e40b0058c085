// Anybody can write under the name of somebody whom the owner has to pay. A card that pays tells whose account it is; who pays by
// themselves reads it here.

import type { MailService } from '../../channels/mail/mail-service.ts';
import type { AttachmentStore } from '../../files/attachments.ts';
import { readFileText } from '../../files/file-text.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { attachmentsOf } from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { strangePayeesIn } from '../../tools/payees-read.ts';
import type { RuntimeState } from '../ground/state.ts';

/** Who pays or rings a false bank loses everything. A parcel's number does nothing. */
const SPEAKS_OF_MONEY = new RegExp(
  `(?<!\\p{L})(?:${[
    '(?:re)?pay\\p{L}*|paid|owe\\p{L}*|accounts?|iban|transfer|deposit|invoices?|bills?|rent|money|\\p{L}*bank\\p{L}*|cards?|insurance',
    '(?:be)?zahl\\p{L}*|überweis\\p{L}*|konto|rechnung|geld|miete|\\p{L}*karte|versicherung|compte|virement|facture|argent|loyer|banque|carte|assurance',
    'pag\\p{L}*|cuenta|transferencia|factura|dinero|alquiler|banc[oa]|tarjeta|seguro|conto|bonifico|fattura|soldi|affitto|carta|assicurazione',
    'conta|fatura|dinheiro|renda|cartão|betaal\\p{L}*|betalen|rekening|factuur|huur|verzekering',
  ].join('|')})(?!\\p{L})`,
  'iu',
);
const LONGEST_FILE = 20_000;
const IN_VIEW = 10;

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
  const text = [message.text, ...(await filesOf(needs, message))].join('\n');
  if (!SPEAKS_OF_MONEY.test(`${asked}\n${text}`)) return;
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: asked };
  const senders = strangePayeesIn(store, text, way).map(({ reads }) =>
    reads.flatMap(({ author, hosts: [from = ''] }) =>
      author === 'letter' && from.includes('@') ? from.toLowerCase() : [],
    ),
  );
  const known = await knownAmong(needs, senders.flat());
  const strangers = senders.filter((all) => !all.some((one) => known.has(one))).flat();
  if (strangers.length === 0) return;
  const line = `I found no mail of yours to ${[...new Set(strangers)].join(' or ')}, who sent that. ${ADVICE}`;
  if (store.listMessages(vorlId, { limit: IN_VIEW }).some((message) => message.text === line)) return;
  writing.postMessage({ vorlId, kind: 'notice', text: line, channel });
}

const ADVICE =
  'Before you pay, call or pass it on, check it with a number that you already had, or on a letter that came by post.';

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

/** Those to whom the owner has written, and the owner. */
async function knownAmong({ store, mail }: Needs, senders: string[]): Promise<Set<string>> {
  if (senders.length === 0) return new Set();
  const accounts = store.listVorls().flatMap(({ id }) => mail.accounts.list(id));
  const written = await Promise.all(accounts.map((account) => mail.writtenTo(account, senders)));
  return new Set([...accounts, ...written.flat()].map(({ address }) => address.toLowerCase()));
}
