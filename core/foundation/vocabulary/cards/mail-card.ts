// The cards that mail leaves in the chat.

/** What a card tells of a wait; without any of these it shows a mail that was sent. */
export const MAIL_NEWS = ['reply', 'from', 'expired', 'unseen', 'waiting'] as const;

export type MailCardData = {
  news?: (typeof MAIL_NEWS)[number];
  from?: string;
  to?: string[];
  cc?: string[];
  /** In a wait for any mail from someone, who that is. */
  subject?: string;
  body?: string;
  reply?: boolean;
  sentAt?: string;
  /** Addresses that the mail server refused. */
  rejected?: string[];
  watchId?: string;
  watch?: MailCardWatch | null;
  heard?: HeardMail | null;
  /** Why the owner waits for it. */
  note?: string;
};

/** How the wait for an answer stands. */
export interface MailCardWatch {
  status: 'watching' | 'heard' | 'stopped' | 'expired';
  until: string;
}

export interface HeardMail {
  from: string;
  fromAddress: string | null;
  subject: string;
  snippet: string;
  date: string;
  /** Nobody wrote it: an out-of-office answer or a receipt. */
  automated: boolean;
  id: string;
}
