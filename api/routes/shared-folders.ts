// The folders that the owner shares with a vorl, and the files from there that it names in the chat.

import type { Context } from 'hono';
import { z } from 'zod';
import { isActiveContent, isShowable } from '../../core/files/file-types.ts';
import { FilesError } from '../../core/files/folders/files-error.ts';
import type { FileFacts } from '../../core/files/folders/shared-folders.ts';
import { sameOriginOnly } from '../access.ts';
import { downloadHeaders } from '../downloads.ts';
import { HttpError, queryOf, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/**
 * Bounds the length alone. Which words count as access is left to sharedFolders.
 */
const access = z.string().max(20);
export const newShare = z.object({ path: z.string().max(4096), access: access.optional() });
export const accessChange = z.object({ access });

export function sharedFolderRoutes({ app, runtime: { sharedFolders }, vorlOf }: RouteContext): void {
  app.get('/api/vorls/:id/folders', async (c) => {
    const { id } = vorlOf(c);
    const suggestions = await sharedFolders.suggestions(id);
    return c.json({ folders: sharedFolders.grants(id), suggestions });
  });

  app.post('/api/vorls/:id/folders', async (c) => {
    const { id } = vorlOf(c);
    // The access may be left out here and then reaches addGrant as undefined, while a later change
    // has to name one.
    const share = await readJsonBody(c, newShare);
    return c.json(await sharedFolders.addGrant(id, share.path, share.access), 201);
  });

  app.patch('/api/vorls/:id/folders/:folderId', async (c) => {
    const { id } = vorlOf(c);
    const change = await readJsonBody(c, accessChange);
    return c.json(sharedFolders.setGrantAccess(id, c.req.param('folderId'), change.access));
  });

  app.delete('/api/vorls/:id/folders/:folderId', (c) => {
    sharedFolders.removeGrant(vorlOf(c).id, c.req.param('folderId'));
    return c.json({ ok: true });
  });

  app.get('/api/vorls/:id/files/info', async (c) => {
    // The arguments are worked out before the promise exists, so an HttpError from askedFile
    // doesn't pass through refuseToOpen. The four fields are picked by name, so whatever else
    // fileInfo gives stays out of the answer.
    const { absolute, name, bytes, type } = await sharedFolders.fileInfo(...askedFile(c)).catch(refuseToOpen);
    return c.json({ absolute, name, bytes, type });
  });

  app.get('/api/vorls/:id/files', async (c) => {
    const asked = askedFile(c);
    // Hono hands HEAD requests to GET routes. For those the facts come from fileInfo, with no
    // body, and openRead is not called.
    const { body, ...facts } =
      c.req.method === 'HEAD'
        ? { ...(await sharedFolders.fileInfo(...asked).catch(refuseToOpen)), body: null }
        : await sharedFolders.openRead(...asked).catch(refuseToOpen);
    return new Response(body, { headers: fileHeaders(facts, queryOf(c, 'download') === '1') });
  });

  // The origin check comes first, before the vorl is looked up. The path is trimmed just to see
  // whether it is blank, and is passed on as it was sent.
  function askedFile(c: Context): [vorlId: string, path: string] {
    sameOriginOnly(c);
    const { id } = vorlOf(c);
    const path = queryOf(c, 'path');
    if (!path?.trim()) throw new HttpError('Say which file you mean.');
    return [id, path];
  }
}

/**
 * The second argument is true when the type is showable, isn't active content, and no download was
 * asked for. With download=1 it is false even for a type that could be shown.
 */
function fileHeaders(facts: FileFacts, download: boolean): Record<string, string> {
  return downloadHeaders(facts, !download && isShowable(facts.type) && !isActiveContent(facts.type));
}

/**
 * Returning never lets the catch calls above keep the type of the successful result. A FilesError
 * becomes 403 when its problem is 'private', else 404; other errors are thrown on unchanged.
 */
function refuseToOpen(error: unknown): never {
  throw error instanceof FilesError
    ? new HttpError(error.message, error.problem === 'private' ? 403 : 404)
    : error;
}
