// A vorl's apps: MCP servers and skills.

import { z } from 'zod';
import { draftFromFolder, draftsFromConfig } from '../../core/apps/manifests.ts';
import { readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import { effectSchema } from '../schemas.ts';

/**
 * The first shape that fits is taken, so a body with both `config` and `folder` counts as a
 * config, and its folder is dropped.
 */
export const appSource = z.union([
  z.object({
    config: z.record(z.string(), z.unknown()),
    /** Typed by the owner, who then chose the rest, too: it isn't just a text that was pasted. */
    name: z.string().max(40).optional(),
  }),
  z.object({ folder: z.string().min(1).max(1000) }),
]);
export type AppSource = z.input<typeof appSource>;

export const appChange = z.object({
  enabled: z.boolean().optional(),
  effects: z.record(z.string(), effectSchema.nullable()).optional(),
});

export function appRoutes({ app, runtime: { plugins, log }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/apps', (c) => c.json(plugins.list(vorlOf(c).id)));

  app.post('/api/vorls/:id/apps', async (c) => {
    // Comes before the body is read, so an unknown vorl is refused with 404 whatever was sent.
    const { id: vorlId } = vorlOf(c);
    const source = await readJsonBody(c, appSource);
    // A config can give several drafts and a folder gives one, which is wrapped in a list so that
    // both are installed in the same way.
    const drafts =
      'config' in source
        ? draftsFromConfig(source.config, source.name)
        : [await draftFromFolder(source.folder)];
    // A name of spaces passes the schema but is blank once trimmed, so it doesn't count as chosen
    // by the owner. Neither does a folder.
    const apps = plugins.install(vorlId, drafts, { keysChosen: 'config' in source && !!source.name?.trim() });
    // Connecting needs the ids that installing gives. The connections are made side by side, and
    // the answer waits for the slowest.
    const added = await Promise.all(apps.map(({ id }) => plugins.connect(vorlId, id)));
    log.info('apps added', { vorlId, apps: added.map(({ title }) => title) });
    return c.json(added, 201);
  });

  app.patch('/api/vorls/:id/apps/:appId', async (c) => {
    const { id } = vorlOf(c);
    const change = await readJsonBody(c, appChange);
    // The update's result goes through `plugins.view` before it is sent, rather than going out as
    // it is.
    return c.json(plugins.view(plugins.update(id, c.req.param('appId'), change)));
  });

  app.post('/api/vorls/:id/apps/:appId/connect', async (c) =>
    c.json(await plugins.connect(vorlOf(c).id, c.req.param('appId'))),
  );

  app.delete('/api/vorls/:id/apps/:appId', async (c) => {
    await plugins.remove(vorlOf(c).id, c.req.param('appId'));
    return c.json({ ok: true });
  });
}
