/*
 * Passes the owner's WhatsApp requests for one vorl on to the runtime, with bodies checked first,
 * and answers with what the runtime returns.
 */
import { z } from 'zod';
import { readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

export type {
  SelfCheckReport,
  WhatsAppCheck,
  WhatsAppStatus,
  WhatsAppView,
} from '../../core/channels/whatsapp/whatsapp-types.ts';

/**
 * A missing acknowledged reaches setEnabled as undefined, not as false.
 */
export const switchBody = z.object({ enabled: z.boolean(), acknowledged: z.boolean().optional() });
/**
 * An empty list is valid, and so are up to 200 chats.
 */
export const mutedBody = z.object({ chats: z.array(z.string().max(200)).max(200) });

export function whatsappRoutes({ app, runtime: { whatsapp }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/whatsapp', (c) => c.json(whatsapp.view(vorlOf(c).id)));

  app.put('/api/vorls/:id/whatsapp', async (c) => {
    // The vorl is looked up before the body is read, so an error about the vorl comes first.
    const vorl = vorlOf(c);
    const { enabled, acknowledged } = await readJsonBody(c, switchBody);
    return c.json(whatsapp.setEnabled(vorl.id, enabled, acknowledged));
  });

  app.post('/api/vorls/:id/whatsapp/check', async (c) => c.json(await whatsapp.check(vorlOf(c).id)));

  app.put('/api/vorls/:id/whatsapp/muted', async (c) => {
    const vorl = vorlOf(c);
    const { chats } = await readJsonBody(c, mutedBody);
    return c.json(whatsapp.setMuted(vorl.id, chats));
  });
}
