/** What the owner typed to connect a mail account. */
export interface MailForm {
  /** A preset's id, or "custom". */
  provider: string;
  address: string;
  password: string;
  label: string;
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

export interface MailServer {
  host: string;
  port: number;
  /** Encrypted from the first byte; otherwise the connection turns encrypted after its greeting. */
  secure: boolean;
}

export function mailServer(host: string, port: string, protocol: 'imap' | 'smtp'): MailServer | null {
  const name = host.trim();
  const number = /^\d+$/.test(port.trim()) ? Number(port) : 0;
  if (!name || number < 1 || number > 65535) return null;
  return { host: name, port: number, secure: protocol === 'imap' ? number !== 143 : number === 465 };
}
