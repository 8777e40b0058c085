// From the microphone to heard words, for as long as a call lasts.

import { NO_MICROPHONE, openMicrophone } from '../audio/microphone-tap.ts';
import { audioContext } from '../audio/playback.ts';
import { resample, type Samples } from '../audio/samples.ts';
import { BargeInGate, isJunkTranscript, type ListeningFlags, UtteranceDetector } from './utterances.ts';

/** On the clock of `performance.now()`. */
export interface HeardTiming {
  stoppedAt: number;
  heardAt: number;
}

export interface ListeningHandlers {
  /** The browser's own recognition tells no timing. */
  onHeard(text: string, timing?: HeardTiming): void;
  onTalking(talking: boolean): void;
  /** From 0 to 1. */
  onLevel(level: number): void;
  onBarge(barging: boolean): void;
  /** Nothing more will be heard. */
  onLost(error: Error): void;
}

export interface Listening {
  /** Called after the flags have changed. */
  onHold?(): void;
  onMute?(): void;
  close(): void;
}

/** Listens with a hearing model. The flags are read anew for every frame. */
export async function listenWithModel(
  hear: (samples: Samples) => Promise<string>,
  flags: ListeningFlags,
  handlers: ListeningHandlers,
): Promise<Listening> {
  const context = audioContext();
  const rate = context.sampleRate;
  /** The words up to the last pause, asked for before it was sure that the owner had finished. */
  let early: Promise<string> | undefined;

  const detector = new UtteranceDetector(rate, {
    onTalking: handlers.onTalking,
    onPause(samples) {
      early = hear(resample(samples, rate));
    },
    async onUtterance(samples, paused, silenceMs) {
      const stoppedAt = performance.now() - silenceMs;
      const text = await ((paused && early) || hear(resample(samples, rate)));
      if (!isJunkTranscript(text)) handlers.onHeard(text, { stoppedAt, heardAt: performance.now() });
      gate.finished();
    },
  });
  const gate = new BargeInGate(rate, detector, handlers.onBarge);
  const microphone = await openMicrophone(context, {
    onFrame: (frame) => handlers.onLevel(gate.frame(frame, flags)),
    onLost: () => handlers.onLost(new Error(NO_MICROPHONE)),
  });

  return {
    onHold() {
      if (flags.held && !gate.barging) gate.rest();
    },
    onMute() {
      microphone.mute(flags.muted);
      if (!flags.muted) return;
      gate.finished();
      gate.rest();
    },
    close() {
      microphone.close();
      gate.finished();
    },
  };
}
