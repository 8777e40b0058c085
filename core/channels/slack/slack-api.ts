// The two ways to Slack: calls of its Web API, and the socket through which it tells what happens.

import { WebSocket } from 'ws';
import { sleep } from '../../foundation/clock.ts';
import { WEB_ADDRESSES } from '../../foundation/runtime-config.ts';
import { recordIn } from '../../foundation/text/json.ts';
import { errorMessage } from '../../foundation/text/text.ts';

const MOST_RETRIES = 2;
const CALL_MS = 20_000;
const SILENCE_MS = 60_000;
const GOODBYE_MS = 1000;

export class SlackError extends Error {
  override readonly name = 'SlackError';
  readonly method: string;
  readonly code: string;

  constructor(method: string, code: string) {
    super(`Slack ${method} failed: ${code}`);
    this.method = method;
    this.code = code;
  }
}

export interface SlackOptions {
  base?: string;
  /** How long one request, or the opening of a socket, may take. */
  callMs?: number;
  /** Slack pings all the time: a socket that says nothing for so long is dead, as after a laptop's sleep. */
  silenceMs?: number;
}

export interface SlackApi {
  /** Slack's answer; fails with a `SlackError` when that isn't "ok". */
  call<Answer>(
    method: string,
    body?: Record<string, unknown>,
    signal?: AbortSignal,
  ): Promise<Partial<Answer>>;
}

export interface SlackSocket {
  send(text: string): void;
  close(): void;
}

export interface SocketListener {
  onOpen(): void;
  onMessage(text: string, socket: SlackSocket): void;
}

/** Holds one connection until it is closed, by either side or by the signal. Fails when it can't be opened. */
export type HoldSocket = (listener: SocketListener, signal: AbortSignal) => Promise<void>;

export function slackApi(
  token: string,
  { base = WEB_ADDRESSES.slack, callMs = CALL_MS }: SlackOptions = {},
): SlackApi {
  async function post(method: string, body: Record<string, unknown>, signal?: AbortSignal) {
    // This method doesn't read a JSON body.
    const query = method === 'users.info' ? `?${new URLSearchParams({ user: String(body.user) })}` : '';
    const timeLimit = AbortSignal.timeout(callMs);
    try {
      const response = await fetch(`${base}/${method}${query}`, {
        method: 'POST',
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json; charset=utf-8' },
        body: JSON.stringify(body),
        signal: AbortSignal.any(signal ? [signal, timeLimit] : [timeLimit]),
      });
      return { response, answer: recordIn(await response.text()) };
    } catch (error) {
      if (timeLimit.aborted) throw new SlackError(method, 'timeout');
      // The complaint about a header that can't be sent quotes it.
      if (errorMessage(error).includes('Bearer')) throw new SlackError(method, 'invalid_auth');
      throw error;
    }
  }

  return {
    async call<Answer>(method: string, body = {}, signal?: AbortSignal) {
      for (let retries = 0; ; retries++) {
        const { response, answer } = await post(method, body, signal);
        if (response.status === 429 && retries < MOST_RETRIES) {
          await sleep(1000 * Number(response.headers.get('retry-after') ?? 1), signal);
          continue;
        }
        if (answer.ok !== true)
          throw new SlackError(method, String(answer.error ?? `http_${response.status}`));
        return answer as Partial<Answer>;
      }
    },
  };
}

export function socketMode(appToken: string, options: SlackOptions = {}): HoldSocket {
  const api = slackApi(appToken, options);
  return async (listener, signal) => {
    const { url = '' } = await api.call<{ url: string }>('apps.connections.open', {}, signal);
    signal.throwIfAborted();
    // The address holds a ticket, so no error may quote it.
    const wasOpen = URL.canParse(url) && (await hold(url, listener, signal, options));
    if (!wasOpen) throw new Error("Couldn't connect to Slack.");
  };
}

/** Answers, once the socket has closed, whether it ever was open. */
function hold(
  url: string,
  listener: SocketListener,
  signal: AbortSignal,
  { callMs = CALL_MS, silenceMs = SILENCE_MS }: SlackOptions,
): Promise<boolean> {
  const line = new WebSocket(url);
  let wasOpen = false;
  let patience: ReturnType<typeof setTimeout> | undefined;
  const cutAfter = (ms: number) => {
    clearTimeout(patience);
    patience = setTimeout(() => line.terminate(), ms);
  };
  const heard = () => line.readyState === WebSocket.OPEN && cutAfter(silenceMs);
  const close = () => {
    line.close();
    cutAfter(GOODBYE_MS);
  };
  const socket: SlackSocket = { send: (text) => line.send(text), close };

  cutAfter(callMs);
  signal.addEventListener('abort', close);
  line.on('ping', heard);
  line.on('open', () => {
    wasOpen = true;
    heard();
    listener.onOpen();
  });
  line.on('message', (data) => {
    heard();
    listener.onMessage(String(data), socket);
  });
  // Every error is followed by the close, which says all that can be acted on.
  line.on('error', () => undefined);
  return new Promise((resolve) => {
    line.on('close', () => {
      clearTimeout(patience);
      signal.removeEventListener('abort', close);
      resolve(wasOpen);
    });
  });
}
