// What the page plays when something calls for its owner. Nothing is loaded for it: the tones are made here.

const ALARM_SECONDS = 10;
const BEEP = { seconds: 0.15, type: 'square', hertz: 880, loudness: 0.2, swell: 0.01 } as const;

/** How long a browser may take to let a page make itself heard. */
const WAKE_MS = 1000;

interface Beep {
  start: number;
  seconds: number;
}

/** Three beeps, a pause, and again. */
export function ringBeeps(seconds = ALARM_SECONDS, start = 0): Beep[] {
  const beeps: Beep[] = [];
  for (let group = 0; group < seconds; group += 1.25) {
    for (const step of [0, 0.25, 0.5]) beeps.push({ start: start + group + step, seconds: BEEP.seconds });
  }
  return beeps;
}

export interface Ring {
  /** Resolves when it ends by itself or is stopped. */
  done: Promise<void>;
  stop(): void;
}

export function alarmRingTone(context: BaseAudioContext, output: AudioNode, seconds = ALARM_SECONDS): Ring {
  const tones = ringBeeps(seconds, context.currentTime + 0.05).map((beep) => ({ ...BEEP, ...beep }));
  return playTones(context, output, tones, seconds + 0.2);
}

interface Tone extends Beep {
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

let context: AudioContext | undefined;
let ringing: Ring | undefined;

/** Rings until the owner touches the page or presses a key. Silent where the browser lets no page be heard. */
export async function ringAlarm(): Promise<void> {
  context ??= new AudioContext();
  await Promise.race([context.resume(), new Promise((resolve) => setTimeout(resolve, WAKE_MS))]);
  if (context.state !== 'running') return;

  ringing?.stop();
  const ring = alarmRingTone(context, context.destination);
  ringing = ring;
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, ring.stop);
  await ring.done;
  for (const type of ['pointerdown', 'keydown']) window.removeEventListener(type, ring.stop);
}
