// From the microphone to heard words, for as long as a call lasts.

import { NO_MICROPHONE, openMicrophone } from '../audio/microphone-tap.ts';
import { resample, rms, type Samples } from '../audio/samples.ts';
import type { Heard } from '../worker/messages.ts';
import { BargeInGate, type ListeningFlags } from './barge-in.ts';
import { soundsFinished } from './unfinished.ts';
import { isJunkTranscript, UtteranceDetector } from './utterances.ts';

/** On the clock of `performance.now()`. */
export interface HeardTiming {
  stoppedAt: number;
  heardAt: number;
}

export interface ListeningHandlers {
  /** Answers whose voice it was. The browser's own recognition tells no timing. */
  onHeard(text: string, timing?: HeardTiming): 'owner' | 'echo';
  /** Something was said that isn't English. */
  onForeign(): void;
  /** From the owner's first sound until `onHeard` has told what it was, if it was anything. */
  onTalking(talking: boolean): void;
  /** From 0 to 1. */
  onLevel(level: number): void;
  /** Nothing more will be heard. */
  onLost(error: Error): void;
}

export interface Listening {
  /** Called after that flag has changed. */
  onMute?(): void;
  close(): void;
}

interface Pause {
  /** The words up to it, asked for before it is sure that the owner has finished. */
  heard: Promise<Heard>;
  /** Another one came. Where hearing is slow, that is before this one's turn. */
  isOutdated: boolean;
}

const NOTHING: Heard = { text: '', error: null };

/** Listens with a hearing model. The flags are read anew for every frame. */
export async function listenWithModel(
  hear: (samples: Samples) => Promise<Heard>,
  flags: ListeningFlags,
  handlers: ListeningHandlers,
): Promise<Listening> {
  // Not the one for the vorl's voice, which stands still while the owner talks.
  const context = new AudioContext();
  const rate = context.sampleRate;
  /** The last pause of what is being said. */
  let pause: Pause | null = null;
  let lastEarly: Promise<unknown> = Promise.resolve();
  /** How many utterances have begun, and aren't understood yet. */
  let open = 0;
  const begin = () => {
    if (open++ === 0) handlers.onTalking(true);
  };
  const end = () => {
    if (--open === 0) handlers.onTalking(false);
  };

  const detector = new UtteranceDetector(rate, {
    onStart: begin,
    onNothing: end,
    onPause(samples, finished) {
      if (pause) pause.isOutdated = true;
      const own: Pause = {
        isOutdated: false,
        heard: lastEarly.then(() => (own.isOutdated ? NOTHING : hear(resample(samples, rate)))),
      };
      pause = own;
      lastEarly = own.heard;
      void own.heard.then(({ text }) => soundsFinished(text) && finished());
    },
    async onUtterance(samples, paused, silenceMs) {
      const stoppedAt = performance.now() - silenceMs;
      const early = paused ? pause?.heard : null;
      pause = null;
      const { text, isForeign } = await (early ?? hear(resample(samples, rate)));
      if (isForeign) handlers.onForeign();
      else if (!isJunkTranscript(text)) {
        const speaker = handlers.onHeard(text, { stoppedAt, heardAt: performance.now() });
        if (speaker === 'echo') gate.expectEcho(rms(samples));
      }
      end();
    },
  });
  const gate = new BargeInGate(rate, detector);
  const microphone = await openMicrophone(context, {
    onFrame: (frame) => handlers.onLevel(gate.frame(frame, flags)),
    onLost: () => handlers.onLost(new Error(NO_MICROPHONE)),
  }).catch((error) => {
    void context.close();
    throw error;
  });

  return {
    onMute() {
      microphone.mute(flags.muted);
      if (flags.muted) gate.rest();
    },
    close() {
      microphone.close();
      void context.close();
    },
  };
}
