// An Android phone for the page to run on: its files, its keys, its notifications, and a brain that says what it is told.

import type { Page } from 'playwright-core';
import type { NativeRequest, PhoneNotification } from '../../phone/bridge/bridge.ts';
import { previewBridge } from '../../phone/bridge/preview.ts';
import type { NotificationPermissionState } from '../../ui/kit/device/platform.ts';

interface File {
  text?: string;
  size: number;
  modifiedAt: number;
}

export interface HeldDownload {
  url: string;
  grow(bytes: number): void;
  end(): void;
}

export class StandInPhone {
  readonly files = new Map<string, File>();
  readonly secrets = new Map<string, string>();
  readonly downloads: HeldDownload[] = [];
  readonly prompts: string[] = [];
  /** What the brain writes next in a chat. After them it says hello. */
  readonly answers: string[] = [];
  /** The same in a project, token by token. */
  readonly projectAnswers: string[][] = [];
  scheduled: PhoneNotification[] = [];
  /** Then it takes no more files. */
  isFull = false;
  permission: NotificationPermissionState = 'prompt';
  /** What it finds at an address; by default, what is really there. */
  network = previewBridge().request;
  #time = 0;
  #writing: string[] = [];

  withBrain(): this {
    this.put('models/Qwen3-0.6B-Q4_K_M.gguf', { size: 397_000_000 });
    return this;
  }

  put(path: string, { text, size = text?.length ?? 0 }: Partial<File>): void {
    this.files.set(path, { text, size, modifiedAt: ++this.#time });
  }

  /** The names in a folder, the newest first. */
  namesIn(folder: string): string[] {
    return this.#list(folder)
      .toSorted((a, b) => b.modifiedAt - a.modifiedAt)
      .map(({ name }) => name);
  }

  /** Not the one that is being written. */
  get newestCopy(): string {
    return `copies/${this.namesIn('copies').find((name) => name.endsWith('.db'))}`;
  }

  /** Those of the texts that stand anywhere in the database's newest copy. */
  inNewestCopy(texts: string[]): string[] {
    const image = Buffer.from(this.files.get(this.newestCopy)?.text ?? '', 'base64');
    return texts.filter((text) => image.includes(text));
  }

  readonly appFiles = {
    list: async (folder: string) => this.#list(folder),
    readText: async (path: string) =>
      this.files.get(path)?.text ?? Promise.reject(new Error('No such text.')),
    writeText: async (path: string, text: string) => {
      if (this.isFull) throw new Error('No space left.');
      this.put(path, { text });
    },
    rename: async (from: string, to: string) => {
      const file = this.files.get(from);
      if (!file) throw new Error('No such file.');
      this.files.delete(from);
      this.files.set(to, file);
    },
    remove: async (path: string) => void this.files.delete(path),
    download: (url: string, path: string) =>
      new Promise<void>((end) => this.downloads.push({ url, grow: (size) => this.put(path, { size }), end })),
  };

  /** Whatever the window opens then finds this phone as its bridge. */
  async standUnder(page: Page): Promise<void> {
    const operations = {
      ...this.appFiles,
      request: (request: NativeRequest) => this.network(request),
      get: (key: string) => this.secrets.get(key) ?? null,
      set: (key: string, value: string) => void this.secrets.set(key, value),
      state: () => this.permission,
      allow: () => (this.permission = 'granted'),
      pending: () => this.scheduled,
      cancel: (ids: number[]) => (this.scheduled = this.scheduled.filter(({ id }) => !ids.includes(id))),
      schedule: (list: PhoneNotification[]) => this.scheduled.push(...list),
      load: () => ({ gpu: true }),
      releaseAll: () => undefined,
      stopCompletion: () => (this.#writing = []),
      begin: (prompt: string, isWarmUp: boolean) => {
        if (isWarmUp) return;
        this.prompts.push(prompt);
        const isProject = prompt.includes('This session: a background project');
        this.#writing = (isProject ? this.projectAnswers.shift() : this.answers.splice(0, 1)) ?? [];
        if (this.#writing.length === 0) this.#writing = ['Hello there!'];
      },
      nextToken: () => this.#writing.shift(),
    };
    await page.exposeFunction('phoneDoes', (name: string, args: unknown[]) =>
      Reflect.apply(Reflect.get(operations, name), null, args),
    );
    await page.addInitScript(BRIDGE);
  }

  #list(folder: string) {
    return [...this.files]
      .filter(([path]) => path.startsWith(`${folder}/`))
      .map(([path, { size, modifiedAt }]) => ({
        name: path.slice(folder.length + 1),
        path: `/data/${path}`,
        size,
        modifiedAt,
      }));
  }
}

const BRIDGE = `{
  const phone = new Proxy({}, { get: (_, name) => (...args) => phoneDoes(name, args) });
  async function complete({ prompt, n_predict }, onToken) {
    await phone.begin(prompt, n_predict === 1);
    let text = '';
    for (let token; (token = await phone.nextToken()); text += token) onToken?.(token);
    return { text };
  }
  const { load, releaseAll, stopCompletion, request } = phone;
  window.kelvoBridge = {
    platform: () => 'android',
    files: phone,
    secret: phone,
    notifications: phone,
    request,
    modelRuntime: () => ({ load, releaseAll, stopCompletion, complete }),
  };
}`;
