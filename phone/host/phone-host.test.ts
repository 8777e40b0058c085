import { afterEach, expect, test, vi } from 'vitest';
import { StandInPhone } from '../../tests/phone/stand-in-phone.ts';
import { PHONE_MODELS } from '../brain/catalogue.ts';
import { BrainJournal } from '../brain/journal.ts';
import type { Completion, ModelRuntime } from '../bridge/bridge.ts';
import { previewBridge } from '../bridge/preview.ts';
import { chooseBrain } from '../engine/choose-brain.ts';
import type { PhoneAsk, PhoneBrainStatus } from '../messages.ts';
import { marksInMemory } from './marks.fixture.ts';
import { PhoneHost } from './phone-host.ts';
import { SnapshotCopies } from './snapshot-copies.ts';

// Real timers come back even after a test that failed midway; otherwise the next `waitUntil` would
// stand still.
afterEach(() => vi.useRealTimers());

/** An iPhone of 6 GB with all three brains, whose answers end when they are told to. */
function anIPhone() {
  // One callback for each answer under way. Its length tells the tests whether the runtime has
  // been asked to think.
  const answering: ((completion: Completion) => void)[] = [];
  const runtime = {
    load: vi.fn(async () => ({ gpu: true })),
    complete: () => new Promise<Completion>((end) => answering.push(end)),
    // Cuts off the oldest answer with its own text, so that 'Half' in a result proves that this
    // one was stopped.
    stopCompletion: async () => answering.shift()?.({ text: 'Half' }),
    releaseAll: vi.fn(async () => {}),
    listModels: async () =>
      PHONE_MODELS.map(({ file, bytes }) => ({ name: file, path: `/${file}`, size: bytes })),
    downloadModel: () => new Promise(() => {}),
    downloadProgress: async () => ({ downloadedBytes: 0, totalBytes: 0, completed: false, failed: false }),
    cancelDownload: async () => {},
    memoryStatus: async () => ({ deviceTotalBytes: 6e9, processFreeBytes: 0 }),
  } satisfies ModelRuntime;
  const marks = marksInMemory();
  const bridge = { ...previewBridge(), platform: () => 'ios' as const, modelRuntime: () => runtime };
  const host = new PhoneHost({ bridge, memoryGB: 4, marks, journal: new BrainJournal(marks, '1', true) });
  const ask = (what: PhoneAsk) => host.handle(what, () => {});
  return {
    host,
    bridge,
    runtime,
    answering,
    ask,
    status: () => ask({ what: 'models.status', args: null }) as Promise<PhoneBrainStatus>,
    run: (run: number, model = 'qwen3:1.7b') =>
      host.brain.run({ run, model, messages: [], maxTokens: 9, think: false, stream: false }, () => {}),
  };
}

test('stopping a run that waits leaves the answer before it whole', async () => {
  const { host, run, answering, runtime } = anIPhone();
  const answers = Promise.all([run(1), run(2), run(3)]);
  await vi.waitUntil(() => answering.length === 1);
  // Run 2 is still waiting. If stopping it reached the runtime, run 1 would end here with 'Half'.
  host.brain.stop(2);
  answering.shift()?.({ text: 'Whole' });
  await vi.waitUntil(() => answering.length === 1);
  host.brain.stop(3);
  // Run 1 ended by itself, run 2 never began and so is empty, and run 3 was stopped while it
  // answered. One load served them all.
  expect((await answers).map(({ content }) => content)).toEqual(['Whole', '', 'Half']);
  expect(runtime.load).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ n_ctx: 4096 }));
});

test('in the background an answer fails, the brain is let go, and the next answer waits for the owner', async () => {
  vi.useFakeTimers();
  const { host, run, answering, runtime } = anIPhone();
  const cutOff = run(1);
  // No time passes, but the promises get their turn, so run 1 is being answered when the pause
  // comes.
  await vi.advanceTimersByTimeAsync(0);
  host.brain.pause();
  await expect(cutOff).rejects.toThrow('went to the background');
  void run(2);
  // Forgets the calls so far, so the 1 below counts only what happens during the ten seconds.
  runtime.releaseAll.mockClear();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([runtime.releaseAll.mock.calls.length, answering.length]).toEqual([1, 0]);
  host.brain.resume();
  await vi.advanceTimersByTimeAsync(0);
  // The second load is for run 2, since the brain was let go in between.
  expect([runtime.load.mock.calls.length, answering.length]).toEqual([2, 1]);
});

test('a brain that is too big is never loaded, and its owner hears which one is used', async () => {
  const { run, status } = anIPhone();
  await expect(run(1, 'qwen3:4b')).rejects.toThrow('needs more memory');
  expect(chooseBrain('qwen3:4b', 'qwen3:1.7b', await status())).toEqual({
    model: 'qwen3:0.6b',
    why: expect.stringMatching(/^The Light brain needs more memory .* Vorls is using Tiny instead\.$/),
  });
});

test('a brain whose file is damaged can be downloaded again, and works if it was only a bad moment', async () => {
  const { run, runtime, status, answering } = anIPhone();
  const isThere = async () => (await status()).installed.some(({ model }) => model === 'qwen3:1.7b');
  runtime.load.mockRejectedValueOnce(new Error('bad magic'));
  await expect(run(1)).rejects.toThrow('Get it again in Settings → Brain.');
  // The runtime still lists the file; it's the noted failure that takes the brain out of the
  // status.
  expect(await isThere()).toBe(false);

  const again = run(2);
  await vi.waitUntil(() => answering.length === 1);
  answering.shift()?.({ text: 'Whole' });
  await again;
  expect(await isThere()).toBe(true);
});

// The faked progress stays at 0 bytes, neither completed nor failed, so only the passing of time
// can end this download.
test("an iPhone's download that never begins is given up", async () => {
  vi.useFakeTimers();
  const { ask, status } = anIPhone();
  await ask({ what: 'models.pull', args: { model: 'qwen3:4b', url: 'https://hub.test/b', file: 'b' } });
  expect((await status()).download).toMatchObject({ done: false });
  await vi.advanceTimersByTimeAsync(21_000);
  expect((await status()).download).toMatchObject({ done: true, error: 'The download stopped. Try again.' });
});

test('key storage that fails for a moment does not get a new key', async () => {
  const { ask, bridge } = anIPhone();
  const key = (legacy: string | null = null) => ask({ what: 'keys.vault', args: { legacy } });
  expect(await key('old')).toBe('old');
  // If this error were taken for a missing key, a new one would be stored over 'old', and the last
  // line would fail.
  vi.spyOn(bridge.secret, 'get').mockRejectedValueOnce(new Error('locked'));
  await expect(key()).rejects.toThrow('locked');
  expect(await key()).toBe('old');
});

test('the two newest copies are kept, and so is one that could not be read', async () => {
  const { appFiles } = new StandInPhone();
  const copies = new SnapshotCopies(appFiles, marksInMemory());
  const save = async (...numbers: number[]) => {
    // Each copy is a single byte, its own number, so `load` can name the copies by it. They're
    // saved one after another, as their age decides which is replaced.
    for (const number of numbers) await copies.save(Uint8Array.of(number), false);
  };
  const load = async () => (await copies.load()).map(([number]) => number);
  await save(1, 2, 3);
  expect(await load()).toEqual([3, 2]);

  // The newest is read first, so copy 3 is the one that fails. It comes back empty, and its first
  // byte is undefined.
  vi.spyOn(appFiles, 'readText').mockRejectedValueOnce(new Error('busy'));
  expect(await load()).toEqual([undefined, 2]);
  // Saving 4 first moves 3 aside under a kept name and takes the free place. Then 5 replaces 2,
  // and 6 replaces 4, which leaves 6, 5 and the kept 3.
  await save(4, 5, 6);
  expect(await load()).toEqual([6, 5, 3]);
});

test('a file that has caught up stays in the lead, though the phone is too full for a copy', async () => {
  const files = { ...new StandInPhone().appFiles };
  const copies = new SnapshotCopies(files, marksInMemory());
  await copies.save(Uint8Array.of(1), true);
  expect(copies.areAhead).toBe(true);

  files.writeText = () => Promise.reject(new Error('No space left.'));
  // The mark is taken away before the write begins, so it's gone although the write fails.
  await expect(copies.save(Uint8Array.of(2), false)).rejects.toThrow('No space left.');
  expect(copies.areAhead).toBe(false);
});
