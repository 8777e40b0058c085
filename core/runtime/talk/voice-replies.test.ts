import { beforeEach, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { Attachment, AttachmentStore } from '../../files/attachments.ts';
import { AttachmentError } from '../../files/attachments.ts';
import { ATTACHMENT_LIMITS } from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';

/**
 * Both values change on the way in: the seconds are rounded to 3.1 and the peak of 200 is cut to
 * 100.
 */
const recording = { bytes: new Uint8Array(4), seconds: 3.14, peaks: [10, 200] };

let kelvo: TestRuntime;
let reply: Message;
const files = new Map<string, Attachment>();
/** What the next file turns out to be. */
let type: string;

beforeEach(() => {
  files.clear();
  type = 'audio/wav';
  const attachments = {
    limits: ATTACHMENT_LIMITS,
    // Reads `type` when a file is added, so a test can still change it after the setup has run.
    // Empty bytes throw before anything enters the map.
    add: async (vorlId, { name, bytes, source }) => {
      if (bytes.length === 0) throw new AttachmentError('That file is empty.');
      const id = 'att_12345678';
      const file = {
        id,
        vorlId,
        messageId: null,
        name,
        type,
        bytes: bytes.length,
        source,
        sha256: '',
        createdAt: '',
      };
      files.set(id, file);
      return file;
    },
    remove: async ({ id }) => void files.delete(id),
    link: () => undefined,
  } satisfies Partial<AttachmentStore>;
  kelvo = testRuntime({ attachments: attachments as Partial<AttachmentStore> as AttachmentStore });
  reply = kelvo.context.writing.postMessage({
    vorlId: kelvo.vorl.id,
    text: 'Good morning!',
    data: { voiceReply: { status: 'pending', voice: 'heart' } },
  });
});

const stored = () => kelvo.store.getMessage(reply.id)?.data;

test('one device records a reply; another takes over when nothing came of it', () => {
  const { runtime, clock } = kelvo;
  // The second claim comes at the same clock time as the first, so it finds a fresh claim and gets
  // false.
  expect([runtime.voiceReplies.claim(reply.id), runtime.voiceReplies.claim(reply.id)]).toEqual([true, false]);
  // Exactly as long as a claim holds: at 60,000 ms it already counts as lapsed, and the new claim
  // overwrites the old time.
  clock.advance(60_000);
  expect(runtime.voiceReplies.claim(reply.id)).toBe(true);
  expect(stored()).toEqual({
    voiceReply: { status: 'pending', voice: 'heart', claimedAt: clock.now().toISOString() },
  });
});

test('a recorded reply can be heard, and is recorded once', async () => {
  // Finishes without claiming first, which is allowed: only the pending status matters.
  await kelvo.runtime.voiceReplies.finish(reply.id, recording);
  const audio = 'att_12345678';
  expect(stored()).toEqual({
    voiceReply: { status: 'ready', voice: 'heart' },
    voiceNote: { seconds: 3.1, transcript: 'Good morning!', audio, peaks: [10, 100] },
    attachments: [{ id: audio, name: 'voice-note.wav', type, bytes: 4 }],
  });
  await expect(kelvo.runtime.voiceReplies.finish(reply.id, recording)).rejects.toThrow(
    'waiting to be recorded',
  );
});

test.each<[what: string, change: object, refusal: string]>([
  ['no sound', {}, "That isn't a recording."],
  ['nothing', { bytes: new Uint8Array() }, 'That file is empty.'],
  ['too much', { seconds: 126 }, "That voice note's length isn't right."],
])('refuses %s and keeps no file', async (_, change, refusal) => {
  // Makes the plain recording of the first case fail on its type, after the file was added, so
  // that case also proves the file is removed again. The other two cases fail before a file
  // exists.
  type = 'text/html';
  const finished = kelvo.runtime.voiceReplies.finish(reply.id, { ...recording, ...change });
  await expect(finished).rejects.toThrow(refusal);
  expect(files.size).toBe(0);
  // A refused recording leaves the reply pending, so it can be tried again.
  expect(stored()).toEqual(reply.data);
});

test('without a place for files a reply stays text', () => {
  // Shares the store but is given no attachments, so it sees the same pending reply and can only
  // decline it or mark it as failed.
  const { runtime } = testRuntime({ store: kelvo.store });
  expect(runtime.voiceReplies.claim(reply.id)).toBe(false);
  expect(runtime.voiceReplies.fail(reply.id).data).toEqual({
    voiceReply: { status: 'failed', voice: 'heart' },
  });
});
