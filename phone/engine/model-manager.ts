/*
 * Turns the phone's answers into the state of a model server, above all that of a download. `pull`
 * makes one record and starts a loop that asks the phone about once a second and writes the news
 * into it, while `progress` hands out copies. `cancel` marks the same record as done, which is
 * also how the loop learns to stop. A failed download is told in the record, but a failed status
 * question reaches whoever asked.
 */
import { sleep } from '../../core/foundation/clock.ts';
import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import type { ProcessorShare } from '../../core/models/local/local-models.ts';
import type { PullProgress } from '../../core/models/local/ollama-download.ts';
import { findPhoneModel } from '../brain/catalogue.ts';
import type { AskPhone } from './asks.ts';

const POLL_MS = 1000;

/** Answers about the phone's brains what the settings ask of a model server. */
export class PhoneModelManager {
  readonly #askPhone: AskPhone;
  /**
   * Stays after the end, so that the outcome can still be read.
   */
  #download: PullProgress | null = null;

  constructor(askPhone: AskPhone) {
    this.#askPhone = askPhone;
  }

  async status() {
    const { installed } = await this.#ask();
    return { running: true, version: null, installed: installed.map(({ model }) => model) };
  }

  async processor(model: string): Promise<ProcessorShare> {
    const { gpu, contextByModel, contextLength } = await this.#ask();
    return {
      where: gpu ? 'gpu' : 'cpu',
      gpuShare: gpu ? 1 : 0,
      contextLength: contextByModel[model] ?? contextLength,
    };
  }

  progress(): PullProgress | null {
    // A copy, because the loop goes on changing the record.
    return this.#download && { ...this.#download };
  }

  /** Does nothing while another download runs. */
  pull(model: string, onDone: (model: string) => void): void {
    if (this.#download && !this.#download.done) return;
    const totalBytes = findPhoneModel(model)?.bytes ?? 0;
    const download: PullProgress = {
      model,
      status: 'Starting…',
      completedBytes: 0,
      totalBytes,
      done: false,
      error: null,
    };
    // In place before the phone answers, so a second `pull` meanwhile finds it and returns.
    this.#download = download;
    this.#follow(download, onDone).catch((error) => {
      // A cancelled download may still fail afterwards, and must go on reading as cancelled.
      // `download` is this call's own record, so a late error can't mark a newer one.
      if (download.status !== 'cancelled')
        Object.assign(download, { status: 'error', done: true, error: errorMessage(error) });
    });
  }

  cancel(): void {
    if (!this.#download || this.#download.done) return;
    Object.assign(this.#download, { status: 'cancelled', done: true });
    this.#tell('models.cancel');
  }

  unload(): void {
    this.#tell('models.unload');
  }

  async #follow(download: PullProgress, onDone: (model: string) => void): Promise<void> {
    const entry = findPhoneModel(download.model);
    if (!entry) throw new Error("This brain doesn't run on phones.");
    const { model, url, file } = entry;
    await this.#askPhone('models.pull', { model, url, file });

    while (!download.done) {
      await sleep(POLL_MS);
      // One missed answer doesn't end the download; the next round asks again.
      const news = (await this.#ask().catch(() => null))?.download;
      // It may have been cancelled during the sleep or the question, and the news may be about
      // another model.
      if (download.done || news?.model !== model) continue;
      if (news.error) throw new Error(news.error);
      download.completedBytes = news.downloadedBytes;
      // A total of 0 keeps the size from the catalogue.
      download.totalBytes = news.totalBytes || download.totalBytes;
      download.status = news.done ? 'success' : 'downloading';
      download.done = news.done;
      // Comes last, so that `onDone` already finds the record finished.
      if (news.done) onDone(model);
    }
  }

  /** The phone may be too busy to answer, or the app have slept; whoever asks must not wait for ever. */
  #ask() {
    return this.#askPhone('models.status', null, { timeoutMs: 10_000 });
  }

  #tell(what: 'models.cancel' | 'models.unload'): void {
    this.#askPhone(what, null).catch((error) => log.warn(`${what} failed`, { error: errorMessage(error) }));
  }
}
