/*
 * Lists a vorl's documents, shows one with its sources and project title, and deletes one, with
 * `found` refusing an id that isn't there.
 */
import { sitesShown } from '../../core/tools/made-up-addresses.ts';
import { found } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

const MISSING = "That document isn't here.";

export function documentRoutes({ app, runtime, vorlOf }: RouteContext): void {
  const { store } = runtime;

  app.get('/api/vorls/:id/documents', (c) => c.json(store.listDocumentItems(vorlOf(c).id)));

  app.get('/api/documents/:id', (c) => {
    const document = found(store.getDocument(c.req.param('id')), MISSING);
    // A document may have no task, or one that can't be found any more; `projectTitle` is null in
    // both cases.
    const project = document.taskId ? store.getTask(document.taskId) : null;
    const sources = document.sources.map((source) => ({ ...source, site: sitesShown(source.url) }));
    return c.json({ ...document, sources, projectTitle: project?.title ?? null });
  });

  app.delete('/api/documents/:id', (c) => {
    found(runtime.documents.delete(c.req.param('id')), MISSING);
    return c.json({ ok: true });
  });
}
