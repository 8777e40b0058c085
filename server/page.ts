import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import type { Hono } from 'hono';
import { compress } from 'hono/compress';

/** Shows the built page beside the API, whose addresses never lead to it. */
export function servePage(app: Hono, folder: string): void {
  const page = serveStatic({
    root: folder,
    // Somebody typed it, unless it names a file.
    rewriteRequestPath: (path) => (/\.\w+$/.test(path) ? path : '/index.html'),
    // The name of an asset changes with its content, and the page names the current ones.
    onFound: (path, c) => {
      const isAsset = path.startsWith(join(folder, 'assets'));
      c.header('cache-control', isAsset ? 'public, max-age=31536000, immutable' : 'no-cache');
    },
  });
  const isOfTheApi = (path: string) => /^\/(api|hooks)(\/|$)/.test(path);
  app.get('/*', compress(), (c, next) => (isOfTheApi(c.req.path) ? next() : page(c, next)));
}
