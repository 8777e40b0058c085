import type { NewMailAccount } from '../../../../core/channels/mail/mail-accounts.ts';
import type { MailServer } from '../../../../core/channels/mail/presets.ts';

/** What the owner typed to connect a mail account. */
export interface MailForm {
  /** A preset's id, or "custom". */
  provider: string;
  address: string;
  password: string;
  label: string;
  displayName: string;
  imapHost: string;
  imapPort: string;
  smtpHost: string;
  smtpPort: string;
}

/** The first thing to put right, or null. */
export function mailFormProblem(form: MailForm): string | null {
  const custom = form.provider === 'custom';
  if (!/^[^\s@]+@[^\s@]*\.[^\s@]{2,}$/.test(form.address.trim())) return 'Type your email address.';
  if (!form.password.trim()) return custom ? 'Type your password.' : 'Paste the app password.';
  if (custom && !mailServer(form.imapHost, form.imapPort, 'imap')) return 'Fill in the incoming server.';
  if (custom && !mailServer(form.smtpHost, form.smtpPort, 'smtp')) return 'Fill in the outgoing server.';
  return null;
}

/** The form as the core takes it; the password exactly as it was typed. */
export function newMailAccount(form: MailForm): NewMailAccount {
  const { provider, address, password, label, displayName } = form;
  const servers = {
    imap: mailServer(form.imapHost, form.imapPort, 'imap') ?? undefined,
    smtp: mailServer(form.smtpHost, form.smtpPort, 'smtp') ?? undefined,
  };
  return {
    provider,
    address: address.trim(),
    password,
    label: label.trim() || undefined,
    displayName: displayName.trim() || undefined,
    ...(provider === 'custom' && servers),
  };
}

export function mailServer(host: string, port: string, protocol: 'imap' | 'smtp'): MailServer | null {
  const name = host.trim();
  const number = /^\d+$/.test(port.trim()) ? Number(port) : 0;
  if (!name || number < 1 || number > 65535) return null;
  return { host: name, port: number, secure: protocol === 'imap' ? number !== 143 : number === 465 };
}
