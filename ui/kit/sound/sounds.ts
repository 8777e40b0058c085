// The noises that vorls make when they are played with. There are no sound files: each is made on the spot.

import { recall, remember } from '../device/remembered.ts';
import { fnv1a } from '../seeds.ts';
import { type Cue, noisePuff, type Puff, playTone, type Tone, type Voice, voiceSynth } from './synth.ts';

const SOUNDS_KEY = 'kelvo.sounds';
/** A burst of pokes doesn't pile up copies of one sound. */
const LEAST_GAP_MS = 70;

const VOWELS = {
  squeak: [420, 2700, 3400],
  sorry: [420, 1000, 2700],
  shout: [1000, 1500, 3000],
  growl: [600, 1300, 2700],
  grumble: [300, 1100, 2400],
};

/** `after` is its delay in seconds. */
type Layer = (Tone | Puff | Voice) & { after?: number };

// biome-ignore format: one layer to a line
const SOUNDS = {
  boop: [
    { wave: 'sine', pitch: [[0, 640], [0.13, 400]], length: 0.16, level: 0.55 },
    { wave: 'triangle', pitch: [[0, 1280], [0.1, 800]], length: 0.1, level: 0.08 },
  ],
  squeak: [{ vowel: VOWELS.squeak, pitch: [[0, 620], [0.09, 940]], length: 0.14, level: 0.85 }],
  grumble: [{ vowel: VOWELS.grumble, pitch: [[0, 230], [0.3, 170]], length: 0.34, level: 0.75, rattle: 24 }],
  growl: [
    { vowel: VOWELS.growl, pitch: [[0, 170], [0.12, 210], [0.48, 140]], length: 0.5, level: 0.6, rattle: 31, rough: true },
    { centre: 700, length: 0.4, level: 0.12 },
  ],
  shout: [
    { vowel: VOWELS.shout, pitch: [[0, 360], [0.07, 560], [0.32, 500], [0.62, 300]], length: 0.66, level: 0.75, vibrato: [9, 14], rough: true },
    { centre: 1800, length: 0.5, level: 0.16 },
  ],
  hmph: [
    { centre: 520, length: 0.16, level: 0.4 },
    { after: 0.02, vowel: VOWELS.grumble, pitch: [[0, 210], [0.14, 160]], length: 0.17, level: 0.65 },
  ],
  sorry: [{ vowel: VOWELS.sorry, pitch: [[0, 470], [0.12, 560], [0.75, 360]], length: 0.82, level: 0.5, vibrato: [5.5, 9] }],
  dizzy: [{ wave: 'triangle', pitch: [[0, 760], [1.1, 330]], length: 1.15, level: 0.45, wobble: [6.5, 130] }],
  love: [
    { wave: 'sine', pitch: [[0, 784]], length: 0.3, level: 0.4 },
    { after: 0.13, wave: 'sine', pitch: [[0, 1047]], length: 0.42, level: 0.4 },
  ],
  pop: [{ wave: 'sine', pitch: [[0, 420], [0.06, 1250]], length: 0.09, level: 0.32 }],
} satisfies Record<string, Layer[]>;

export type SoundName = keyof typeof SOUNDS;

export const soundsOn = (): boolean => recall(SOUNDS_KEY) !== 'off';
export const setSoundsOn = (on: boolean): void => remember(SOUNDS_KEY, on ? '' : 'off');

/** How high a vorl's voice is, around 1: the same on every device. */
export const voicePitch = (vorlId: string): number => 0.86 + ((fnv1a(vorlId) % 1000) / 1000) * 0.34;

const lastPlayed = new Map<SoundName, number>();

/** Plays it now, unless sounds are off or nobody is looking. */
export function playSound(name: SoundName, pitch = 1): void {
  if (!soundsOn() || document.hidden) return;
  const now = performance.now();
  if (now - (lastPlayed.get(name) ?? Number.NEGATIVE_INFINITY) < LEAST_GAP_MS) return;
  lastPlayed.set(name, now);
  try {
    const output = soundOutput();
    playSoundAt(output.context, output, output.context.currentTime + 0.01, name, pitch);
  } catch {
    // Without audio the game goes on in silence.
  }
}

/** Schedules it in any audio context, also one that renders to samples. */
export function playSoundAt(
  context: BaseAudioContext,
  output: AudioNode,
  start: number,
  name: SoundName,
  pitch = 1,
): void {
  const layers: Layer[] = SOUNDS[name];
  // A pop is nobody's voice.
  const factor = name === 'pop' ? 1 : pitch;
  for (const layer of layers) {
    const cue: Cue = { context, output, start: start + (layer.after ?? 0) };
    if ('centre' in layer) noisePuff(cue, layer);
    else if ('vowel' in layer) voiceSynth(cue, pitched(layer, factor));
    else playTone(cue, pitched(layer, factor));
  }
}

const pitched = <Sound extends Tone | Voice>(sound: Sound, factor: number): Sound => ({
  ...sound,
  pitch: sound.pitch.map(([seconds, hz]) => [seconds, hz * factor]),
});

let speakers: { context: AudioContext; master: GainNode } | undefined;

function soundOutput(): AudioNode {
  if (!speakers) {
    const context = new AudioContext();
    const master = new GainNode(context, { gain: 0.42 });
    master
      .connect(new DynamicsCompressorNode(context, { threshold: -14, ratio: 6 }))
      .connect(context.destination);
    speakers = { context, master };
  }
  // A browser holds audio back until the owner has touched the page.
  if (speakers.context.state === 'suspended') speakers.context.resume().catch(() => undefined);
  return speakers.master;
}
