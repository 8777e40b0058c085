// How voice writes its numbers, and what went wrong.

import { errorMessage } from '../../../core/foundation/text/text.ts';
import { errorText } from '../../kit/actions/refusal.ts';

export function callDuration(seconds: number): string {
  if (seconds < 60) return `${Math.max(1, Math.round(seconds))} sec`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} hr${minutes % 60 ? ` ${minutes % 60} min` : ''}`;
}

export const percentOf = (progress: number): number => Math.round(progress * 100);

/** "Getting the voice ready · 40%", or with three dots while there is no figure to tell. */
export const withProgress = (words: string, progress: number): string =>
  progress > 0 && progress < 1 ? `${words} · ${percentOf(progress)}%` : `${words}…`;

/** In a sentence. A lost connection fails with a TypeError, whose words are for developers. */
export const voiceErrorText = (error: unknown): string =>
  error instanceof TypeError ? errorText(error) : errorMessage(error);
