// Anybody can write under the name of somebody whom the owner has to pay. A card that pays tells whose account it is; who pays by
// themselves reads it here.

import type { MailService } from '../../channels/mail/mail-service.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { bankAccountsIn } from '../../foundation/text/sensitive-data.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { readsWithAccount } from '../../tools/bank-accounts-read.ts';
import type { RuntimeState } from '../ground/state.ts';

/** "What's my IBAN?" is asked by who wants to be paid. */
const ASKS_FOR_OWN =
  /(?<!\p{L})(?:my|meine?|mon|mi|mio|meu|mijn) (?:own |bank )*(?:iban|account|konto|compte|cuenta|conto|conta|rekening)/iu;
/** Who rings a false bank tells it everything. */
const ASKS_FOR_BANK =
  /(?<!\p{L})(?:\p{L}*bank|ban(?:que|co|ca)|(?:credit|debit) cards?|insurance|kreditkarte|versicherung|assurance|seguro|assicurazione|verzekering)(?!\p{L})/iu;
const IN_VIEW = 10;

interface Needs {
  bus: EventBus;
  store: Store;
  writing: Writing;
  state: RuntimeState;
  log: Logger;
  mail: Pick<MailService, 'accounts' | 'writtenTo'>;
}

/** Each without what parts its digits. */
const phonesIn = (text: string): string[] =>
  (text.match(/\d[\d ()/.-]{5,}\d/g) ?? []).map((number) => number.replace(/\D/g, ''));

/** Adds a line below a vorl's words whose bank account, or a bank's phone number, stands only in mail from people whom the owner never wrote to. */
export function warnOfStrangersAccounts(needs: Needs): void {
  const { bus, state, log } = needs;
  bus.subscribe((event) => {
    if (event.type !== 'message.created' || event.synced) return;
    const { role, kind, text } = event.message;
    if (role !== 'vorl' || (kind !== 'text' && kind !== 'result')) return;
    if (bankAccountsIn(text).length === 0 && phonesIn(text).length === 0) return;
    const tell = (error: unknown) =>
      log.warn("couldn't check whose bank account that is", { error: errorMessage(error) });
    state.inBackground(warn(needs, event.message).catch(tell));
  });
}

async function warn(needs: Needs, { vorlId, text, taskId, channel }: Message): Promise<void> {
  const { store, writing } = needs;
  const [asked = ''] = store.recentOwnerTexts(vorlId, 1);
  const accounts = ASKS_FOR_OWN.test(asked) ? [] : bankAccountsIn(text);
  const find = accounts.length > 0 ? bankAccountsIn : phonesIn;
  const numbers = accounts.length > 0 ? accounts : ASKS_FOR_BANK.test(asked) ? phonesIn(text) : [];
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: asked };
  const senders = [...new Set(numbers)].map((number) =>
    (readsWithAccount(store, number, way, find) ?? []).flatMap(({ author, hosts: [from = ''] }) =>
      author === 'letter' && from.includes('@') ? from.toLowerCase() : [],
    ),
  );
  const known = await knownAmong(needs, senders.flat());
  const strangers = senders.filter((all) => !all.some((one) => known.has(one))).flat();
  if (strangers.length === 0) return;
  const advice =
    accounts.length > 0
      ? 'that account number. Before you pay, check it by phone, with a number that you already had.'
      : 'that phone number. Before you call, check it on your card or on a letter that came by post.';
  const line = `I found no mail of yours to ${[...new Set(strangers)].join(' or ')}, who sent ${advice}`;
  if (store.listMessages(vorlId, { limit: IN_VIEW }).some((message) => message.text === line)) return;
  writing.postMessage({ vorlId, kind: 'notice', text: line, channel });
}

/** Those to whom the owner has written, and the owner. */
async function knownAmong({ store, mail }: Needs, senders: string[]): Promise<Set<string>> {
  if (senders.length === 0) return new Set();
  const accounts = store.listVorls().flatMap(({ id }) => mail.accounts.list(id));
  const written = await Promise.all(accounts.map((account) => mail.writtenTo(account, senders)));
  return new Set([...accounts, ...written.flat()].map(({ address }) => address.toLowerCase()));
}
