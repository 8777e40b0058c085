// A call is made by a press. An address alone, opened or restored with its page, turns no microphone on.

import { unlockAudio } from '../audio/playback.ts';

let isPressed = false;

/** For the press of a link to a call. */
export function pressCall(): void {
  isPressed = true;
  unlockAudio();
}

/** Whether such a press led to the call's screen. */
export const isCallPressed = (): boolean => isPressed;

/** It counts for one call. */
export function forgetCallPress(): void {
  isPressed = false;
}
