// Where the brains' files lie, and how they get there: on Android the app sees to it, on iOS the model runtime.

import type { AppFiles, ModelFile, ModelRuntime } from '../bridge/bridge.ts';
import type { BrainSource } from '../messages.ts';
import { PHONE_MODELS } from './catalogue.ts';

/** Anything smaller is an error page, or the stump of a download. The catalogue's sizes are rounded. */
export const isWhole = (file: string, bytes: number): boolean =>
  bytes >= 0.9 * (PHONE_MODELS.find((entry) => entry.file === file)?.bytes ?? 0);

export interface Shelf {
  list(): Promise<ModelFile[]>;
  download(source: BrainSource): Transfer;
}

export interface Transfer {
  /** The file is on the shelf, or nothing is left of it. */
  ended: Promise<void>;
  /** Throws when the transfer has died without ending. */
  progress(): Promise<{ downloadedBytes: number; totalBytes?: number } | null>;
  stop(): Promise<void>;
}

const FOLDER = 'models';
const NO_BRAIN = "The download didn't bring a brain. Check your connection and try again.";
const STALLED_MS = 20_000;

export function appFolderShelf(files: AppFiles): Shelf {
  const remove = (name: string) => files.remove(`${FOLDER}/${name}`);
  const sizeOf = async (name: string) => (await files.list(FOLDER)).find((file) => file.name === name)?.size;
  let transfers = 0;
  let swept: Promise<unknown> | undefined;
  /** Removes what was being downloaded when the app was last closed. */
  async function sweep() {
    const parts = (await files.list(FOLDER)).filter(({ name }) => name.endsWith('.part'));
    return Promise.all(parts.map(({ name }) => remove(name)));
  }
  const whenSwept = () => (swept ??= Promise.allSettled([sweep()]));

  return {
    list: () => whenSwept().then(() => files.list(FOLDER)),

    download({ url, file }) {
      // The phone can't break a transfer off, so one that was cancelled may still be writing: each has its own file.
      const part = `${file}.${++transfers}.part`;
      let isStopped = false;
      async function transfer(): Promise<void> {
        await whenSwept();
        try {
          await files.download(url, `${FOLDER}/${part}`, { connectTimeout: 30_000, readTimeout: 60_000 });
          const size = (await sizeOf(part)) ?? 0;
          if (isStopped) return;
          if (!isWhole(file, size)) throw new Error(NO_BRAIN);
          await files.rename(`${FOLDER}/${part}`, `${FOLDER}/${file}`);
        } finally {
          await remove(part);
        }
      }
      return {
        ended: transfer(),
        async progress() {
          const size = await sizeOf(part).catch(() => undefined);
          return size === undefined ? null : { downloadedBytes: size };
        },
        async stop() {
          isStopped = true;
          await remove(part);
        },
      };
    },
  };
}

export function runtimeShelf(runtime: () => ModelRuntime): Shelf {
  const sizeOf = async (file: string) =>
    (await runtime().listModels()).find(({ name }) => name === file)?.size ?? 0;
  return {
    list: () => runtime().listModels(),

    download({ url, file }) {
      const startedAt = performance.now();
      async function transfer(): Promise<void> {
        await runtime().downloadModel(url, file);
        if (!isWhole(file, await sizeOf(file))) throw new Error(NO_BRAIN);
      }
      return {
        ended: transfer(),
        async progress() {
          const progress = await runtime()
            .downloadProgress(url)
            .catch(() => null);
          if (progress?.failed) throw new Error(progress.errorMessage);
          const isSilent =
            progress && !progress.downloadedBytes && !progress.totalBytes && !progress.completed;
          if (isSilent && performance.now() - startedAt > STALLED_MS)
            throw new Error('The download stopped. Try again.');
          return progress;
        },
        stop: () => runtime().cancelDownload(url),
      };
    },
  };
}
