// What the app around the page does for it. Nothing else of the phone is ever touched.

import type { PhoneNotifications } from '../../ui/kit/device/platform.ts';
import type { Platform, WebAnswer } from '../messages.ts';

export interface PhoneBridge {
  /** "web" is the preview in a plain browser. */
  platform(): Platform;
  files: AppFiles;
  /**
   * Reaches any address, which a web view can't, and over HTTPS only who has the certificate for its name. It follows no redirect: the
   * engine first checks where a site leads on.
   */
  request(request: NativeRequest): Promise<WebAnswer>;
  /** The phone's protected key storage. `get` answers null only for a key that is not there. */
  secret: { get(key: string): Promise<string | null>; set(key: string, value: string): Promise<void> };
  notifications: NotificationSchedule;
  /** Throws where there is none. */
  modelRuntime(): ModelRuntime;
}

declare global {
  interface Window {
    /** A bridge that is put here before the page starts is used in place of the app's own. */
    kelvoBridge?: PhoneBridge;
    Capacitor?: { isNativePlatform(): boolean };
  }
}

export interface TimeLimits {
  connectTimeout: number;
  readTimeout: number;
}

export interface NativeRequest extends TimeLimits {
  method: 'GET' | 'POST';
  url: string;
  headers?: Record<string, string>;
  body?: string;
}

/** Paths lead from the app's data folder. Folders are made as they are needed. */
export interface AppFiles {
  list(folder: string): Promise<(ModelFile & { modifiedAt: number })[]>;
  readText(path: string): Promise<string>;
  writeText(path: string, text: string): Promise<void>;
  /** Replaces what is at `to`. */
  rename(from: string, to: string): Promise<void>;
  /** Does nothing when there is no such file. */
  remove(path: string): Promise<void>;
  download(url: string, path: string, limits: TimeLimits): Promise<void>;
}

/** By the phone's own clocks. Weekday 1 is Sunday; without one it is every day. */
export interface RepeatingTime {
  hour: number;
  minute: number;
  weekday?: number;
}

export interface PhoneNotification {
  id: number;
  title: string;
  body: string;
  extra: { mark: string };
  schedule: ({ at: Date } | { on: RepeatingTime }) & {
    allowWhileIdle: true;
  };
}

export interface NotificationSchedule extends PhoneNotifications {
  pending(): Promise<{ id: number; extra?: { mark?: string } }[]>;
  cancel(ids: number[]): Promise<void>;
  schedule(notifications: PhoneNotification[]): Promise<void>;
}

/** Runs GGUF models on the phone, one at a time. */
export interface ModelRuntime {
  load(params: LoadParams): Promise<{ gpu: boolean }>;
  complete(params: CompletionParams, onToken?: (token: string) => void): Promise<Completion>;
  /** The running completion returns early, with what it has. */
  stopCompletion(): Promise<void>;
  releaseAll(): Promise<void>;

  // Asked only on iOS
  /** Whole files only. */
  listModels(): Promise<ModelFile[]>;
  /** Ends when the file is there, in place of any other of that name. */
  downloadModel(url: string, file: string): Promise<void>;
  downloadProgress(url: string): Promise<DownloadProgress>;
  cancelDownload(url: string): Promise<void>;
  /** `processFreeBytes` is what the app may still take; 0 when that isn't known. */
  memoryStatus(): Promise<{ deviceTotalBytes: number; processFreeBytes: number }>;
}

export interface ModelFile {
  name: string;
  /** The whole path on the phone. */
  path: string;
  size: number;
}

export interface LoadParams {
  path: string;
  n_ctx: number;
  n_batch: number;
  n_ubatch: number;
  n_gpu_layers: number;
  use_mlock: boolean;
}

export interface CompletionParams {
  prompt: string;
  n_predict: number;
  temperature: number;
  top_k: number;
  top_p: number;
  stop: string[];
}

export interface Completion {
  content?: string;
  text?: string;
  reasoning_content?: string;
  tool_calls?: { id?: string; function: { name: string; arguments: string } }[];
  tokens_evaluated?: number;
  tokens_cached?: number;
  tokens_predicted?: number;
  stopped_limit?: boolean;
  context_full?: boolean;
}

export interface DownloadProgress {
  downloadedBytes: number;
  totalBytes: number;
  completed: boolean;
  failed: boolean;
  errorMessage?: string;
}
