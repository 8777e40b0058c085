// The only place where the microphone is asked for.

import type { Samples } from './samples.ts';

/** Runs on the audio thread, and cuts what the microphone hears into frames. */
const TAP = `registerProcessor('kelvo-tap', class extends AudioWorkletProcessor {
  frame = new Float32Array(2048);
  filled = 0;
  isOpen = true;

  constructor() {
    super();
    this.port.onmessage = () => (this.isOpen = false);
  }

  process([[channel = []]]) {
    for (const sample of channel) {
      this.frame[this.filled++] = sample;
      if (this.filled < this.frame.length) continue;
      this.port.postMessage(this.frame.slice());
      this.filled = 0;
    }
    return this.isOpen;
  }
});`;

let tapUrl: string | undefined;

export interface Microphone {
  mute(muted: boolean): void;
  /** Turns it off. */
  close(): void;
}

interface MicrophoneEvents {
  /** 2048 samples at the context's rate. */
  onFrame(frame: Samples): void;
  /** It was unplugged, or the browser took it away. */
  onLost(): void;
}

/** Fails with the browser's own error, and leaves the microphone off then. */
export async function openMicrophone(context: AudioContext, events: MicrophoneEvents): Promise<Microphone> {
  // A page that came over plain HTTP from another computer is given no devices at all.
  if (!navigator.mediaDevices) throw new DOMException('Permission denied', 'NotAllowedError');
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
  });
  const tracks = stream.getTracks();
  const turnOff = () => {
    for (const track of tracks) track.stop();
  };

  try {
    const disconnect = await tap(context, stream, events.onFrame);
    for (const track of tracks) track.onended = events.onLost;
    return {
      mute(muted) {
        for (const track of tracks) track.enabled = !muted;
      },
      close() {
        turnOff();
        disconnect();
      },
    };
  } catch (error) {
    turnOff();
    throw error;
  }
}

async function tap(context: AudioContext, stream: MediaStream, onFrame: (frame: Samples) => void) {
  // A page that has the microphone may be heard, also when nothing on it was pressed.
  void context.resume();
  tapUrl ??= URL.createObjectURL(new Blob([TAP], { type: 'text/javascript' }));
  await context.audioWorklet.addModule(tapUrl);
  const source = context.createMediaStreamSource(stream);
  const worklet = new AudioWorkletNode(context, 'kelvo-tap');
  worklet.port.onmessage = ({ data }) => onFrame(data);
  // Only what leads to the speakers is run.
  const silence = new GainNode(context, { gain: 0 });
  source.connect(worklet).connect(silence).connect(context.destination);

  return () => {
    worklet.port.onmessage = null;
    worklet.port.postMessage('close');
    for (const node of [source, worklet, silence]) node.disconnect();
  };
}

export const NO_MICROPHONE = 'No microphone found. Plug one in and try again.';

/** Why the microphone couldn't be had, where the error tells. */
export function microphoneTrouble(error: unknown): 'refused' | 'missing' | null {
  const told = String(error);
  if (/notallowed|permission|denied/i.test(told)) return 'refused';
  // Of wishes that any microphone grants, Safari says that they can't be met when there is none.
  return /notfound|overconstrained|requested device/i.test(told) ? 'missing' : null;
}
