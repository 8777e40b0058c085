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
const IN_VIEW = 10;

interface Needs {
  bus: EventBus;
  store: Store;
  writing: Writing;
  state: RuntimeState;
  log: Logger;
  mail: Pick<MailService, 'accounts' | 'writtenTo'>;
}

/** Adds a line below a vorl's words whose bank account stands only in mail from people whom the owner never wrote to. */
export function warnOfStrangersAccounts(needs: Needs): void {
  const { bus, state, log } = needs;
  bus.subscribe((event) => {
    if (event.type !== 'message.created' || event.synced) return;
    const { role, kind, text } = event.message;
    if (role !== 'vorl' || (kind !== 'text' && kind !== 'result') || bankAccountsIn(text).length === 0)
      return;
    const tell = (error: unknown) =>
      log.warn("couldn't check whose bank account that is", { error: errorMessage(error) });
    state.inBackground(warn(needs, event.message).catch(tell));
  });
}

async function warn(needs: Needs, { vorlId, text, taskId, channel }: Message): Promise<void> {
  const { store, writing } = needs;
  const [asked = ''] = store.recentOwnerTexts(vorlId, 1);
  if (ASKS_FOR_OWN.test(asked)) return;
  const way = { ownerMessage: null, task: store.getTask(taskId ?? ''), shown: asked };
  const senders = [...new Set(bankAccountsIn(text))].map((account) =>
    (readsWithAccount(store, account, way) ?? []).flatMap(({ author, hosts: [from = ''] }) =>
      author === 'letter' && from.includes('@') ? from.toLowerCase() : [],
    ),
  );
  const known = await knownAmong(needs, senders.flat());
  const strangers = senders.filter((all) => !all.some((one) => known.has(one))).flat();
  if (strangers.length === 0) return;
  const line = `I found no mail of yours to ${[...new Set(strangers)].join(' or ')}, who sent that account number. Before you pay, check it by phone, with a number that you already had.`;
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
