// The mail services whose servers Kelvo knows, and how to get an app password at each.

export interface MailServer {
  host: string;
  port: number;
  /** TLS from the first byte; otherwise STARTTLS, which is then required. */
  secure: boolean;
}

/**
 * Ties the domains of mail addresses to the servers behind them and to the words that lead someone
 * to a password. providerOf goes from an address to an id, and presetFor from that id to the whole
 * entry.
 */
export interface MailPreset {
  id: string;
  /**
   * Matched whole against a lowercased domain, so an entry is written in lowercase, without "@",
   * and a subdomain needs an entry of its own. An empty list is never matched by an address.
   */
  domains: string[];
  name: string;
  /**
   * Null, as smtp is too, where the servers can't be known beforehand and have to come from
   * somewhere else.
   */
  imap: MailServer | null;
  smtp: MailServer | null;
  /**
   * In the order they are to be done: with Gmail and Yahoo, two-step verification has to be on
   * before an app password can be made.
   */
  steps: string[];
  /** Where the app password is made. */
  link: string | null;
  note: string | null;
}

/**
 * Port and `secure` belong together: 993 and 465 speak TLS at once, while 587 starts in plain text
 * and moves up by STARTTLS, so changing one without the other breaks the connection. Ids and
 * domains appear once each; with a duplicate, the lookups below would take the earlier entry. The
 * entry "custom" has to keep its id, because providerOf falls back to it by that word.
 */
export const MAIL_PRESETS: MailPreset[] = [
  {
    id: 'gmail',
    domains: ['gmail.com', 'googlemail.com'],
    name: 'Gmail',
    imap: { host: 'imap.gmail.com', port: 993, secure: true },
    smtp: { host: 'smtp.gmail.com', port: 465, secure: true },
    steps: [
      "Turn on 2-step verification for your Google account, if it isn't on yet (myaccount.google.com/security).",
      'Open myaccount.google.com/apppasswords and make an app password. Call it Vorls.',
      "Copy the 16 letters Google shows you and paste them below. Your usual Google password won't work.",
    ],
    link: 'https://myaccount.google.com/apppasswords',
    note: 'With a Google Workspace account (work or school), your administrator has to allow app passwords.',
  },
  {
    id: 'icloud',
    domains: ['icloud.com', 'me.com', 'mac.com'],
    name: 'iCloud Mail',
    imap: { host: 'imap.mail.me.com', port: 993, secure: true },
    smtp: { host: 'smtp.mail.me.com', port: 587, secure: false },
    steps: [
      'Sign in at account.apple.com and open Sign-In and Security.',
      'Choose App-Specific Passwords and make one. Call it Vorls.',
      "Paste it below. It looks like abcd-efgh-ijkl-mnop. Your Apple ID password won't work.",
    ],
    link: 'https://account.apple.com',
    note: null,
  },
  {
    id: 'yahoo',
    domains: ['yahoo.com', 'yahoo.co.uk', 'yahoo.co.za', 'ymail.com'],
    name: 'Yahoo Mail',
    imap: { host: 'imap.mail.yahoo.com', port: 993, secure: true },
    smtp: { host: 'smtp.mail.yahoo.com', port: 465, secure: true },
    steps: [
      "Open your Yahoo account's security page (login.yahoo.com/account/security).",
      "Turn on two-step verification if it's off, then choose Generate app password.",
      'Name it Vorls, and paste the password Yahoo shows you below.',
    ],
    link: 'https://login.yahoo.com/account/security',
    note: null,
  },
  {
    id: 'fastmail',
    domains: ['fastmail.com', 'fastmail.fm'],
    name: 'Fastmail',
    imap: { host: 'imap.fastmail.com', port: 993, secure: true },
    smtp: { host: 'smtp.fastmail.com', port: 465, secure: true },
    steps: [
      'In Fastmail, open Settings, then Privacy & Security, then Integrations.',
      'Choose New app password. Call it Vorls, and give it access to Mail (IMAP/SMTP).',
      'Paste the password below.',
    ],
    link: 'https://app.fastmail.com/settings/security/integrations',
    note: null,
  },
  {
    id: 'outlook',
    domains: ['outlook.com', 'hotmail.com', 'live.com', 'msn.com'],
    name: 'Outlook or Microsoft 365',
    imap: { host: 'outlook.office365.com', port: 993, secure: true },
    smtp: { host: 'smtp.office365.com', port: 587, secure: false },
    steps: [
      "Sign in to your Microsoft account's security settings (account.microsoft.com/security) and turn on two-step verification.",
      "Look for App passwords and make one. If you can't find it, your account doesn't allow them.",
      'Paste the password below.',
    ],
    link: 'https://account.microsoft.com/security',
    note: "Microsoft is moving accounts to a different kind of sign-in that Vorls doesn't support yet. This works only if your account still accepts an app password: a personal account can often make one, but most work and school accounts can't. If Microsoft turns it down, there's nothing wrong on your side.",
  },
  {
    id: 'custom',
    domains: [],
    name: 'Another email service',
    imap: null,
    smtp: null,
    steps: [
      "Look in your email provider's help pages for its IMAP and SMTP server names and ports.",
      'If it offers app passwords, make one for Vorls and use it here. Otherwise use your email password.',
    ],
    link: null,
    note: "Vorls only connects over an encrypted connection. A server that can't do that is refused.",
  },
];

/**
 * The id has to match exactly, case included; an unknown one gives null. A preset that is found
 * may still lack servers: "custom" has null for both.
 */
export function presetFor(id: string): MailPreset | null {
  return MAIL_PRESETS.find((preset) => preset.id === id) ?? null;
}

export function providerOf(address: string): string {
  // The last "@" is the one before the domain, as a quoted local part may hold others. Without any
  // "@" the index is -1, so the slice starts at 0 and the whole text is taken as the domain.
  const domain = address.slice(address.lastIndexOf('@') + 1).toLowerCase();
  return MAIL_PRESETS.find(({ domains }) => domains.includes(domain))?.id ?? 'custom';
}
