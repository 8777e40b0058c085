// What the page plays when something calls for its owner. Nothing is loaded for it: the tones are made here.

const ALARM_SECONDS = 10;
const BEEP = { seconds: 0.15, hertz: 880, loudness: 0.2 };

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

interface Ring {
  /** Resolves when it ends by itself or is stopped. */
  done: Promise<void>;
  stop(): void;
}

export function alarmRingTone(context: BaseAudioContext, output: AudioNode, seconds = ALARM_SECONDS): Ring {
  const beeps = ringBeeps(seconds, context.currentTime + 0.05);
  const tones = beeps.map((beep) => playBeep(context, output, beep));
  const { promise: done, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, (seconds + 0.2) * 1000);
  return {
    done,
    stop() {
      clearTimeout(timer);
      for (const tone of tones) tone.stop();
      resolve();
    },
  };
}

/** It swells and fades for a moment: a tone that only starts and stops would click. */
function playBeep(context: BaseAudioContext, output: AudioNode, { start, seconds }: Beep): OscillatorNode {
  const end = start + seconds;
  const volume = new GainNode(context, { gain: 0 });
  volume.gain.setValueAtTime(0, start);
  volume.gain.linearRampToValueAtTime(BEEP.loudness, start + 0.01);
  volume.gain.setValueAtTime(BEEP.loudness, end - 0.02);
  volume.gain.linearRampToValueAtTime(0, end);

  const tone = new OscillatorNode(context, { type: 'square', frequency: BEEP.hertz });
  tone.connect(volume).connect(output);
  tone.start(start);
  tone.stop(end + 0.02);
  return tone;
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
