// Nothing is loaded for a ring: its tones are made here.

export interface Ring {
  /** Resolves when it ends by itself or is stopped. */
  done: Promise<void>;
  stop(): void;
}

interface Tone {
  start: number;
  seconds: number;
  type: OscillatorType;
  hertz: number;
  loudness: number;
  /** The seconds until it is that loud. */
  swell: number;
}

/** `seconds`: when it counts as over. */
export function playTones(
  context: BaseAudioContext,
  output: AudioNode,
  tones: Tone[],
  seconds: number,
): Ring {
  const playing = tones.map((tone) => playTone(context, output, tone));
  const { promise: done, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, seconds * 1000);
  return {
    done,
    stop() {
      clearTimeout(timer);
      for (const tone of playing) tone.stop();
      resolve();
    },
  };
}

/** It swells and fades for a moment: a tone that only starts and stops would click. */
function playTone(context: BaseAudioContext, output: AudioNode, tone: Tone): OscillatorNode {
  const { start, type, hertz, loudness, swell } = tone;
  const end = start + tone.seconds;
  const volume = new GainNode(context, { gain: 0 });
  volume.gain.setValueAtTime(0, start);
  volume.gain.linearRampToValueAtTime(loudness, start + swell);
  volume.gain.setValueAtTime(loudness, end - 0.02);
  volume.gain.linearRampToValueAtTime(0, end);

  const oscillator = new OscillatorNode(context, { type, frequency: hertz });
  oscillator.connect(volume).connect(output);
  oscillator.start(start);
  oscillator.stop(end + 0.02);
  return oscillator;
}
