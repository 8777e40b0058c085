import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import type { Context, Hono } from 'hono';
import { compress } from 'hono/compress';

/**
 * What the page may load: all of it from here. Pictures of the web come through `/api/img`, so one that a message or a
 * site names can't call other addresses. Only speech models are fetched from elsewhere, by our own scripts.
 */
const PAGE_RULES = [
  "default-src 'self'",
  // A worklet that listens to the microphone is made on the spot.
  "script-src 'self' blob:",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "style-src 'self' 'unsafe-inline'",
  'connect-src *',
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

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
      if (path.endsWith('.html')) c.header('content-security-policy', PAGE_RULES);
      // What was typed just then was meant for that site (see `input-from-elsewhere.ts`).
      if (isFromElsewhere(c)) c.header('server-timing', 'elsewhere');
    },
  });
  const isOfTheApi = (path: string) => /^\/(api|hooks)(\/|$)/.test(path);
  app.get('/*', compress(), (c, next) => (isOfTheApi(c.req.path) ? next() : page(c, next)));
}

/** Another site opened it. Browsers tell that only of what they fetch from this computer or over https. */
const isFromElsewhere = (c: Context): boolean =>
  ['cross-site', 'same-site'].includes(c.req.header('sec-fetch-site') ?? '');
