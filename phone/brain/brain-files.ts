/*
 * Keeps track of which catalogue brains lie complete on the phone, which of them failed to load,
 * and how the latest download is going. The platform decides once, at construction, which shelf
 * does the listing and downloading. A single record holds the download: pull creates it, download
 * refreshes it when asked, and the transfer's end or a cancel closes it. Once closed, its outcome
 * stays as it is.
 */
import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import type { PhoneBridge } from '../bridge/bridge.ts';
import type { BrainDownload, BrainSource, InstalledBrain } from '../messages.ts';
import { findPhoneModel, PHONE_MODELS } from './catalogue.ts';
import { appFolderShelf, isWhole, runtimeShelf, type Shelf, type Transfer } from './shelves.ts';

/** The brains that are on the phone, and the download of one more. */
export class BrainFiles {
  /**
   * Chosen by platform in the constructor; the rest of the class doesn't ask which one it has.
   */
  readonly #shelf: Shelf;
  /** Those whose files couldn't be loaded. They count as not there, so that the owner can get them again. */
  readonly #damaged = new Set<string>();
  #last: { download: BrainDownload; transfer: Transfer } | null = null;

  constructor(bridge: PhoneBridge) {
    this.#shelf =
      bridge.platform() === 'ios' ? runtimeShelf(() => bridge.modelRuntime()) : appFolderShelf(bridge.files);
  }

  /** Looked up each time: an update of the app can move its folder. */
  async installed(): Promise<InstalledBrain[]> {
    try {
      const files = await this.#shelf.list();
      // The catalogue leads, not the folder: unknown files are ignored, and a file of the wrong
      // size counts as not installed.
      return PHONE_MODELS.flatMap(({ model, file }) => {
        const found = files.find(({ name, size }) => name === file && isWhole(file, size));
        return found ? [{ model, file: found.path, bytes: found.size }] : [];
      });
    } catch (error) {
      log.warn("couldn't list the brains on the phone", { error: errorMessage(error) });
      return [];
    }
  }

  /** What can be thought with, as far as is known. */
  async usable(): Promise<InstalledBrain[]> {
    // Damaged brains still appear in installed(); only this list leaves them out.
    return (await this.installed()).filter(({ model }) => !this.#damaged.has(model));
  }

  noteLoad(model: string, isSound: boolean): void {
    if (isSound) this.#damaged.delete(model);
    else this.#damaged.add(model);
  }

  /** The last download, as it stands now. */
  async download(): Promise<BrainDownload | null> {
    if (!this.#last) return null;
    const { download, transfer } = this.#last;
    try {
      const progress = download.done ? null : await transfer.progress();
      // Asked again because the download may have ended or been cancelled during the wait, and
      // late figures must not overwrite the final ones.
      if (progress && !download.done) {
        download.downloadedBytes = progress.downloadedBytes;
        // A total of 0 keeps the figure known so far, such as the catalogue's.
        download.totalBytes = progress.totalBytes || download.totalBytes;
      }
    } catch (error) {
      fail(download, error);
    }
    // A copy, so that a caller can't change the record.
    return { ...download };
  }

  pull(source: BrainSource): void {
    const { model } = source;
    const before = this.#last?.download;
    if (before && !before.done) {
      // Asking twice for the same brain is harmless: the running download simply goes on.
      if (before.model === model) return;
      throw new Error('Another brain is still downloading. Try again when it has finished.');
    }
    const totalBytes = findPhoneModel(model)?.bytes ?? 0;
    const download: BrainDownload = { model, downloadedBytes: 0, totalBytes, done: false, error: null };
    const transfer = this.#shelf.download(source);
    this.#last = { download, transfer };
    transfer.ended.then(
      () => {
        // A fresh file clears an earlier damage mark; otherwise usable() would go on hiding the
        // brain.
        this.noteLoad(model, true);
        end(download, { downloadedBytes: download.totalBytes });
      },
      (error) => fail(download, error),
    );
  }

  async cancel(): Promise<void> {
    if (!this.#last || this.#last.download.done) return;
    // Closed before the transfer is stopped, so that a rejection caused by stopping finds the
    // record done and isn't shown as an error.
    end(this.#last.download, {});
    await this.#last.transfer.stop();
  }
}

function end(download: BrainDownload, outcome: Partial<BrainDownload>): void {
  // The first outcome wins; later ones are dropped.
  if (!download.done) Object.assign(download, outcome, { done: true });
}

const fail = (download: BrainDownload, error: unknown) =>
  end(download, { error: errorMessage(error) || 'The download failed.' });
