// How an alarm sounds. It has an output of its own, which a call's sound switch doesn't silence.

import { pause } from '../../../kit/timers.ts';
import { playTones, type Ring } from '../audio/tones.ts';

const ALARM_SECONDS = 10;
const BEEP = { seconds: 0.15, type: 'square', hertz: 880, loudness: 0.2, swell: 0.01 } as const;

/** How long a browser may take to let a page make itself heard. */
const WAKE_MS = 1000;

/** Three beeps, a pause, and again. */
function playAlarm(context: BaseAudioContext): Ring {
  const tones = [];
  for (let group = 0; group < ALARM_SECONDS; group += 1.25) {
    for (const step of [0, 0.25, 0.5])
      tones.push({ ...BEEP, start: context.currentTime + 0.05 + group + step });
  }
  return playTones(context, context.destination, tones, ALARM_SECONDS + 0.2);
}

let context: AudioContext | undefined;
let ringing: Ring | undefined;

/** Rings until the owner touches the page or presses a key. Silent where the browser lets no page be heard. */
export async function ringAlarm(): Promise<void> {
  context ??= new AudioContext();
  await Promise.race([context.resume(), pause(WAKE_MS)]);
  if (context.state !== 'running') return;

  ringing?.stop();
  const ring = playAlarm(context);
  ringing = ring;
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, ring.stop);
  await ring.done;
  for (const type of ['pointerdown', 'keydown']) window.removeEventListener(type, ring.stop);
}
