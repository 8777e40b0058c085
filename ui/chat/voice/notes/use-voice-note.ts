/*
 * Runs a recording for the composer and hands the result to the note pipeline. The recorder lives
 * in a ref, since it must be reachable at once and outlast renders, while the state holds only
 * what is drawn. Starting fills both, meter readings update the state, and stopping empties both
 * and gives back the samples. From then on the note is the pipeline's and comes back here as
 * `held`.
 */
import { useEffect, useRef, useState } from 'react';
import { cloudVoiceOn } from '../../../client/requests/voice.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { NO_MICROPHONE } from '../audio/microphone-tap.ts';
import { HEARING_RATE } from '../audio/samples.ts';
import { stopReading } from '../read-aloud/read-aloud.ts';
import { runVoiceNote, useHeldNote } from './note-pipeline.ts';
import { type Meter, micErrorText, VoiceNoteRecorder } from './note-recorder.ts';
import { pauseVoiceNotes } from './use-player.ts';

const SHORTEST_NOTE_SECONDS = 0.6;
/**
 * The list of levels keeps this length: each reading pushes the oldest out.
 */
const METER_BARS = 28;

export interface Recording {
  isCloud: boolean;
  /** Not while the browser still asks for the microphone. */
  isOn: boolean;
  seconds: number;
  /** The newest last. */
  levels: number[];
}

export type VoiceNoteView = ReturnType<typeof useVoiceNote>;

/** Recording a note for a vorl, and the note that is on its way to it. Leaving the chat ends a recording. */
export function useVoiceNote(vorlId: string) {
  const held = useHeldNote(vorlId);
  const [recording, setRecording] = useState<Recording | null>(null);
  const recorder = useRef<VoiceNoteRecorder>(null);

  // Runs only when the component goes away. The samples are dropped, and the emptied ref keeps a
  // start that fails afterwards from showing an error.
  useEffect(
    () => () => {
      recorder.current?.stop();
      recorder.current = null;
    },
    [],
  );

  // A reading that comes after the stop finds null and leaves it so, which keeps the bar from
  // coming back.
  const onMeter = ({ seconds, level }: Meter) =>
    setRecording((known) => known && { ...known, seconds, levels: [...known.levels.slice(1), level] });

  async function start(): Promise<void> {
    // The ref is set before the first await, so a second press is turned away even while no
    // recording is drawn yet.
    if (recorder.current || held) return;
    stopReading();
    pauseVoiceNotes();
    try {
      recorder.current = new VoiceNoteRecorder();
      // What was recorded until the microphone went can still be sent.
      const isCloud = await cloudVoiceOn();
      setRecording({ isCloud, isOn: false, seconds: 0, levels: new Array(METER_BARS).fill(0) });
      await recorder.current?.start(onMeter, () => toast(NO_MICROPHONE));
      setRecording((known) => known && { ...known, isOn: true });
    } catch (error) {
      // Without a recorder the owner has cancelled already, and the error is of no interest.
      if (recorder.current) toast(micErrorText(error));
      stop();
    }
  }

  // Serves as cancel too, where the samples are ignored. Without a recorder it answers undefined.
  function stop() {
    const samples = recorder.current?.stop();
    recorder.current = null;
    setRecording(null);
    return samples;
  }

  function send(): void {
    const samples = stop();
    // `recording` is still the one of this render, though `stop` has just cleared the state.
    if (!samples || !recording) return;
    if (samples.length / HEARING_RATE < SHORTEST_NOTE_SECONDS) toast('That was too short to send.');
    else void runVoiceNote({ vorlId, samples, isCloud: recording.isCloud, step: 'setup' });
  }

  return { recording, held, isIdle: !recording && !held, start, send, cancel: stop };
}
