// The one output that everything a vorl says goes through.

import type { Sound } from './samples.ts';

export interface Speaker {
  context: BaseAudioContext;
  output: GainNode;
}

let context: AudioContext | undefined;
let output: GainNode | undefined;
let soundIsOn = true;
/** Set while the owner talks: what waits for it goes on afterwards. */
let interruption: PromiseWithResolvers<void> | null = null;

function audioContext(): AudioContext {
  context ??= new AudioContext();
  if (!interruption) void context.resume();
  return context;
}

/** Call it inside a press, before anything is awaited: only then may the page be heard later. */
export function unlockAudio(): void {
  try {
    audioContext();
  } catch {
    // Whoever plays next meets the same refusal, and can tell the owner.
  }
}

export function audioOutput(): Speaker {
  const context = audioContext();
  if (!output) {
    output = new GainNode(context, { gain: Number(soundIsOn) });
    output.connect(context.destination);
  }
  return { context, output };
}

export const isSoundOn = (): boolean => soundIsOn;

export function setSound(on: boolean): void {
  soundIsOn = on;
  output?.gain.setTargetAtTime(Number(on), output.context.currentTime, 0.015);
  if (!on) globalThis.speechSynthesis?.cancel();
}

/** Stops the vorl in the middle of a word while the owner talks; afterwards it goes on from there, unless it is hushed. */
export function interruptVoice(on: boolean): void {
  if (on === Boolean(interruption)) return;
  if (on) {
    interruption = Promise.withResolvers();
    void context?.suspend();
    globalThis.speechSynthesis?.pause();
  } else {
    interruption?.resolve();
    interruption = null;
    void context?.resume();
    globalThis.speechSynthesis?.resume();
  }
}

/** Resolves when the owner doesn't talk. */
export const ownersSilence = async (): Promise<void> => interruption?.promise;

/** How long sound takes from the page to the ear. */
export function outputLatencyMs(): number {
  return Math.min(400, Math.round((context?.outputLatency || 0) * 1000));
}

/** Plays what it is given back to back, without gaps. */
export class PlaybackQueue {
  readonly #speaker: Speaker;
  readonly #lead: number;
  /** What is scheduled, each with what tells that it is over. */
  readonly #playing = new Map<AudioBufferSourceNode, () => void>();
  #end = 0;

  /** `lead`: how many seconds ahead it starts after it has run dry. */
  constructor(speaker: Speaker, lead = 0.05) {
    this.#speaker = speaker;
    this.#lead = lead;
  }

  /** `played` resolves when the sound has ended or the queue was stopped. */
  push({ samples, rate }: Sound): { startsInMs: number; played: Promise<void> } {
    const { context, output } = this.#speaker;
    const buffer = context.createBuffer(1, samples.length, rate);
    buffer.copyToChannel(samples, 0);
    const source = context.createBufferSource();
    source.buffer = buffer;
    source.connect(output);

    const { promise: played, resolve } = Promise.withResolvers<void>();
    this.#playing.set(source, resolve);
    source.onended = () => {
      this.#playing.delete(source);
      resolve();
    };
    const start = Math.max(this.#end, context.currentTime + this.#lead);
    this.#end = start + buffer.duration;
    source.start(start);
    return { startsInMs: (start - context.currentTime) * 1000, played };
  }

  stop(): void {
    for (const [source, resolve] of this.#playing) {
      source.stop();
      resolve();
    }
    this.#playing.clear();
    this.#end = 0;
  }
}
