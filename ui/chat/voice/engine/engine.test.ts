/*
 * Runs the voice engine and the hearing of notes on fake workers, a fake browser voice and fake
 * timers. A speech helper posts to a plain object, which puts the message to the test's own models
 * through answerTo and hands the answer back as a worker would. The lists of workers, browser
 * speech and browser voices are shared by the helpers below and made anew before each test. Time
 * moves when a test advances it, so waits of minutes cost nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pause } from '../../../kit/timers.ts';
import { NoteHearing } from '../notes/note-hearing.ts';
import { answerTo, type SpeechModels } from '../worker/answers.ts';
import { VoiceEngine } from './engine.ts';
import { SpeechHelper, type SpeechWorker } from './speech-helper.ts';

let workers: SpeechWorker[];
let saidByBrowser: string[];
let voicesOfBrowser: object[];

beforeEach(() => {
  // Tests empty the list of voices and count the workers, so leftovers would change the next
  // result.
  [workers, saidByBrowser, voicesOfBrowser] = [[], [], [{ lang: 'en-US', name: 'Alex' }]];
  vi.useFakeTimers();
  // An utterance becomes a String object, which the template in speak turns back into plain text
  // for comparing.
  vi.stubGlobal('SpeechSynthesisUtterance', String);
  // It tells neither of a start nor of an end.
  const speak = (text: string) => saidByBrowser.push(`${text}`);
  // The voices are looked up at each call, so a test can take them away while its engine lives.
  vi.stubGlobal('speechSynthesis', { speak, cancel() {}, getVoices: () => voicesOfBrowser });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Each new worker has the next of these models, or the last again. */
const helperWith = (...models: SpeechModels[]) =>
  new SpeechHelper(() => {
    // Models are used up until one is left, which then serves all later workers. A worker keeps
    // its model for life.
    const own = models.length > 1 ? models.shift() : models[0];
    const worker: SpeechWorker = {
      onmessage: null,
      onerror: null,
      terminate: vi.fn(),
      async postMessage(message) {
        const data = await answerTo(message, own ?? {});
        worker.onmessage?.(new MessageEvent('message', { data }));
      },
    };
    // Kept in the order they were made, so that a test can break or inspect a certain one.
    workers.push(worker);
    return worker;
  });
/**
 * Ears and mouth get separate helpers, and so separate workers, though they share the models.
 */
const engineWith = (models: SpeechModels, options = {}) =>
  new VoiceEngine({ ears: helperWith(models), mouth: helperWith(models), ...options });

const silence = { samples: new Float32Array(1), rate: 1 };
const hear = async () => ({ text: '' });

// The columns are the name, the milliseconds a sentence takes to make, the number of browser
// voices and what the browser is expected to say.
test.each([
  ['quick', 500, 1, []],
  ['slow', 5000, 1, ['One.', 'Two.']],
  ['slow, but the only one', 5000, 0, []],
])('a call has one voice: the natural one is %s', async (_, makingMs, voices, expected) => {
  voicesOfBrowser.length = voices;
  const say = vi.fn(() => pause(makingMs).then(() => silence));
  const engine = engineWith({ say, hear });
  await engine.prepareCall(() => {});
  engine.rehearse('');
  // A sentence may fail here without failing the test, which looks at what the browser was given.
  for (const text of ['One.', 'Two.']) void engine.speak(text, '').catch(() => undefined);
  // Long enough for both sentences at 5 seconds each, even one after the other.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(saidByBrowser).toEqual(expected);
  expect(engine.notes.join().includes('slow on this computer')).toBe(expected.length > 0);
});

test('without the model the browser speaks, and without any voice nobody pretends to', async () => {
  const engine = engineWith({ load: () => Promise.reject(new Error('Offline')), hear });
  await engine.prepare(() => {});
  expect(engine.notes).toContain("Using your computer's built-in voice.");
  // The notes follow the voices there are now: the next line expects another one though the engine
  // wasn't called in between.
  voicesOfBrowser.length = 0;
  expect(engine.notes).toContain("Couldn't get the voice ready, so replies can only be read.");
  // The same failed load was no error above, while the browser still had a voice to stand in.
  await expect(engine.prepare(() => {})).rejects.toThrow("Couldn't get the voice ready (Offline)");
});

test('what is hushed is no longer made', async () => {
  const said: string[] = [];
  const say = (text: string) => {
    // Noted when the making starts, so a sentence that is dropped while waiting never shows up.
    said.push(text);
    return pause(1000).then(() => silence);
  };
  const engine = engineWith({ say });
  const speaking = ['One.', 'Two.', 'Three.'].map((text) => engine.speak(text, ''));
  // At 100 ms "One." is still being made, and the other two wait behind it.
  await vi.advanceTimersByTimeAsync(100);
  engine.hush();
  void engine.speak('Four.', '').catch(() => undefined);
  // This brings the clock to 1100 ms, past the end of "One." at 1000, so "Four." has had its turn.
  await vi.advanceTimersByTimeAsync(1000);
  // Hushed sentences have to resolve: one that was rejected or left pending would fail the test
  // here.
  await Promise.all(speaking);
  expect(said).toEqual(['One.', 'Four.']);
});

test('what is not English is shown, not read', async () => {
  const say = vi.fn();
  const engine = engineWith({ say });
  const show = vi.fn();
  await engine.speak('你好！', '', show);
  // The words must still appear on the screen when no sound is made for them.
  expect(show).toHaveBeenCalled();
  expect(say).not.toHaveBeenCalled();
  expect(engine.notes).toContain('Only English can be read aloud on this computer.');
});

test('the browser stands in for a hosted voice that fails, until it is hushed', async () => {
  // The stream fails at its first sound, before anything could be played.
  const stream = vi.fn(
    () => ({ next: () => Promise.reject(new Error('Used up.')) }) as AsyncGenerator<never>,
  );
  const engine = engineWith({}, { stream });
  const speaking = ['**1,5 mg**', 'Two.'].map((text) => engine.speak(text, ''));
  await vi.advanceTimersByTimeAsync(10);
  // The fake browser never reports an end, so "Two." is still waiting and is dropped here.
  engine.hush();
  await Promise.all(speaking);
  // Both voices get the text without its asterisks, but the comma and the unit are rewritten for
  // the browser alone.
  expect(stream).toHaveBeenCalledWith('1,5 mg', '', expect.anything());
  expect(saidByBrowser).toEqual(['1.5 milligrams']);
  expect(engine.notes).toEqual(['The voice service had a problem: Used up.']);
});

test('a worker that dies leaves nobody waiting, and is started anew', async () => {
  // This speech is never finished, so nothing but the worker's death can settle the rendering.
  const engine = engineWith({ say: () => new Promise(() => {}) });
  await Promise.all([engine.prepare(() => {}), engine.prepare(() => {})]);
  const rendering = engine.render('Hello.', '');
  await vi.advanceTimersByTimeAsync(10);
  workers[0]?.onerror?.({ message: '' } as ErrorEvent);
  await expect(rendering).rejects.toThrow('The voice helper stopped.');
  await engine.prepare(() => {});
  // The one that died and its successor: the two simultaneous calls of prepare shared a worker.
  expect(workers).toHaveLength(2);
});

test('a long recording is heard in pieces that end where it is quiet, and the model let go afterwards', async () => {
  // The model answers with the length of its piece in seconds, which makes the cuts readable in
  // the text.
  const client = new NoteHearing(
    helperWith({ hear: async ({ length }) => ({ text: `${length / 16_000}` }) }),
  );
  const recording = new Float32Array(60 * 16_000).fill(0.2);
  // Silences of 0.1 seconds at 22 and 46. The cuts fall in their middle, at 22.05 and 46.05, which
  // leaves pieces of 22.05, 24 and 13.95 seconds.
  for (const second of [22, 46]) recording.fill(0, second * 16_000, second * 16_000 + 1600);
  expect(await client.hear(recording)).toEqual({ text: '22.05 24 13.95', isForeign: false });
  // The worker is kept for 180 seconds after the last hearing, so it is still there at 179.
  await vi.advanceTimersByTimeAsync(179_000);
  expect(workers[0]?.terminate).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(workers[0]?.terminate).toHaveBeenCalled();
  expect(await client.hear(new Float32Array(16_000))).toMatchObject({ text: '1' });
});

test('after its model has failed, a recording is heard by a new one', async () => {
  // The second model is reached only through a second worker, so hearing "Hello." proves that the
  // first was replaced.
  const client = new NoteHearing(
    helperWith(
      { hear: () => Promise.reject(new Error('Out of memory.')) },
      { hear: async () => ({ text: 'Hello.' }) },
    ),
  );
  await expect(client.hear(new Float32Array(1))).rejects.toThrow('Out of memory.');
  expect(await client.hear(new Float32Array(1))).toMatchObject({ text: 'Hello.' });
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
      // Reported after start has returned, as a browser does.
      queueMicrotask(() => this.onstart?.());
    }
    abort() {
      // Cleared before onend, which may start a new recognition at once; the other way round, that
      // one would be wiped out.
      running = undefined;
      this.onend?.();
    }
  }
  vi.stubGlobal('SpeechRecognition', Recognition);
  // Shaped like the browser's event: a list of results, each a list of guesses with a mark for
  // being final. With nothing running, the words reach nobody.
  const say = (transcript: string) =>
    running?.onresult?.({ resultIndex: 0, results: [Object.assign([{ transcript }], { isFinal: true })] });
  const heard: string[] = [];
  const onLost = vi.fn();
  const engine = engineWith({ load: () => Promise.reject(new Error('Offline')) });
  await engine.prepareCall(() => {});
  await engine.listen({
    onHeard(text) {
      heard.push(text);
      return 'owner';
    },
    onLost,
    onForeign() {},
    onTalking() {},
    onLevel() {},
  });
  expect(engine.notes[0]).toContain('may send audio online');

  say('One.');
  engine.hold(true);
  say('The vorl itself.');
  engine.hold(false);
  // Nobody muted the engine, so it has to start listening again, or the next words would be lost.
  running?.abort();
  say('Two, after it ended by itself.');
  engine.mute(true);
  // Muting ends the recognition itself, and its onend must not bring it back.
  expect(running).toBeUndefined();
  engine.mute(false);
  say('Three.');
  expect(heard).toEqual(['One.', 'Two, after it ended by itself.', 'Three.']);

  running?.onerror?.({ error: 'network' });
  expect(running).toBeUndefined();
  // The loss is told with the reason the model failed to load, not with the recognition's own
  // error.
  expect(String(onLost.mock.lastCall)).toContain("Couldn't get hearing ready (Offline)");
});
