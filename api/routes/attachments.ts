// Files on their way between the owner and a chat, and the recordings of spoken replies.

import type { Context } from 'hono';
import { type Attachment, refOf } from '../../core/files/attachments.ts';
import { showsInline } from '../../core/files/file-types.ts';
import {
  PREVIEW_LIMITS,
  PreviewError,
  previewWorkbook,
} from '../../core/files/workbooks/spreadsheet-preview.ts';
import { isWorkbook } from '../../core/foundation/vocabulary/sheets.ts';
import { sameOriginOnly } from '../access.ts';
import { decodeFileName, downloadHeaders, parseRange } from '../downloads.ts';
import { found, HttpError, queryOf, readLimitedBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

export function attachmentRoutes({ app, runtime, vorlOf }: RouteContext): void {
  // Looked up at each call and not when the routes are built, so a runtime without attachments
  // still starts, and a route that needs them answers 404 with this sentence.
  const files = () => found(runtime.attachments, "This device doesn't keep attachments yet.");
  const idOf = (c: Context) => c.req.param('id') ?? '';
  const fileOf = (c: Context) => found(files().get(idOf(c)), "That file isn't here.");

  app.post('/api/vorls/:id/attachments', async (c) => {
    // Both this and the vorl are settled before the body is read, so a request that can't succeed
    // is refused without taking in its upload.
    const { fileBytes } = files().limits;
    const vorl = vorlOf(c);
    const bytes = await readLimitedBody(c.req.raw, fileBytes);
    const name = decodeFileName(c.req.header('x-file-name'));
    return c.json(refOf(await files().add(vorl.id, { name, bytes, source: 'owner' })), 201);
  });

  app.get('/api/attachments/:id', async (c) => {
    // Comes before the lookup, so a page from another site gets the same refusal whether or not
    // the file exists.
    sameOriginOnly(c);
    const file = fileOf(c);
    const headers = headersOf(file, queryOf(c, 'download') === '1');
    // Null sends the whole file with 200 and a range sends a part with 206. A range that can't be
    // met ends in a 416 that names the size, so the browser can ask again.
    const range = parseRange(c.req.header('range'), file.bytes);
    if (range === 'unsatisfiable') {
      return c.body(null, 416, {
        ...headers,
        'content-length': '0',
        'content-range': `bytes */${file.bytes}`,
      });
    }
    if (range) {
      // Replaces the full length set by downloadHeaders. Both ends count, hence the 1: bytes 2 to
      // 4 of 10 have a length of 3.
      headers['content-length'] = String(range.end - range.start + 1);
      headers['content-range'] = `bytes ${range.start}-${range.end}/${file.bytes}`;
    }
    // HEAD gets the same status and headers without the file being opened.
    const body = c.req.method === 'HEAD' ? null : await files().stream(file, range ?? undefined);
    return new Response(body, { status: range ? 206 : 200, headers });
  });

  app.get('/api/attachments/:id/preview', async (c) => {
    sameOriginOnly(c);
    const file = fileOf(c);
    if (!isWorkbook(file)) {
      throw new HttpError("That kind of file can't be previewed here. Download it to open it.", 415);
    }
    // Judged by the size on record, before the whole file is read into memory.
    if (file.bytes > PREVIEW_LIMITS.fileBytes) {
      throw new HttpError('That spreadsheet is too big to preview. Download it to open it.', 413);
    }
    // The catch covers the preview alone; a failed read passes by it unchanged. A PreviewError
    // keeps its own message, and any other failure becomes a 415.
    const preview = await previewWorkbook(await files().read(file)).catch((error) => {
      if (error instanceof PreviewError) throw error;
      throw new HttpError("That spreadsheet can't be read to preview it. Download it to open it.", 415);
    });
    return c.json(preview, 200, { 'cache-control': 'private, no-store' });
  });

  app.delete('/api/attachments/:id', async (c) => {
    const file = fileOf(c);
    // Only a file that the owner uploaded and that no message holds yet can be removed here.
    if (file.messageId || file.source !== 'owner')
      throw new HttpError('That file is in the chat already.', 409);
    await files().remove(file);
    return c.json({ ok: true });
  });

  app.post('/api/messages/:id/voice/claim', (c) => {
    // Called for its refusal alone: without a place for attachments, a reply would be claimed for
    // a recording that can't be kept.
    files();
    return c.json({ claimed: runtime.voiceReplies.claim(idOf(c)) });
  });

  app.post('/api/messages/:id/voice', async (c) => {
    const bytes = await readLimitedBody(c.req.raw, files().limits.madeBytes);
    const seconds = Number(c.req.header('x-voice-seconds'));
    const listed = c.req.header('x-voice-peaks')?.split(',') ?? [];
    // Blank parts have to go before the conversion, since `Number('')` is 0 and would pass for a
    // peak. From "5,x,,70" the gap goes first, then "x" as NaN, which leaves 5 and 70.
    const peaks = listed
      .filter((peak) => peak.trim())
      .map(Number)
      .filter(Number.isFinite);
    return c.json(await runtime.voiceReplies.finish(idOf(c), { bytes, seconds, peaks }));
  });

  app.post('/api/messages/:id/voice/failed', (c) => c.json(runtime.voiceReplies.fail(idOf(c))));
}

/**
 * A file is shown in place only if its type allows it and no download was asked for. Spreading
 * `false` adds nothing, so a PDF simply goes without the sandbox policy.
 */
function headersOf(file: Attachment, download: boolean): Record<string, string> {
  return {
    ...downloadHeaders(file, !download && showsInline(file.type)),
    'accept-ranges': 'bytes',
    // A browser's own PDF reader doesn't open in a sandbox.
    ...(file.type !== 'application/pdf' && { 'content-security-policy': "default-src 'none'; sandbox" }),
  };
}
