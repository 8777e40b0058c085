import { resample, type Samples } from '../audio/samples.ts';

const RATE = 8000;
/** How many samples a period of the human voice takes, from 360 to 75 hertz. */
const PERIOD = { shortest: 22, longest: 107 };
/** Two periods of the deepest voice. Over a longer time the melody of speech changes them too much. */
const MOMENT = 2 * PERIOD.longest;
const LEAST_LIKENESS = 0.6;

/** Whether it is part of a vowel: the sound repeats itself as often as a voice does. Coughs, keys and rustling don't. */
export function isVoiced(frame: Samples, rate: number): boolean {
  const samples = resample(frame, rate, RATE);
  return repeatsItself(samples.subarray(0, MOMENT)) || repeatsItself(samples.subarray(-MOMENT));
}

function repeatsItself(samples: Samples): boolean {
  for (let period = PERIOD.shortest; period <= PERIOD.longest; period++)
    if (likeness(samples.subarray(period), samples) > LEAST_LIKENESS) return true;
  return false;
}

/** From -1 to 1, over the length of the first. */
function likeness(one: Samples, other: Samples): number {
  let [both, ones, others] = [0, 0, 0];
  for (const [at, sample] of one.entries()) {
    const same = other[at] ?? 0;
    both += sample * same;
    ones += sample * sample;
    others += same * same;
  }
  return both / (Math.sqrt(ones * others) || 1);
}
