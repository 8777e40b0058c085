/*
 * Moves a vorl's reply from pending to ready or failed while a device records it as speech. A
 * device calls `claim` first, then `finish` with the sound or `fail` to leave the text alone; all
 * three go through `#waiting`, which refuses a message that is no longer pending. The state lives
 * on the message itself, so it is read from the store anew each time. `finish` stores the file
 * before it changes the message, and takes the file away again if that change fails.
 */
import type { Attachment, AttachmentStore } from '../../files/attachments.ts';
import { refOf } from '../../files/attachments.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { Store } from '../../foundation/storage/store.ts';
import {
  ATTACHMENT_LIMITS,
  pendingVoiceReply,
  type VoiceReply,
} from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { asRefusal, voiceNoteData } from './sent-files.ts';

/** Then another device may record a reply that the first one never finished. */
const CLAIM_MS = 60_000;

export interface Recording {
  bytes: Uint8Array;
  seconds: number;
  peaks?: unknown;
}

export interface VoiceRepliesOptions {
  store: Store;
  clock: Clock;
  writing: Writing;
  attachments: AttachmentStore | null;
}

/** Replies that are to be heard: the interface speaks and records them, on one device at a time. */
export class VoiceReplies {
  readonly #needs: VoiceRepliesOptions;

  constructor(options: VoiceRepliesOptions) {
    this.#needs = options;
  }

  /** False when the reply is recorded elsewhere, or can't be here. */
  claim(messageId: string): boolean {
    const { attachments, clock, writing } = this.#needs;
    if (!attachments) return false;
    const { message, voice, claimedAt } = this.#waiting(messageId);
    const now = clock.now();
    // A claim is a lease, not a lock: it only keeps other claims away for a while. `finish`
    // doesn't check who holds it, so a slow device can still deliver if the reply is pending.
    if (isRecent(CLAIM_MS, claimedAt ?? '', now)) return false;
    const voiceReply: VoiceReply = { status: 'pending', voice, claimedAt: now.toISOString() };
    // Nothing is awaited between reading the claim and writing it, so two calls in the same
    // process can't both win.
    writing.mergeMessageData(message, { voiceReply });
    return true;
  }

  async finish(messageId: string, { bytes, seconds, peaks }: Recording): Promise<Message> {
    const { attachments, writing } = this.#needs;
    if (!attachments) throw new RuntimeError("This device doesn't keep voice notes.", 409);
    const { message } = this.#waiting(messageId);
    // Checked before the file is stored, so a refused length leaves nothing to clean up. NaN is
    // refused too.
    if (!(seconds > 0 && seconds <= ATTACHMENT_LIMITS.voiceSeconds)) {
      throw new RuntimeError("That voice note's length isn't right.");
    }
    // The await lets other calls run, so what was read about the reply before it may be outdated
    // afterwards.
    const file = await keepRecording(attachments, message.vorlId, bytes);
    try {
      // Another device may have been quicker meanwhile.
      const { voice } = this.#waiting(messageId);
      // Comes after the second look at the reply, so a recording that arrives too late is never
      // linked to the message.
      attachments.link([file.id], messageId);
      return writing.mergeMessageData(message, {
        voiceReply: { status: 'ready', voice },
        voiceNote: voiceNoteData({ seconds, audio: file.id, peaks }, message.text),
        attachments: [refOf(file)],
      });
    } catch (error) {
      // From the moment the file is stored, a failure must remove it, or it would stay behind
      // without a message.
      await attachments.remove(file);
      throw error;
    }
  }

  /** Leaves the reply as text. */
  fail(messageId: string): Message {
    const { message, voice } = this.#waiting(messageId);
    return this.#needs.writing.mergeMessageData(message, { voiceReply: { status: 'failed', voice } });
  }

  #waiting(messageId: string) {
    const message = this.#needs.store.getMessage(messageId);
    const reply = message && pendingVoiceReply(message.data);
    if (message?.kind !== 'text' || message.role !== 'vorl' || !reply) {
      throw new RuntimeError("That isn't a voice note waiting to be recorded.", 409);
    }
    // Spreads the pending reply beside the message, so callers get `voice` and, once claimed,
    // `claimedAt`.
    return { message, ...reply };
  }
}

async function keepRecording(store: AttachmentStore, vorlId: string, bytes: Uint8Array): Promise<Attachment> {
  const limit = ATTACHMENT_LIMITS.madeBytes;
  const file = await store
    .add(vorlId, { name: 'voice-note.wav', bytes, source: 'vorl', limit })
    .catch((error) => {
      throw asRefusal(error);
    });
  // Goes by the type the store reports, not by the .wav name given above, which is the same for
  // any bytes.
  if (file.type.startsWith('audio/')) return file;
  await store.remove(file);
  throw new RuntimeError("That isn't a recording.");
}
