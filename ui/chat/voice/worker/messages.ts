// What the page and a speech worker tell each other.

import type { Samples } from '../audio/samples.ts';

/** A worker's name says which model it runs. */
export type SpeechWorkerName = 'hear' | 'speak';

export type ToSpeechWorker =
  | { type: 'load' }
  | { type: 'warm'; id: number; voice?: string }
  | { type: 'hear'; id: number; audio: Samples }
  | { type: 'say'; id: number; text: string; voice: string };

export interface FileProgress {
  file: string;
  loaded: number;
  total: number;
}

export interface Heard {
  text: string;
  error: string | null;
}

export interface Said {
  audio: Samples | null;
  rate: number;
  error: string | null;
}

export type FromSpeechWorker =
  | ({ type: 'progress' } & FileProgress)
  | { type: 'ready'; error: string | null }
  | { type: 'warmed'; id: number }
  | ({ type: 'heard'; id: number } & Heard)
  | ({ type: 'said'; id: number } & Said);
