// The bridge inside the packaged app. No other file knows its plugins.

import { Capacitor, CapacitorHttp, type PluginListenerHandle, registerPlugin } from '@capacitor/core';
import { FileTransfer } from '@capacitor/file-transfer';
import { Directory, Encoding, Filesystem } from '@capacitor/filesystem';
import { LocalNotifications, type PermissionStatus } from '@capacitor/local-notifications';
import { SecureStoragePlugin } from 'capacitor-secure-storage-plugin';
import type {
  AppFiles,
  Completion,
  CompletionParams,
  DownloadProgress,
  ModelFile,
  ModelRuntime,
  NotificationSchedule,
  PhoneBridge,
} from './bridge.ts';

/** The native plugin that whoever packages the app brings. */
interface LlamaCppPlugin
  extends Pick<ModelRuntime, 'load' | 'stopCompletion' | 'releaseAll' | 'memoryStatus'> {
  /** With `stream`, it sends a `token` event for each piece before it answers. */
  complete(params: CompletionParams & { stream: boolean }): Promise<Completion>;
  addListener(event: 'token', listener: (piece: { token: string }) => void): Promise<PluginListenerHandle>;
  listModels(): Promise<{ models: ModelFile[] }>;
  downloadModel(what: { url: string; file: string }): Promise<void>;
  downloadProgress(what: { url: string }): Promise<DownloadProgress>;
  cancelDownload(what: { url: string }): Promise<void>;
}

const llama = registerPlugin<LlamaCppPlugin>('LlamaCpp');
const directory = Directory.Data;

const modelRuntime: ModelRuntime = {
  load: (params) => llama.load(params),
  async complete(params, onToken) {
    const listener = onToken && (await llama.addListener('token', ({ token }) => onToken(token)));
    try {
      return await llama.complete({ ...params, stream: onToken !== undefined });
    } finally {
      await listener?.remove();
    }
  },
  stopCompletion: () => llama.stopCompletion(),
  releaseAll: () => llama.releaseAll(),
  listModels: async () => (await llama.listModels()).models,
  downloadModel: (url, file) => llama.downloadModel({ url, file }),
  downloadProgress: (url) => llama.downloadProgress({ url }),
  cancelDownload: (url) => llama.cancelDownload({ url }),
  memoryStatus: () => llama.memoryStatus(),
};

const files: AppFiles = {
  async list(path) {
    await makeFolder(path);
    const entries = (await Filesystem.readdir({ path, directory })).files;
    return entries
      .filter(({ type }) => type === 'file')
      .map(({ name, size, uri, mtime }) => ({ name, size, path: pathOf(uri), modifiedAt: mtime }));
  },
  readText: async (path) =>
    String((await Filesystem.readFile({ path, directory, encoding: Encoding.UTF8 })).data),
  async writeText(path, data) {
    await Filesystem.writeFile({ path, data, directory, encoding: Encoding.UTF8, recursive: true });
  },
  async rename(from, to) {
    await files.remove(to);
    await Filesystem.rename({ from, to, directory });
  },
  async remove(path) {
    const isThere = (await files.list(folderOf(path))).some(({ name }) => path.endsWith(`/${name}`));
    if (isThere) await Filesystem.deleteFile({ path, directory });
  },
  async download(url, path, limits) {
    await makeFolder(folderOf(path));
    const { uri } = await Filesystem.getUri({ path, directory });
    await FileTransfer.downloadFile({ url, path: uri, ...limits });
  },
};

const notifications: NotificationSchedule = {
  state: () => LocalNotifications.checkPermissions().then(permissionOf),
  allow: () => LocalNotifications.requestPermissions().then(permissionOf),
  pending: async () => (await LocalNotifications.getPending()).notifications,
  cancel: (ids) => LocalNotifications.cancel({ notifications: ids.map((id) => ({ id })) }),
  schedule: async (list) => void (await LocalNotifications.schedule({ notifications: list })),
};

export const appBridge: PhoneBridge = {
  platform: () => (Capacitor.getPlatform() === 'ios' ? 'ios' : 'android'),
  files,
  notifications,
  modelRuntime: () => modelRuntime,
  async request({ body, ...request }) {
    const { status, headers, data } = await CapacitorHttp.request({
      ...request,
      data: body,
      responseType: 'text',
      disableRedirects: true,
    });
    const header = (wanted: string) =>
      Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? '';
    // JSON comes parsed, whatever was asked for.
    const text = typeof data === 'string' ? data : (JSON.stringify(data) ?? '');
    return { status, contentType: header('content-type'), location: header('location'), text };
  },
  secret: {
    async get(key) {
      // Its `get` fails alike for a missing key and a locked phone, and a new key would shut every secret for good.
      const { value: keys } = await SecureStoragePlugin.keys();
      return keys.includes(key) ? (await SecureStoragePlugin.get({ key })).value : null;
    },
    async set(key, value) {
      const { value: isStored } = await SecureStoragePlugin.set({ key, value });
      if (!isStored) throw new Error("The phone wouldn't keep the key to your saved logins.");
    },
  },
};

const permissionOf = ({ display }: PermissionStatus) =>
  display === 'granted' || display === 'denied' ? display : 'prompt';

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/'));

/** Fails when the folder is there already; any other trouble shows at the next step. */
const makeFolder = (path: string) =>
  Filesystem.mkdir({ path, directory, recursive: true }).catch(() => undefined);

function pathOf(uri: string): string {
  const path = uri.replace(/^file:\/\//, '');
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
