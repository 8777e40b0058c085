// The way of a recording into the chat: heard, saved, sent. It goes on when the owner leaves the chat.

import { truncate } from '../../../../core/foundation/text/text.ts';
import { api } from '../../../client/requests/api.ts';
import { createSharedStore } from '../../../client/stores/shared-store.ts';
import { deleteAttachment, uploadAttachment } from '../../attachments/upload/upload-request.ts';
import { encodeWav, HEARING_RATE, type Samples, waveformPeaks } from '../audio/samples.ts';
import { isJunkTranscript } from '../hearing/utterances.ts';
import { voiceErrorText } from '../voice-words.ts';
import { noteHearing } from './note-hearing.ts';

export type NoteStep = 'setup' | 'hearing' | 'saving' | 'sending';

/** A recording that isn't in the chat yet. What was done for it is kept, so that another try goes on from there. */
export interface HeldNote {
  vorlId: string;
  samples: Samples;
  /** The hosted voice hears it. */
  isCloud: boolean;
  step: NoteStep;
  progress?: number;
  /** Set while it waits for the owner to try again or discard it. */
  problem?: string;
  transcript?: string;
  /** The id of the upload. */
  audio?: string;
}

const notes = createSharedStore<HeldNote[]>();
const allNotes = () => notes.get() ?? [];

export const useHeldNote = (vorlId: string) => notes.use()?.find((note) => note.vorlId === vorlId);

const STILL_HERE = 'Your recording is still here.';
const NO_WORDS = "I couldn't make out any words in that. Try again, or discard it and record a new one.";
const FOREIGN = "That didn't sound like English, the only language that is understood on this computer.";
const NO_HEARING =
  "Couldn't get hearing ready. It downloads the first time, so check your internet connection and try again.";
const FAILED = {
  hearing: "Couldn't turn that into words.",
  saving: "Couldn't save the recording.",
  sending: "Couldn't send it.",
};

/** Takes a note as far as it gets. When it fails it stays held, with its problem. */
export async function runVoiceNote(note: HeldNote): Promise<void> {
  const { vorlId, samples } = note;
  const isHeld = () => allNotes().includes(note);
  const change = (changes: Partial<HeldNote>) => {
    Object.assign(note, changes);
    notes.set([...allNotes()]);
  };
  if (!isHeld()) notes.set([...allNotes(), note]);
  change({ problem: undefined });

  try {
    if (!note.transcript) {
      const hearing = noteHearing(note.isCloud);
      change({ step: 'setup', progress: 0 });
      await hearing.prepare((progress) => change({ progress }));
      if (!isHeld()) return;
      change({ step: 'hearing' });
      const { text, isForeign } = await hearing.hear(samples);
      if (isJunkTranscript(text)) return change({ problem: `${NO_WORDS} ${STILL_HERE}` });
      change({ transcript: text.trim() });
      if (isForeign) return change({ problem: `${FOREIGN} It became "${truncate(text, 60)}".` });
    }
    if (!note.audio && isHeld()) {
      change({ step: 'saving' });
      const file = new File([encodeWav(samples)], 'voice-note.wav', { type: 'audio/wav' });
      change({ audio: (await uploadAttachment(vorlId, file)).id });
    }
    const { audio = '', transcript = '' } = note;
    if (!isHeld()) return discardVoiceNote(note);

    change({ step: 'sending' });
    const voiceNote = { seconds: samples.length / HEARING_RATE, audio, peaks: waveformPeaks(samples) };
    await api.send(vorlId, transcript, { attachments: [audio], voiceNote });
    letGo(note);
  } catch (error) {
    const problem = note.step === 'setup' ? NO_HEARING : withReason(FAILED[note.step], error);
    change({ problem: `${problem} ${STILL_HERE}` });
  }
}

export function discardVoiceNote(note: HeldNote): void {
  letGo(note);
  if (note.audio) deleteAttachment(note.audio);
}

const letGo = (note: HeldNote) => notes.set(allNotes().filter((each) => each !== note));

/** A long reason is a developer's, and is left out. */
function withReason(sentence: string, error: unknown): string {
  const reason = voiceErrorText(error).trim();
  return reason && reason.length <= 140 ? `${sentence} ${reason.replace(/[.\s]+$/, '')}.` : sentence;
}
