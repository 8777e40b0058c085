import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pause } from '../../../kit/timers.ts';
import { HearingClient } from '../hearing/hearing-client.ts';
import { answerTo, type SpeechModels } from '../worker/answers.ts';
import { VoiceEngine } from './engine.ts';
import type { SpeechWorker } from './speech-helper.ts';

let workers: SpeechWorker[];
let saidByBrowser: string[];

beforeEach(() => {
  [workers, saidByBrowser] = [[], []];
  vi.useFakeTimers();
  vi.stubGlobal('SpeechSynthesisUtterance', String);
  // A browser without voices, which tells neither of a start nor of an end.
  const speak = (text: string) => saidByBrowser.push(`${text}`);
  vi.stubGlobal('speechSynthesis', { speak, cancel() {}, getVoices: () => [] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const workerWith = (models: SpeechModels) => () => {
  const worker: SpeechWorker = {
    onmessage: null,
    onerror: null,
    terminate: vi.fn(),
    async postMessage(message) {
      if (message.type === 'warm') return;
      const data = await answerTo(message, models);
      worker.onmessage?.(new MessageEvent('message', { data }));
    },
  };
  workers.push(worker);
  return worker;
};

test('the browser says what comes late, and everything once that has happened twice', async () => {
  const say = vi.fn(() => pause(60_000).then(() => ({ samples: new Float32Array(1), rate: 1 })));
  const engine = new VoiceEngine({ workers: workerWith({ say }) });
  await engine.prepare(() => {});
  for (const text of ['One.', 'Two.', 'Three.'])
    await Promise.all([engine.speak(text, ''), vi.advanceTimersByTimeAsync(7000)]);
  expect(saidByBrowser).toEqual(['One.', 'Two.', 'Three.']);
  expect(say).toHaveBeenCalledTimes(2);
  expect(engine.notes.join()).toContain('slow on this computer');
});

test('the browser stands in for a hosted voice that fails, until it is hushed', async () => {
  const stream = () => ({ next: () => Promise.reject(new Error('Used up.')) }) as AsyncGenerator<never>;
  const engine = new VoiceEngine({ workers: workerWith({}), stream });
  const speaking = ['One.', 'Two.'].map((text) => engine.speak(text, ''));
  await vi.advanceTimersByTimeAsync(10);
  engine.hush();
  await Promise.all(speaking);
  expect(saidByBrowser).toEqual(['One.']);
  expect(engine.notes).toEqual(['The voice service had a problem: Used up.']);
});

test('a worker that dies leaves nobody waiting, and is started anew', async () => {
  const engine = new VoiceEngine({ workers: workerWith({ say: () => new Promise(() => {}) }) });
  await Promise.all([engine.prepare(() => {}), engine.prepare(() => {})]);
  const rendering = engine.render('Hello.', '');
  workers[1]?.onerror?.({ message: '' } as ErrorEvent);
  await expect(rendering).rejects.toThrow('The voice helper stopped.');
  await engine.prepare(() => {});
  expect(workers).toHaveLength(3);
});

test('a long recording is heard in pieces that end where it is quiet, and the model let go afterwards', async () => {
  const client = new HearingClient(workerWith({ hear: async ({ length }) => `${length / 16_000}` }), {
    isLocal: true,
  });
  const recording = new Float32Array(60 * 16_000).fill(0.2);
  for (const second of [22, 46]) recording.fill(0, second * 16_000, second * 16_000 + 1600);
  expect(await client.hear(recording)).toBe('22.05 24 13.95');
  await vi.advanceTimersByTimeAsync(119_000);
  expect(workers[0]?.terminate).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(workers[0]?.terminate).toHaveBeenCalled();
});

test('after its model has failed, a recording is heard by a new one', async () => {
  const models = [
    { hear: () => Promise.reject(new Error('Out of memory.')) },
    { hear: async () => 'Hello.' },
  ];
  const client = new HearingClient(() => workerWith(models.shift() ?? {})(), { isLocal: true });
  await expect(client.hear(new Float32Array(1))).rejects.toThrow('Out of memory.');
  expect(await client.hear(new Float32Array(1))).toBe('Hello.');
});

test("without a model the browser's recognition listens: not while muted, and not after it has failed", async () => {
  let running: Recognition | undefined;
  class Recognition {
    onstart?: () => void;
    onend?: () => void;
    onerror?: (event: object) => void;
    onresult?: (event: object) => void;
    start() {
      running = this;
      queueMicrotask(() => this.onstart?.());
    }
    abort() {
      running = undefined;
      this.onend?.();
    }
  }
  vi.stubGlobal('SpeechRecognition', Recognition);
  const say = (transcript: string) =>
    running?.onresult?.({ resultIndex: 0, results: [Object.assign([{ transcript }], { isFinal: true })] });
  const heard: string[] = [];
  const onLost = vi.fn();
  const engine = new VoiceEngine({
    workers: workerWith({ load: () => Promise.reject(new Error('Offline')) }),
  });
  await engine.prepare(() => {});
  await engine.listen({
    onHeard: (text) => heard.push(text),
    onLost,
    onTalking() {},
    onLevel() {},
    onBarge() {},
  });
  expect(engine.notes[0]).toContain('may send audio online');

  say('One.');
  engine.hold(true);
  say('The vorl itself.');
  engine.hold(false);
  running?.abort();
  say('Two, after it ended by itself.');
  engine.mute(true);
  expect(running).toBeUndefined();
  engine.mute(false);
  say('Three.');
  expect(heard).toEqual(['One.', 'Two, after it ended by itself.', 'Three.']);

  running?.onerror?.({ error: 'network' });
  expect(running).toBeUndefined();
  expect(String(onLost.mock.lastCall)).toContain("Couldn't get hearing ready (Offline)");
});
