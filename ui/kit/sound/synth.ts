// Tones, puffs of noise and little voices, built from the browser's own audio nodes.

/** Where and when a sound plays. */
export interface Cue {
  context: BaseAudioContext;
  output: AudioNode;
  start: number;
}

/**
 * Seconds count from the cue's start; the first point sets the pitch and each later one is reached
 * by an exponential glide.
 */
type PitchCurve = [seconds: number, hz: number][];
type Wobble = [rate: number, depth: number];

interface Envelope {
  /** In seconds. */
  length: number;
  level: number;
}

export interface Tone extends Envelope {
  wave: OscillatorType;
  pitch: PitchCurve;
  wobble?: Wobble;
}

export interface Puff extends Envelope {
  /** The frequency around which it hisses. */
  centre: number;
}

export interface Voice extends Envelope {
  pitch: PitchCurve;
  /** Its formants. */
  vowel: number[];
  vibrato?: Wobble;
  rough?: boolean;
  /** How many times a second its loudness flutters. */
  rattle?: number;
}

/** An exponential ramp can't reach zero. */
const SILENT = 0.0001;
/**
 * Sources outlast their envelope by this much, so they are cut off only after the fade has ended.
 */
const TAIL_SECONDS = 0.05;
const FORMANT_GAINS = [3.2, 2.2, 1];
/**
 * A tanh curve over samples from -1 to 1, flattening towards about 0.98 at either end, which gives
 * a rough voice more overtones.
 */
const SATURATION = Float32Array.from({ length: 256 }, (_, at) => Math.tanh(2.4 * ((at / 255) * 2 - 1)));

export function playTone(cue: Cue, tone: Tone): void {
  oscillator(cue, tone)
    .connect(envelope(cue, tone, 0.008))
    .connect(cue.output);
}

export function noisePuff(cue: Cue, puff: Puff): void {
  const { context } = cue;
  // The noise isn't looped, so a puff longer than the one-second buffer would end early.
  run(cue, new AudioBufferSourceNode(context, { buffer: noiseBuffer(context) }), puff.length)
    .connect(bandPass(context, puff.centre, 0.9))
    .connect(envelope(cue, puff, 0.01))
    .connect(cue.output);
}

/** A buzz, shaped into a vowel. */
export function voiceSynth(cue: Cue, voice: Voice): void {
  const { context, output } = cue;
  const buzz = oscillator(cue, { ...voice, wave: 'sawtooth', wobble: voice.vibrato });
  const source = voice.rough ? buzz.connect(new WaveShaperNode(context, { curve: SATURATION })) : buzz;
  const shaped = envelope(cue, voice, 0.012);
  // The filters stand side by side: each gets the same source, and their outputs add up in the
  // envelope.
  voice.vowel.forEach((formant, nth) => {
    source
      .connect(bandPass(context, formant, 7 + 2 * nth))
      .connect(new GainNode(context, { gain: FORMANT_GAINS[nth] ?? 0.8 }))
      .connect(shaped);
  });

  // With a rattle the gain swings by 0.4 around 0.6, so between 0.2 and 1.
  const flutter = new GainNode(context, { gain: voice.rattle ? 0.6 : 1 });
  if (voice.rattle) addWobble(cue, flutter.gain, voice.length, [voice.rattle, 0.4]);
  shaped.connect(flutter).connect(output);
}

function oscillator(cue: Cue, { wave, pitch, wobble, length }: Tone): AudioNode {
  const node = new OscillatorNode(cue.context, { type: wave });
  pitch.forEach(([seconds, hz], nth) => {
    // A ramp starts from the event before it, so the first point has to be set outright.
    if (nth === 0) node.frequency.setValueAtTime(hz, cue.start + seconds);
    else node.frequency.exponentialRampToValueAtTime(Math.max(hz, SILENT), cue.start + seconds);
  });
  if (wobble) addWobble(cue, node.frequency, length, wobble);
  return run(cue, node, length);
}

/**
 * Rises to the level, holds it until 45% of the length, then fades: with length 0.5 the hold ends
 * at 0.225. In very short sounds `Math.max` keeps the hold from ending before the attack does. The
 * level must be above zero, as a ramp leads to it.
 */
function envelope({ context, start }: Cue, { length, level }: Envelope, attack: number): GainNode {
  const node = new GainNode(context);
  node.gain
    .setValueAtTime(SILENT, start)
    .exponentialRampToValueAtTime(level, start + attack)
    .setValueAtTime(level, start + Math.max(attack, 0.45 * length))
    .exponentialRampToValueAtTime(SILENT, start + length);
  return node;
}

/**
 * The slow oscillator's output is added to whatever the parameter has scheduled: depth 130 on a
 * pitch of 760 swings between 630 and 890.
 */
function addWobble(cue: Cue, param: AudioParam, length: number, [rate, depth]: Wobble): void {
  run(cue, new OscillatorNode(cue.context, { frequency: rate }), length)
    .connect(new GainNode(cue.context, { gain: depth }))
    .connect(param);
}

function run({ start }: Cue, source: AudioScheduledSourceNode, length: number): AudioNode {
  source.start(start);
  source.stop(start + length + TAIL_SECONDS);
  return source;
}

const bandPass = (context: BaseAudioContext, frequency: number, Q: number) =>
  new BiquadFilterNode(context, { type: 'bandpass', frequency, Q });

let noise: AudioBuffer | undefined;

/** One second of white noise, made once. */
function noiseBuffer({ sampleRate }: BaseAudioContext): AudioBuffer {
  // Only the buffer for the latest sample rate is kept; a context with another rate replaces it.
  if (noise?.sampleRate === sampleRate) return noise;
  noise = new AudioBuffer({ length: sampleRate, sampleRate });
  noise.getChannelData(0).set(Float32Array.from({ length: sampleRate }, () => Math.random() * 2 - 1));
  return noise;
}
