// The logins and keys that the owner saves for a vorl to use unseen. No answer holds their values.

import { z } from 'zod';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { HttpError, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/**
 * A given origin has to parse as a URL. Null and a missing field both pass, for origin and
 * username alike.
 */
export const secretBody = z.object({
  name: z.string().min(1).max(64),
  kind: z.enum(['login', 'token']),
  value: z.string().min(1).max(10_000),
  origin: z.url().nullish(),
  username: z.string().max(256).nullish(),
});

export type NewSecretBody = z.input<typeof secretBody>;

export function secretRoutes({ app, runtime: { plugins, vault }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/secrets', (c) => c.json(vault.list(vorlOf(c).id)));

  app.post('/api/vorls/:id/secrets', async (c) => {
    const vorl = vorlOf(c);
    const secret = await readJsonBody(c, secretBody);
    // Reading the body stays outside the try, so its own errors keep their status. Whatever the
    // vault throws is turned into an HttpError with that error's text.
    try {
      return c.json(vault.put({ ...secret, vorlId: vorl.id }), 201);
    } catch (error) {
      throw new HttpError(errorMessage(error));
    }
  });

  app.delete('/api/vorls/:id/secrets/:secretId', (c) => {
    // A falsy answer means that nothing was deleted under that id for this vorl, and becomes a
    // 404.
    if (!plugins.deleteKey(vorlOf(c).id, c.req.param('secretId')))
      throw new HttpError('Secret not found.', 404);
    return c.json({ ok: true });
  });
}
