/*
 * Turns the files and voice note sent with an owner message into the data stored on that message,
 * or throws an error worded for the owner. `takeSentFiles` first checks what needs no file access,
 * then claims the attachments for the vorl, and only then checks the voice note, because its
 * recording must be one of the claimed files. `asRefusal` and `voiceNoteData` are shared with the
 * code that records a vorl's spoken replies.
 */
import type { Attachment, AttachmentStore } from '../../files/attachments.ts';
import { AttachmentError, refOf } from '../../files/attachments.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { truncate } from '../../foundation/text/text.ts';
import { isCallChannel } from '../../foundation/vocabulary/channels.ts';
import {
  ATTACHMENT_LIMITS,
  cleanPeaks,
  LONGEST_MESSAGE,
  type VoiceNote,
} from '../../foundation/vocabulary/message-data.ts';
import type { DataOfKind } from '../../foundation/vocabulary/message-kinds.ts';

export interface SentVoiceNote {
  seconds: number;
  /** The id of the attachment that holds the recording. */
  audio: string;
  peaks?: unknown;
}

export interface SentFiles {
  attachments: string[];
  voiceNote: SentVoiceNote | null;
}

/** Checks the files that an owner message brings, and answers what its data says of them. */
export function takeSentFiles(
  store: AttachmentStore | null,
  vorlId: string,
  { text, channel, attachments, voiceNote }: SentFiles & { text: string; channel: string },
): Pick<DataOfKind['text'], 'attachments' | 'voiceNote'> {
  // Comes before the other checks, so that plain text still goes through on a call or without an
  // attachment store.
  if (!attachments.length && !voiceNote) return {};
  if (!store) throw new RuntimeError("Sending files and voice notes isn't available on this device yet.");
  if (isCallChannel(channel)) throw new RuntimeError("Files can't be sent on a call.");
  if (voiceNote && !text) throw new RuntimeError('A voice note needs the words that were said in it.');

  const files = claimFiles(store, vorlId, attachments);
  return {
    attachments: files.length > 0 ? files.map(refOf) : undefined,
    voiceNote: voiceNote ? checkedVoiceNote(voiceNote, files, text) : undefined,
  };
}

function claimFiles(store: AttachmentStore, vorlId: string, ids: string[]): Attachment[] {
  try {
    return store.claim(vorlId, ids);
  } catch (error) {
    throw asRefusal(error);
  }
}

/** What the attachment store refuses, as the owner hears it. */
export function asRefusal(error: unknown): unknown {
  if (!(error instanceof AttachmentError)) return error;
  // Only 404 and 409 keep their status; a refusal with 413, say, reaches the caller as 400.
  return new RuntimeError(error.message, [404, 409].includes(error.status) ? error.status : 400);
}

function checkedVoiceNote(
  { seconds, audio, peaks }: SentVoiceNote,
  files: Attachment[],
  text: string,
): VoiceNote {
  // The recording's id must also be listed in `attachments`: an id that stands only in the voice
  // note was never claimed and is refused here.
  if (!files.some((file) => file.id === audio && file.type.startsWith('audio/'))) {
    throw new RuntimeError('A voice note needs its recording.');
  }
  // Written as a negated range so that NaN, which fails every comparison, is refused along with
  // zero and negative lengths.
  if (!(seconds > 0 && seconds <= ATTACHMENT_LIMITS.voiceSeconds)) {
    throw new RuntimeError('A voice note can be two minutes long at most.');
  }
  return voiceNoteData({ seconds, audio, peaks }, text);
}

/** What a message's data says of the recording that it can be heard by. */
export function voiceNoteData({ seconds, audio, peaks }: SentVoiceNote, text: string): VoiceNote {
  const clean = cleanPeaks(peaks);
  // Seconds keep one decimal: 3.14 becomes 31.4, rounds to 31 and is stored as 3.1.
  return {
    seconds: Math.round(seconds * 10) / 10,
    transcript: truncate(text, LONGEST_MESSAGE),
    audio,
    peaks: clean.length > 0 ? clean : undefined,
  };
}
