/*
 * Shows how Slack is connected and lets the owner pair, unpair and switch notifications. Each
 * change goes through the link of the channel, and is answered with a view that is built afresh
 * afterwards. Without a channel the view can still be read, but changes end in a 409.
 */
import { z } from 'zod';
import type { SlackChannel } from '../../core/channels/slack/slack-channel.ts';
import { HttpError, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import type { SlackView } from '../views.ts';

export const notifyBody = z.object({ notify: z.boolean() });

export function slackRoutes({ app, runtime: { store } }: RouteContext, slack?: SlackChannel): void {
  const view = async (): Promise<SlackView> => {
    const { slackManifest } = await import('../../core/channels/slack/slack-manifest.ts');
    // The first vorl in the store lends its name; with no vorls it is 'Vorl'.
    const manifest = slackManifest(store.listVorls()[0]?.name ?? 'Vorl');
    return { configured: Boolean(slack), manifest, ...slack?.status() };
  };
  const link = () => {
    if (!slack) throw new HttpError("Slack isn't set up on the server.", 409);
    return slack.link;
  };

  app.get('/api/slack', async (c) => c.json(await view()));

  app.post('/api/slack/pairing', async (c) => {
    link().newPairingCode();
    return c.json(await view());
  });

  app.patch('/api/slack', async (c) => {
    // link() runs before the body is read, so a server without Slack answers 409 even to a
    // malformed body.
    link().setNotify((await readJsonBody(c, notifyBody)).notify);
    return c.json(await view());
  });

  app.delete('/api/slack/owner', async (c) => {
    link().unpair();
    return c.json(await view());
  });
}
