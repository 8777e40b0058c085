// What the page and a speech worker tell each other.

import type { Samples } from '../audio/samples.ts';

/** A worker's name says which model it runs. */
export type SpeechWorkerName = 'hear' | 'speak';

/** Each is answered, under its id. */
export type ToSpeechWorker = { id: number } & (
  | { type: 'fetch' }
  | { type: 'load' }
  | { type: 'hear'; audio: Samples }
  | { type: 'say'; text: string; voice: string }
);

/** Of a file that comes over the network. */
export interface FileProgress {
  file: string;
  loaded: number;
  total: number;
}

export interface Heard {
  text: string;
  /** What was said isn't English, so the text is nonsense. */
  isForeign?: boolean;
  error: string | null;
}

export interface Said {
  audio: Samples | null;
  rate: number;
  error: string | null;
}

export type SpeechAnswer = { id: number } & (
  | { type: 'done'; error: string | null }
  | ({ type: 'heard' } & Heard)
  | ({ type: 'said' } & Said)
);

export type FromSpeechWorker = ({ type: 'progress' } & FileProgress) | SpeechAnswer;
