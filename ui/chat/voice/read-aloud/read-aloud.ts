// Reads one reply at a time in the vorl's voice.

import { cloudVoiceOn } from '../../../client/requests/voice.ts';
import { createSharedStore } from '../../../client/stores/shared-store.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { unlockAudio } from '../audio/playback.ts';
import type { Engine } from '../engine/engine.ts';
import { plainWords } from '../speaking/speakable.ts';
import { speechPieces } from '../speaking/speech-pieces.ts';

type Reading = { id: string; phase: 'getting' | 'speaking'; progress: number } | null;

const NOT_READY =
  "Couldn't get the voice ready. It downloads the first time, so check your internet connection and try again.";

const shown = createSharedStore<Reading>();
/**
 * Being this very object, not having the same id, keeps a reading wanted: pressing stop and then
 * listen on one reply makes a new object, and the older call gives up.
 */
let current: { id: string; engine?: Engine } | null = null;

export const useReading = shown.use;

/** Call it inside a press. Resolves when the reading is over or stopped; what goes wrong is said in a toast. */
export async function readAloud(id: string, text: string, voice: string): Promise<void> {
  stopReading();
  if (!plainWords(text)) return toast("There's nothing in that to read out loud.");
  const reading: typeof current = { id };
  current = reading;
  const isWanted = () => current === reading;
  const showProgress = (progress: number) => isWanted() && shown.set({ id, phase: 'getting', progress });
  showProgress(0);
  unlockAudio();

  try {
    const [{ voiceEngine }, isCloud] = await Promise.all([import('../engine/engines.ts'), cloudVoiceOn()]);
    const engine = voiceEngine(isCloud);
    // With the cloud voice, notes from before count as news too, so its trouble can be told at
    // each reading.
    const knownNotes = isCloud ? [] : engine.notes;
    await engine.prepare(showProgress);
    // The reading may have been stopped or replaced while the voice was prepared; without this, it
    // would still start to speak.
    if (!isWanted()) return;

    // Set only now, so the catch can tell a voice that never got ready from a failure while
    // speaking.
    reading.engine = engine;
    shown.set({ id, phase: 'speaking', progress: 1 });
    await Promise.all(speechPieces(text).map((piece) => engine.speak(piece, voice)));
    const news = engine.notes.filter((note) => !knownNotes.includes(note));
    const note = news.find((each) => /built-in voice|voice service had a problem|read aloud/i.test(each));
    if (note && isWanted()) toast(note);
  } catch {
    if (isWanted()) toast(reading.engine ? "Couldn't read that out loud." : NOT_READY);
  }
  // After a failed piece this also hushes the others, since Promise.all rejects without waiting
  // for them.
  if (isWanted()) stopReading();
}

/** Stops whatever is being read; with an id, only that message. */
export function stopReading(id = current?.id): void {
  // A call with the id of a reply that isn't being read does nothing.
  if (!current || current.id !== id) return;
  current.engine?.hush();
  current = null;
  shown.set(null);
}
