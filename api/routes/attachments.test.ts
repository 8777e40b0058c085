/*
 * Sends files through the real routes and checks what is stored, how it is served and when it is
 * cleared away. setUp gives a test its own runtime, app and vorl, with post for raw requests and
 * upload for one that is expected to work. Refusals are checked by status and sentence together
 * with what is left on disk, and the sweeps by moving the clock and waiting for the lifecycle to
 * be idle.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AttachmentRef } from '../../core/foundation/vocabulary/message-data.ts';
import { filesRuntime } from '../../tests/fixtures/files-runtime.ts';
import { createApp } from '../app.ts';

/**
 * Enough of a WAV header to be recognized by its first bytes; the four zeros stand where the size
 * belongs.
 */
const WAV = 'RIFF\0\0\0\0WAVEfmt ';

function setUp(options?: Parameters<typeof filesRuntime>[0]) {
  const kelvo = filesRuntime(options);
  const app = createApp(kelvo.runtime);
  // A request whose body is a stream can't be made without `duplex: 'half'`.
  const post = (path: string, body?: BodyInit, headers?: Record<string, string>) =>
    app.request(path, { method: 'POST', body, headers, duplex: 'half' } as RequestInit);
  const uploads = `/api/vorls/${kelvo.vorl.id}/attachments`;
  const upload = async (name: string, body: BodyInit): Promise<AttachmentRef> =>
    (await post(uploads, body, { 'x-file-name': encodeURIComponent(name) })).json();
  return { ...kelvo, app, post, uploads, upload };
}

// The bytes outweigh the ending: fake.pdf with only words in it is plain text, and sound.html with
// a WAV header is audio. Where the bytes are just text, the ending can still decide, as for
// list.csv. Types that could run as a page are sent as attachments.
test.each([
  ['cat.png', '<!-- hi --><html><script>alert(1)</script>', 'text/html', 'attachment'],
  ['cat.txt', '<?xml version="1.0"?>\n<svg onload="alert(1)">', 'image/svg+xml', 'attachment'],
  ['page.html', 'Hello <img onerror=alert(1)>', 'text/html', 'attachment'],
  ['fake.pdf', 'only words', 'text/plain', 'inline'],
  ['list.csv', 'a,b', 'text/csv', 'inline'],
  ['sound.html', WAV, 'audio/wav', 'inline'],
  ['photo.jpg', '\0\x01\x02', 'application/octet-stream', 'attachment'],
])('%s holding %j is %s, sent as %s in a sandbox', async (name, body, type, disposition) => {
  const { app, upload } = setUp();
  const file = await upload(name, body);
  expect(file).toMatchObject({ name, type });
  const { headers } = await app.request(`/api/attachments/${file.id}`);
  expect(headers.get('content-disposition')).toMatch(new RegExp(`^${disposition};`));
  expect(headers.get('content-security-policy')).toBe("default-src 'none'; sandbox");
});

test('a name keeps no folders and nothing that disguises its ending', async () => {
  const { upload } = setUp();
  expect((await upload('../../Früh\u202efdp.exe', 'x')).name).toBe('Frühfdp.exe');
  // The cut shortens the stem and keeps the ending: 116 letters and the 4 characters of ".txt"
  // make 120.
  expect((await upload(`${'a'.repeat(300)}.txt`, 'x')).name).toMatch(/^a{116}\.txt$/);
});

/**
 * A function, because a stream can be read just once. It fails at the first read.
 */
const breaksOff = () => new ReadableStream({ pull: (stream) => stream.error(new Error('aborted')) });

// A declared length over the limit is refused unread: had the broken stream been touched, the
// status would be 400 and not 413. A declared 5 gets past that check, so the bytes are counted as
// well. The last case fits the limit for a file but not the room of its vorl.
test.each<[string, () => BodyInit, Record<string, string>, number, string]>([
  ['empty', () => '', {}, 400, 'That file is empty.'],
  ['said to be large', breaksOff, { 'content-length': '3000000' }, 413, 'more than 2 MB'],
  ['larger than said', () => 'x'.repeat(2_000_001), { 'content-length': '5' }, 413, 'more than 2 MB'],
  ['broken off', breaksOff, {}, 400, "didn't arrive whole"],
  ['beyond the room', () => 'x'.repeat(1_500_000), {}, 413, 'keeping 1 MB of files already'],
])('an upload that is %s gets a sentence and leaves nothing', async (_, body, headers, status, sentence) => {
  const { post, uploads, kept } = setUp({ limits: { fileBytes: 2_000_000, perVorlBytes: 1_000_000 } });
  const answer = await post(uploads, body(), headers);
  expect([answer.status, (await answer.json()).error]).toEqual([status, expect.stringContaining(sentence)]);
  expect(kept()).toEqual([]);
});

test('a file comes whole or in part, only to own pages, and only while it is there', async () => {
  const { app, upload, dataDir, vorl } = setUp();
  const { id } = await upload('a.txt', '0123456789');
  const get = async (headers: Record<string, string>) => {
    const answer = await app.request(`/api/attachments/${id}`, { headers });
    return [answer.status, answer.headers.get('content-range'), await answer.text()];
  };
  expect(await get({})).toEqual([200, null, '0123456789']);
  // Both ends are included, so 2 to 4 gives three bytes.
  expect(await get({ range: 'bytes=2-4' })).toEqual([206, 'bytes 2-4/10', '234']);
  // The last of ten bytes is number 9, so nothing starts at 10. The answer gives the size without
  // a range.
  expect(await get({ range: 'bytes=10-' })).toEqual([416, 'bytes */10', '']);
  expect(await get({ 'sec-fetch-site': 'cross-site' })).toContain(403);
  // Removes the file but not its record, so the route still finds the attachment and has to notice
  // that its bytes are gone.
  rmSync(join(dataDir, 'attachments', vorl.id, id));
  expect(await get({})).toContain(404);
});

test('a sent file stays; unsent ones and strays are swept, and all go with the vorl', async () => {
  const { app, upload, send, runtime, clock, kept, dataDir, vorl, owner } = setUp();
  const [sent, unsent, removed] = [await upload('a', 'a'), await upload('b', 'b'), await upload('c', 'c')];
  const other = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  // An attachment can be sent only in the vorl it was uploaded to. The failed try must not use it
  // up, as the next send relies on it.
  expect(() => runtime.conversations.send(other.id, '', 'web', { attachments: [sent.id] })).toThrow(
    "isn't here",
  );
  expect(send('', { attachments: [sent.id] }).data.attachments).toEqual([sent]);
  expect(() => send('', { attachments: [sent.id] })).toThrow('in the chat already');

  const remove = async ({ id }: AttachmentRef) =>
    (await app.request(`/api/attachments/${id}`, { method: 'DELETE' })).status;
  expect([await remove(sent), await remove(removed)]).toEqual([409, 200]);
  // A file without a record, which no upload made.
  writeFileSync(join(dataDir, 'attachments', vorl.id, 'att_stray0000'), 'x');
  // The stray goes at the first sweep, while b stays: it is unsent, but still new.
  await runtime.lifecycle.idle();
  expect(kept().sort()).toEqual([sent.id, unsent.id]);
  // After 24 hours the unsent file goes too. Being in a message is what keeps the other one.
  clock.advance(24 * 3_600_000);
  await runtime.lifecycle.idle();
  expect(kept()).toEqual([sent.id]);
  await runtime.removal.remove(vorl.id);
  expect(kept()).toEqual([]);
});

test('a spoken reply is claimed and handed in with its length and peaks', async () => {
  const { post, runtime, vorl } = setUp();
  const { id } = runtime.writing.postMessage({
    vorlId: vorl.id,
    text: 'Hi',
    data: { voiceReply: { status: 'pending', voice: 'heart' } },
  });
  // The reply is claimed before its recording is handed in, and it has to be pending, as set
  // above.
  expect(await (await post(`/api/messages/${id}/voice/claim`)).json()).toEqual({ claimed: true });
  // The "x" is no number and the gap is blank, so just 5 and 70 are left as peaks.
  const headers = { 'x-voice-seconds': '1.5', 'x-voice-peaks': '5,x,,70' };
  const { data } = await (await post(`/api/messages/${id}/voice`, WAV, headers)).json();
  expect(data.voiceNote).toMatchObject({ seconds: 1.5, peaks: [5, 70] });
});
