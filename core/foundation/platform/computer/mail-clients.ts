/** The libraries that speak mail, each loaded when it is first needed. */
const clients = {
  imap: async () => (await import('imapflow')).ImapFlow,
  smtp: async () => (await import('nodemailer')).createTransport,
  parser: async () => (await import('mailparser')).simpleParser,
};

/** Null on a device that can't reach mail servers. */
export const mailClients: typeof clients | null = clients;
