/*
 * Registers the routes for the mail accounts of a vorl: listing the known providers, and listing,
 * adding, testing and removing accounts. Accounts leave through `accountView`, not as the stored
 * record.
 */
import { z } from 'zod';
import { NO_SUCH_ACCOUNT } from '../../core/channels/mail/connected-accounts.ts';
import { accountView } from '../../core/channels/mail/mail-accounts.ts';
import { MAIL_PRESETS } from '../../core/channels/mail/presets.ts';
import { found, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

const server = z.object({
  host: z.string().min(1).max(253),
  port: z.int().min(1).max(65535),
  secure: z.boolean(),
});

/**
 * Only the address and password are required. `provider` must be the id of one of the presets, and
 * `imap` and `smtp` can each be given by hand.
 */
export const accountBody = z.object({
  address: z.string().min(1).max(254),
  password: z.string().min(1).max(500),
  provider: z.enum(MAIL_PRESETS.map(({ id }) => id)).optional(),
  imap: server.optional(),
  smtp: server.optional(),
  label: z.string().max(80).optional(),
  username: z.string().max(254).optional(),
  displayName: z.string().max(80).optional(),
});

export function mailRoutes({ app, runtime: { mail, writing }, vorlOf }: RouteContext): void {
  app.get('/api/mail/presets', (c) => c.json(MAIL_PRESETS));

  app.get('/api/vorls/:id/mail/accounts', (c) => c.json(mail.accounts.list(vorlOf(c).id).map(accountView)));

  app.post('/api/vorls/:id/mail/accounts', async (c) => {
    const vorl = vorlOf(c);
    const body = await readJsonBody(c, accountBody);
    return c.json(accountView(await mail.accounts.add(vorl.id, body)), 201);
  });

  app.post('/api/vorls/:id/mail/accounts/:aid/test', async (c) => {
    // Looks the account up together with the vorl from the path, then goes on with the ids of the
    // record found. An account that isn't there is refused before any test is run.
    const { vorlId, id } = found(mail.accounts.get(vorlOf(c).id, c.req.param('aid')), NO_SUCH_ACCOUNT);
    return c.json(accountView(await mail.accounts.test(vorlId, id)));
  });

  app.delete('/api/vorls/:id/mail/accounts/:aid', (c) => {
    const { vorlId, id } = found(mail.accounts.get(vorlOf(c).id, c.req.param('aid')), NO_SUCH_ACCOUNT);
    const ok = mail.accounts.remove(vorlId, id);
    // Comes after the removal, so windows that reload the list see it without the account.
    writing.listsChanged(vorlId);
    return c.json({ ok });
  });
}
