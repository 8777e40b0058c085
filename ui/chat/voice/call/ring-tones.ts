// How a call sounds before anybody speaks.

import type { Speaker } from '../audio/playback.ts';
import { playTones, type Ring } from '../audio/tones.ts';

/**
 * Counted from the start of one ring to the start of the next.
 */
const RING_EVERY_SECONDS = 3;
const RING_TONE = { seconds: 0.4, type: 'sine', loudness: 0.1, swell: 0.015 } as const;

/** A vorl picks up after one to nine rings. */
export const ringCount = (): number => 1 + Math.floor(Math.random() * 9);

/** Each ring is two short chords. */
export function playRing({ context, output }: Speaker, rings: number): Ring {
  // A little ahead of the clock, so that the first chord isn't due before its tones are set up.
  const first = context.currentTime + 0.05;
  // Two rings start at 0 and 3 seconds, their chords at 0, 0.6, 3 and 3.6, and with two pitches to
  // a chord that makes eight tones.
  const tones = Array.from({ length: rings }, (_, ring) => first + ring * RING_EVERY_SECONDS)
    .flatMap((start) => [start, start + 0.6])
    .flatMap((start) => [400, 450].map((hertz) => ({ ...RING_TONE, start, hertz })));
  // The last ring's second chord ends 0.6 + 0.4 seconds after the ring began, and 0.05 was waited
  // at first. Three rings so take 2 × 3 + 1.05 = 7.05 seconds, and none take 0.
  return playTones(context, output, tones, rings > 0 ? (rings - 1) * RING_EVERY_SECONDS + 1.05 : 0);
}

/** A receiver being lifted. */
export function pickUpClick(speaker: Speaker): void {
  const start = speaker.context.currentTime + 0.02;
  noiseBurst(speaker, start, 1800, 0.5);
  noiseBurst(speaker, start + 0.09, 800, 0.3);
}

function noiseBurst({ context, output }: Speaker, start: number, frequency: number, loudness: number): void {
  const { sampleRate } = context;
  // As long as the fade below: 0.03 seconds are 1440 samples at a rate of 48,000.
  const buffer = new AudioBuffer({ length: Math.round(sampleRate * 0.03), sampleRate });
  buffer.copyToChannel(
    new Float32Array(buffer.length).map(() => Math.random() * 2 - 1),
    0,
  );
  const volume = new GainNode(context);
  // The fade needs a set value to start from, and an exponential one can't reach 0, so it ends at
  // 0.001.
  volume.gain.setValueAtTime(loudness, start);
  volume.gain.exponentialRampToValueAtTime(0.001, start + 0.03);

  const noise = new AudioBufferSourceNode(context, { buffer });
  const filter = new BiquadFilterNode(context, { type: 'bandpass', frequency, Q: 1.1 });
  noise.connect(filter).connect(volume).connect(output);
  noise.start(start);
}
