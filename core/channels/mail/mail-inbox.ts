/*
 * Turns a vorl's mail accounts into sources for the inbox. A poll fetches the new headers through
 * the mail service, asks which of their senders the account has written to, and makes one inbox
 * item of each header. It doesn't move the account's place itself: it leaves `keepPlace` on the
 * source, and until that is called, the next poll gets the same mails again.
 */
import { collapseSpaces } from '../../foundation/text/text.ts';
import { seenText } from '../../foundation/text/unseen.ts';
import { MAYBE_FORGED } from '../../tools/what-was-read.ts';
import type { InboxItem, InboxSource, InboxSourceProvider } from '../inbox/inbox-types.ts';
import type { MailAccount } from './mail-accounts.ts';
import type { MailService } from './mail-service.ts';
import { MailProblem, type NewHeader } from './transport.ts';

const LONGEST_MESSAGE_ID = 180;
/** For so many senders at once it is looked up whether the owner has written to them. */
const MOST_LOOKED_UP = 20;

/** Each of a vorl's mail accounts is a source. */
export function mailInbox(mail: MailService): InboxSourceProvider {
  return { sourcesFor: (vorlId) => mail.accounts.list(vorlId).map((account) => mailSource(mail, account)) };
}

function mailSource(mail: MailService, account: MailAccount): InboxSource {
  const source: InboxSource = {
    id: `mail:${account.id}`,
    kind: 'email',
    label: account.label,
    timeoutMs: 60_000,
    async poll(signal) {
      // A `MailProblem` keeps its own words; any other error is replaced by a general sentence.
      const { mails, keepPlace } = await mail.newSince(account.id, signal).catch((error) => {
        throw error instanceof MailProblem ? error : new Error("I couldn't check this account for new mail.");
      });
      // Each poll replaces the one before, so it belongs to the mails of the latest look.
      source.keepPlace = keepPlace;
      const known = await knownAmong(mail, account, mails);
      return mails.map((header) => ({
        ...mailInboxItem(source.id, header),
        fromKnown: !header.maybeForged && known.has(header.from?.address),
      }));
    },
  };
  return source;
}

async function knownAmong(
  mail: MailService,
  account: MailAccount,
  mails: NewHeader[],
): Promise<Set<string | undefined>> {
  const people = mails.flatMap(({ seen, automated, from }) =>
    seen || automated || !from ? [] : from.address,
  );
  // Takes the last 20 different addresses. Of 25 senders, the first five aren't looked up and
  // count as unknown.
  const addresses = [...new Set(people)].slice(-MOST_LOOKED_UP);
  if (addresses.length === 0) return new Set();
  return new Set((await mail.writtenTo(account, addresses)).map(({ address }) => address));
}

function mailInboxItem(
  sourceId: string,
  { ref, from, maybeForged, messageId, ...header }: NewHeader,
): InboxItem {
  // A missing or overlong message id is replaced by the mail's place, such as INBOX:7:9.
  const hasId = messageId && messageId.length <= LONGEST_MESSAGE_ID;
  return {
    sourceId,
    itemId: hasId ? messageId : `${ref.folder}:${ref.uidValidity}:${ref.uid}`,
    from: seenText(from?.name || from?.address || 'Someone') + (maybeForged ? MAYBE_FORGED : ''),
    fromAddress: maybeForged ? undefined : from?.address,
    subject: collapseSpaces(seenText(header.subject)),
    snippet: header.snippet,
    receivedAt: header.date ?? undefined,
    unread: !header.seen,
    automated: header.automated,
    threadKey: header.threadKey ?? undefined,
    replied: header.answered,
  };
}
