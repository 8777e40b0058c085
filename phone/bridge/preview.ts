import type { PhoneBridge } from './bridge.ts';

/** A plain browser: no files, no brain, no notifications, and a key that lasts as long as the page. */
export function previewBridge(): PhoneBridge {
  const secrets = new Map<string, string>();
  const nothing = async () => undefined;
  const refuse = async () => {
    throw new Error('Files are kept in the phone app.');
  };
  const denied = async () => 'denied' as const;

  return {
    platform: () => 'web',
    files: {
      list: async () => [],
      readText: refuse,
      writeText: refuse,
      rename: refuse,
      download: refuse,
      remove: nothing,
    },
    async request({ url, method, headers, body, readTimeout }) {
      const answer = await fetch(url, {
        method,
        headers,
        body,
        redirect: 'manual',
        signal: AbortSignal.timeout(readTimeout),
      });
      return {
        status: answer.status,
        contentType: answer.headers.get('content-type') ?? '',
        location: answer.headers.get('location') ?? '',
        text: await answer.text(),
      };
    },
    secret: {
      get: async (key) => secrets.get(key) ?? null,
      set: async (key, value) => void secrets.set(key, value),
    },
    notifications: {
      state: denied,
      allow: denied,
      pending: async () => [],
      cancel: nothing,
      schedule: nothing,
    },
    modelRuntime() {
      throw new Error('The brain runs in the phone app.');
    },
  };
}
