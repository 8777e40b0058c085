import { collapseSpaces } from '../../foundation/text/text.ts';
import type { InboxItem, InboxSource, InboxSourceProvider } from '../inbox/inbox-types.ts';
import type { MailAccount } from './mail-accounts.ts';
import type { MailService } from './mail-service.ts';
import { stripInvisible } from './plain-lines.ts';
import { MailProblem, type NewHeader } from './transport.ts';

const LONGEST_MESSAGE_ID = 180;

/** Each of a vorl's mail accounts is a source. */
export function mailInbox(mail: MailService): InboxSourceProvider {
  return { sourcesFor: (vorlId) => mail.accounts.list(vorlId).map((account) => mailSource(mail, account)) };
}

function mailSource(mail: MailService, account: MailAccount): InboxSource {
  const source: InboxSource = {
    id: `mail:${account.id}`,
    kind: 'email',
    label: account.label,
    async poll(signal) {
      const { mails, keepPlace } = await mail.newSince(account.id, signal).catch((error) => {
        throw error instanceof MailProblem ? error : new Error("I couldn't check this account for new mail.");
      });
      source.keepPlace = keepPlace;
      return mails.map((header) => mailInboxItem(source.id, header));
    },
  };
  return source;
}

function mailInboxItem(sourceId: string, { ref, from, messageId, ...header }: NewHeader): InboxItem {
  const hasId = messageId && messageId.length <= LONGEST_MESSAGE_ID;
  return {
    sourceId,
    itemId: hasId ? messageId : `${ref.folder}:${ref.uidValidity}:${ref.uid}`,
    from: stripInvisible(from?.name || from?.address || 'Someone'),
    fromAddress: from?.address,
    subject: collapseSpaces(stripInvisible(header.subject)),
    snippet: header.snippet,
    receivedAt: header.date ?? undefined,
    unread: !header.seen,
    automated: header.automated,
    threadKey: header.threadKey ?? undefined,
    replied: header.answered,
  };
}
