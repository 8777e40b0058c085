export interface WebmailProvider {
  id: string;
  name: string;
  /** The inbox address. */
  url: string;
  /** The domain whose sign-in in a vorl's browser shows that the vorl can read this mail. */
  site: string;
}

export const WEBMAIL_PROVIDERS = [
  { id: 'gmail', name: 'Gmail', url: 'https://mail.google.com/', site: 'google.com' },
  { id: 'outlook', name: 'Outlook', url: 'https://outlook.live.com/mail/', site: 'live.com' },
  { id: 'microsoft365', name: 'Microsoft 365', url: 'https://outlook.office.com/mail/', site: 'office.com' },
  { id: 'icloud', name: 'iCloud Mail', url: 'https://www.icloud.com/mail/', site: 'icloud.com' },
  { id: 'yahoo', name: 'Yahoo Mail', url: 'https://mail.yahoo.com/', site: 'yahoo.com' },
] as const satisfies WebmailProvider[];

export type WebmailId = (typeof WEBMAIL_PROVIDERS)[number]['id'];

export const WEBMAIL_IDS = WEBMAIL_PROVIDERS.map((provider) => provider.id);
