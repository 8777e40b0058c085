// The engine: Kelvo's core and its API in a worker, served by messages.

import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { initSqlite } from '../../core/foundation/platform/phone/sqlite.ts';
import {
  ENGINE_LOCK,
  type EngineMessage,
  type EngineStart,
  type HostMessage,
  NOT_RUNNING,
  OPEN_ELSEWHERE,
} from '../messages.ts';
import { type HostLink, openAsks } from './asks.ts';
import type { PhoneKelvo } from './build-kelvo.ts';
import { serveApiRequest } from './serve-request.ts';

/** An engine that was ended, as by a reload, lets go of its lock a moment later. */
const LOCK_WAIT_MS = 6000;

const send = (message: HostMessage) => self.postMessage(message);
const asks = openAsks(send);
const host: HostLink = {
  askPhone: asks.askPhone,
  stage(stage) {
    log.info(stage);
    send({ t: 'trace', stage });
  },
  notice: (text) => send({ t: 'notice', text }),
};

let starting: Promise<PhoneKelvo> | undefined;
const running = new Map<number, AbortController>();

export function run(queued: EngineMessage[]): void {
  self.onmessage = ({ data }) => receive(data);
  for (const message of queued) receive(message);
}

function receive(message: EngineMessage): void {
  switch (message.t) {
    case 'reply':
    case 'brain.delta':
      asks.receive(message);
      break;
    case 'start':
      if (starting) break;
      starting = startEngine(message);
      starting.then(
        () => send({ t: 'ready' }),
        (error) => send({ t: 'failed', error: describeError(error) }),
      );
      break;
    case 'api': {
      const cancel = new AbortController();
      running.set(message.id, cancel);
      void serveApiRequest(message, answer, cancel.signal, send).finally(() => running.delete(message.id));
      break;
    }
    case 'api.abort':
      running.get(message.id)?.abort();
      break;
    case 'flush':
      onceStarted(({ saver }) => saver?.flush());
      break;
    case 'visible':
      onceStarted(({ syncNow }) => syncNow?.());
  }
}

async function startEngine(start: EngineStart): Promise<PhoneKelvo> {
  await becomeTheOnlyEngine();
  host.stage('loading SQLite');
  const hasStorage = await initSqlite(host.stage);
  host.stage('loading the engine');
  const { buildKelvo } = await import('./build-kelvo.ts');
  const kelvo = await buildKelvo(start, hasStorage, host);
  host.stage('ready');
  return kelvo;
}

/** A second window would go on from an old copy, and its own copies would then win over all that the first one saved. */
function becomeTheOnlyEngine(): Promise<void> {
  return new Promise((resolve, reject) => {
    if (!navigator.locks) return resolve();
    const signal = AbortSignal.timeout(LOCK_WAIT_MS);
    const holdForGood = () => new Promise(() => resolve());
    navigator.locks
      .request(ENGINE_LOCK, { signal }, holdForGood)
      // A web view that refuses locks altogether has only one window.
      .catch(() => (signal.aborted ? reject(OPEN_ELSEWHERE) : resolve()));
  });
}

async function answer(request: Request): Promise<Response> {
  if (!starting) throw new Error(NOT_RUNNING);
  return (await starting).app.fetch(request);
}

/** A start that failed has been told of already. */
function onceStarted(work: (kelvo: PhoneKelvo) => unknown): void {
  starting?.then(work, () => undefined);
}

/** Not every web view's stack trace begins with the message. */
function describeError(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { name, message, stack = '' } = error;
  return stack.includes(message) ? stack : `${name}: ${message}\n${stack}`;
}
