import { execFileSync } from 'node:child_process';
import { mkdtempDisposable, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { Message, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { decodeWav, encodeWav, joinSamples, resample, rms } from '../../ui/chat/voice/audio/samples.ts';
import { installed } from '../fixtures/installed.ts';
import { ACCOUNT_KEY, type StandInCloud, startStandInCloud } from '../stand-ins/cloud.ts';
import { HEARD, serveTinyModels } from '../stand-ins/speech-models.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, button, type KelvoPage, PHONE, startKelvoPage } from './kelvo-page.ts';

/**
 * Without espeak the whole suite is skipped, so spoken runs only where the program was found.
 */
const espeak = installed(['espeak-ng'], 'voice');

function soundOf(wav: Buffer) {
  // A Buffer can be a window onto a larger pool of memory. The copy has a buffer that holds
  // exactly the bytes of the WAV.
  const sound = decodeWav(new Uint8Array(wav).buffer);
  if (!sound) throw new Error('That is no WAV.');
  return sound;
}
const spoken = (text: string) => soundOf(execFileSync(espeak ?? '', ['--stdout', text]));
const bytesOf = async (file: Blob) => Buffer.from(await file.arrayBuffer());

/** Watches the page's microphones and speakers, and how a call says it stands; hums in no time; and lets a vorl pick up at once. */
const WATCH_DEVICES = `{
  const random = Math.random;
  Math.random = () => random() / 10;

  window.tracks = [];
  const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wish) => {
    await window.beforeMicrophone?.();
    const stream = await ask(wish);
    tracks.push(...stream.getTracks());
    return stream;
  };

  const meters = [];
  const connect = AudioNode.prototype.connect;
  AudioNode.prototype.connect = function (to) {
    if (to instanceof AudioDestinationNode) meters.push(connect.call(this, new AnalyserNode(this.context, { fftSize: 32768 })));
    if (to instanceof AudioWorkletNode) window.tap = to;
    return connect.call(this, to);
  };
  window.humFor = (seconds) => {
    const data = Float32Array.from({ length: 2048 }, (_, at) => 0.2 * Math.sin(at / 10));
    for (let at = 0; at < seconds * tap.context.sampleRate; at += data.length) tap.port.onmessage?.({ data });
  };
  window.isHeard = () => meters.some((meter) => {
    const samples = new Float32Array(meter.fftSize);
    meter.getFloatTimeDomainData(samples);
    return samples.some((sample) => sample > 0.1);
  });

  window.statuses = new Set();
  new MutationObserver(() => statuses.add(document.querySelector('.call-status')?.textContent))
    .observe(document, { childList: true, characterData: true, subtree: true });
}`;

describe.skipIf(!chromiumPath || !espeak)('voice', () => {
  let folder: Awaited<ReturnType<typeof mkdtempDisposable>>;
  let cloud: StandInCloud;
  let kelvo: KelvoPage;
  let vorl: Vorl;
  /** What the hosted voice makes of the next recordings in which somebody speaks, and what it was asked to say. */
  let toHear: string[];
  let said: string[];

  beforeAll(async () => {
    folder = await mkdtempDisposable(join(tmpdir(), 'kelvo-voice-'));
    // The owner says this over and over.
    const { samples, rate } = spoken('How are you today?');
    const microphone = join(folder.path, 'owner.wav');
    // Chromium plays this file in a loop. The rate × 1.5 zeros are a second and a half of silence,
    // 33,075 samples at 22,050 a second, so that each sentence has an end that can be noticed.
    await writeFile(
      microphone,
      await bytesOf(encodeWav(joinSamples([samples, new Float32Array(rate * 1.5)]), rate)),
    );

    cloud = await startStandInCloud();
    // A recording too quiet to hold speech gives no words and leaves the queue alone. A louder one
    // uses up one entry, and gives no words either once the queue is empty.
    cloud.hear = (wav) => (rms(soundOf(wav).samples) > 0.01 && toHear.shift()) || '';
    cloud.say = (text) => {
      said.push(text);
      const { samples, rate } = spoken(text);
      // The page gets 16-bit samples at 24,000 a second, whatever rate espeak used. Scaling by
      // 32767 takes the range from -1 to 1 to whole numbers: 0.5 becomes 16383.
      return Buffer.from(Int16Array.from(resample(samples, rate, 24_000), (sample) => sample * 32767).buffer);
    };
    // Comes after the cloud and the recording, since the server needs the environment of the one
    // and the browser the path of the other.
    kelvo = await startKelvoPage(cloud.env, [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${microphone}`,
    ]);
    // The name is what the greeting of a call is checked for.
    await kelvo.server.json('POST', '/api/onboard', { ownerName: 'Sam' });
    await kelvo.server.json('POST', '/api/cloud/restore', { key: ACCOUNT_KEY });
  });
  afterAll(async () => {
    // Taken down in the reverse order: the page and its server still use the cloud, and the
    // browser reads the microphone's file from the folder.
    await kelvo[Symbol.asyncDispose]();
    await cloud[Symbol.asyncDispose]();
    await folder[Symbol.asyncDispose]();
  });
  beforeEach(async () => {
    vorl = await kelvo.server.json('POST', '/api/vorls', { vorlName: 'Pip' });
    // The cloud's two functions look these variables up when they are called, so they work with
    // the new lists at once.
    [toHear, said] = [[], []];
    cloud.isUsedUp = false;
    // Emptied in place, as the helper goes on adding to this same array.
    kelvo.errors.length = 0;
  });

  async function openChat(voice: 'hosted' | 'local' | 'scripted') {
    await kelvo.server.json('PATCH', '/api/settings/cloud', { enabled: false, voice: voice === 'hosted' });
    const page = await kelvo.open(`#/m/${vorl.id}`, { ...PHONE, permissions: ['microphone'] });
    // Wraps getUserMedia and the audio nodes' connect, which affects later calls only. It
    // therefore has to run before a test starts a call or a recording.
    await page.evaluate(WATCH_DEVICES);
    // No reload follows, so the page takes this up when a call begins and not when it starts.
    if (voice === 'scripted') await page.evaluate(() => localStorage.setItem('kelvo.testVoice', '1'));
    return page;
  }
  const press = (page: Page, name: string) => button(page, name).click();
  const ring = (page: Page) => page.getByRole('link', { name: 'Call Pip' }).click();
  // The same words can stand on the page more than once, or hidden. The first visible one counts.
  const shows = (page: Page, text: string | RegExp) =>
    page.getByText(text).filter({ visible: true }).first().waitFor();
  // Speech takes its real time here, so these waits get far more than Vitest's usual second.
  const until = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });
  // A stopped track stays in the list with the state "ended", so the live ones are counted and not
  // the list's length.
  const microphonesOn = (page: Page) =>
    page.evaluate('tracks.filter((track) => track.readyState === "live").length');
  /** Says it on a scripted call as soon as that listens. */
  const say = (page: Page, words: string) =>
    until(() => page.evaluate((text) => window.kelvoCall?.say(text), words)).toBe(true);
  const messages = () => kelvo.server.json<Message[]>('GET', `/api/vorls/${vorl.id}/messages`);
  const calls = async () =>
    (await messages()).filter((message) => message.kind === 'call').map(({ data }) => data.status);

  /** Without `hummed`, it is a second of what the microphone really hears. */
  async function record(page: Page, hummed?: number): Promise<void> {
    // Waiting for the timer makes sure that the recording runs before anything is hummed into it.
    await press(page, 'Record a voice note');
    const timer = page.getByRole('timer');
    await (hummed ? timer : timer.getByText(/^0:0[1-9]/)).waitFor();
    // Hands the recorder blocks of 2048 samples without waiting for time to pass. One second at
    // 48,000 samples a second takes 24 blocks, and two minutes are done just as quickly.
    if (hummed) await page.evaluate(`humFor(${hummed})`);
  }

  test('a call is heard, answered from its first sentence on, interrupted and ended', async () => {
    const page = await openChat('hosted');
    await ring(page);
    await expect.poll(() => page.evaluate('isHeard()')).toBe(true);
    await until(() => said[0]).toMatch(/^(Hey|Hi) Sam/);

    const story =
      'Once there was a very small vorl who lived in a very large teapot at the end of the longest garden in the whole wide world.';
    // This promise keeps the reply unfinished for good, so whatever is spoken of it was spoken
    // before the brain was done.
    const never = new Promise<string>(() => {});
    // The lone "And" begins a sentence that never ends, and must not be said.
    kelvo.brain.replies({ pieces: [`I am well. ${story} And`, never] });
    toHear.push('How are you today?');
    await until(() => said.join(' ')).toContain(story);
    await shows(page, /^Once there was/);
    await expect.poll(() => page.evaluate('isHeard()')).toBe(true);
    // Kept now, because the interruption soon makes a newer request of the same kind.
    const talking = kelvo.brain.requests.findLast(({ kind }) => kind === 'talk');
    expect(talking?.words).toContain('How are you today?');

    kelvo.brain.says('Sorry. It is noon.');
    toHear.push('Stop, what time is it?');
    // Talking over the vorl has to drop the request that is still being answered, not just silence
    // the speaker.
    await talking?.abandoned;
    await shows(page, /^(Sorry|It is noon)/);
    // What follows the story in everything said is exactly the new reply. The unfinished "And" was
    // not spoken.
    expect(said.join(' ').split(story)[1]).toBe(' Sorry. It is noon.');
    expect(await barriers(page)).toEqual([]);

    expect(await microphonesOn(page)).toBe(1);
    await press(page, 'End call');
    await press(page, 'Transcript');
    // Past the first entry, the reply that was cut off has no line of its own.
    expect((await page.getByRole('log').getByRole('listitem').allTextContents()).slice(1)).toEqual([
      'You How are you today?',
      'You Stop, what time is it?',
      'Pip Sorry. It is noon.',
    ]);
    await page.getByRole('link', { name: 'Call back' }).waitFor();
    expect(await microphonesOn(page)).toBe(0);
    // Polled, because the meters hold the last 32,768 samples and need a moment to fill with
    // silence.
    await expect.poll(() => page.evaluate('!isHeard()')).toBe(true);
    expect(kelvo.errors).toEqual([]);
  });

  test("models that can't be fetched are told; once they can, the page's own workers hear and speak", async () => {
    const page = await openChat('local');
    // Three workers each start a runtime of many megabytes.
    page.setDefaultTimeout(90_000);
    // Without the browser's own speech recognition, hearing depends on the models that have to be
    // fetched.
    await page.evaluate('delete window.SpeechRecognition; delete window.webkitSpeechRecognition');
    await ring(page);
    await shows(page, /^Couldn't get hearing ready \(.+\)\. Check your internet connection/);

    // Served only after the failure was shown, so "Try again" is what makes the difference.
    const asked = await serveTinyModels(page.context());
    await press(page, 'Try again');
    await page
      .getByRole('region', { name: 'Call with Pip' })
      .getByText(/^I heard/)
      .waitFor();
    // On a busy machine the browser's voice rightly takes over, which can't be heard here.
    await expect
      .poll(() => page.evaluate('isHeard() || document.body.innerText.includes("slow on this computer")'))
      .toBe(true);
    expect(await page.getByText('built-in voice').count()).toBe(0);
    expect((await messages()).map(({ text }) => text)).toContain(HEARD);
    await press(page, 'End call');

    await record(page, 1);
    // Queued before the note is sent, since the note itself sets the brain to work.
    kelvo.brain.calls('send_voice_note', { text: 'Good morning to you.' });
    await press(page, 'Send voice note');
    // The first play button belongs to the owner's note, the second to the vorl's, so this waits
    // for the reply.
    await page.getByRole('button', { name: 'Play voice note' }).nth(1).waitFor();
    const [note, reply] = (await messages()).filter(({ data }) => data.voiceNote);
    expect(note?.text).toBe(HEARD);
    const { audio, seconds } = (reply as Message).data.voiceNote as { audio: string; seconds: number };
    const { samples } = soundOf(
      await bytesOf(await (await fetch(`${kelvo.server.url}/api/attachments/${audio}`)).blob()),
    );
    // The reply's file must hold sound and not silence, and its length must match the stated
    // seconds to within half a second.
    expect(rms(samples)).toBeGreaterThan(0.05);
    expect(samples.length / 16_000).toBeCloseTo(seconds, 0);
    // Of everything asked for at the models' address, nothing but settings and weights may turn
    // up, so no code was fetched there.
    expect(asked.filter((url) => !/\.(json|onnx)$/.test(url))).toEqual([]);
  });

  test('a microphone that is refused, missing or granted too late starts no call and stays off', async () => {
    const page = await openChat('hosted');
    // The wrapped getUserMedia awaits this function first, so its error looks like the browser's
    // own. Without void, the expression would be a function, which Playwright would call on the
    // spot.
    const failWith = (name: string) =>
      page.evaluate(`void (window.beforeMicrophone = () => { throw new DOMException('', '${name}') })`);
    await failWith('NotAllowedError');
    await press(page, 'Record a voice note');
    await shows(page, "Vorls can't use your microphone.");
    await ring(page);
    await shows(page, 'Pip needs your microphone for calls.');
    for (const name of ['NotFoundError', 'OverconstrainedError']) {
      await failWith(name);
      await press(page, 'Try again');
      await shows(page, 'No microphone found.');
    }

    // Now the request hangs until the test calls grant, like a permission prompt that is left
    // open.
    await page.evaluate(
      'void (window.beforeMicrophone = () => new Promise((resolve) => (window.grant = resolve)))',
    );
    await press(page, 'Try again');
    // The call may be ended only after the page has asked for the microphone, or nothing would be
    // granted late.
    await expect.poll(() => page.evaluate('"grant" in window')).toBe(true);
    await press(page, 'End call');
    await shows(page, 'Say hi to Pip');
    await page.evaluate('grant()');
    // The refused attempts threw before a track was noted, so the first track is the one granted
    // late. The page has to stop it itself.
    await expect.poll(() => page.evaluate('tracks[0]?.readyState === "ended"')).toBe(true);
    expect(await calls()).toEqual([]);
  });

  test('a call outlives lost words and a slow brain, and ends with a goodbye or with the page', async () => {
    const page = await openChat('scripted');
    await ring(page);
    await shows(page, /^Listening$/);
    // Fails the next such request and then steps aside, so the words are lost but the call can go
    // on.
    await page.route('**/messages', (route) => route.abort(), { times: 1 });
    await say(page, 'Can you hear me?');
    await shows(page, "Couldn't reach Kelvo.");

    // Holds the answer back until release, which leaves time for the filler words that bridge a
    // slow brain.
    const held = kelvo.brain.holds();
    await say(page, 'Okay, goodbye!');
    await shows(page, /^(Hmm|Let me think|Right|Okay)\.$/);
    held.release('Goodbye, Sam!');
    await shows(page, /sec · Pip hung up/);
    // The status may be gone before a test could look, so it is sought among those that the
    // observer collected.
    expect(await page.evaluate('[...statuses]')).toContain('Hanging up…');
    expect(await page.evaluate(() => window.kelvoCall?.spoken.at(-1))).toBe('Goodbye, Sam!');

    await ring(page);
    await page.getByRole('timer').waitFor();
    // Leaving the page without hanging up must end the call on the server too, which makes two
    // ended calls.
    await page.goto('about:blank');
    await until(calls).toEqual(['ended', 'ended']);

    // The address alone makes no call.
    await page.goBack();
    await button(page, 'Call Pip').waitFor();
    expect(await calls()).toHaveLength(2);
    await press(page, 'Call Pip');
    await page.getByRole('timer').waitFor();
  });

  test('the core learns which reply the owner talked over', async () => {
    const page = await openChat('scripted');
    await ring(page);
    await shows(page, /^Listening$/);
    // The greeting gets time to be spoken, so the first question doesn't talk over it.
    await page.waitForTimeout(1500);
    // Nine repeats bring this to more than 300 characters, so it is still being spoken when the
    // next words come.
    const story = `Once there was a vorl. ${'It lived in a very large teapot. '.repeat(9)}Shall I go on?`;
    for (const [reply, words] of [
      ['I am well.', 'How are you today?'],
      [story, 'Tell me a story.'],
      ['It is noon.', 'Stop, what time is it?'],
    ] as const) {
      kelvo.brain.says(reply);
      await say(page, words);
      await until(async () => (await messages()).map(({ text }) => text)).toContain(reply);
      // The story gets no pause: the loop goes straight on, and the next question falls into it.
      // The other replies are heard out.
      if (reply === story) continue;
      await shows(page, /^Listening$/);
      // To say something takes a moment.
      await page.waitForTimeout(1500);
    }
    expect((await messages()).flatMap(({ text, data }) => (data.talkedOver ? text : []))).toEqual([story]);
  });

  test('what a project asks during a call is said and can be answered there', async () => {
    const page = await openChat('scripted');
    await ring(page);
    await shows(page, /^Listening$/);
    const questions = [{ question: 'What matters more?', options: ['The price', 'The colour'] }];
    kelvo.brain.calls('start_task', { title: 'Find a bike', goal: 'Find a bike' });
    // A request gets the question only if it may use ask_owner, and only once, as shift empties
    // the list. Otherwise undefined leaves the answer to the brain's other replies.
    kelvo.brain.answers(({ tools }) => {
      const input = tools.includes('ask_owner') && questions.shift();
      return input ? { toolCalls: [{ name: 'ask_owner', input }] } : undefined;
    });
    await say(page, 'Find me a bike.');
    await until(() => page.evaluate(() => window.kelvoCall?.spoken)).toContain('What matters more?');
    // The question was spoken, but it can be answered by pressing its option, which then goes
    // away.
    await press(page, 'The price');
    await button(page, 'The price').waitFor({ state: 'detached' });
  });

  test('a voice note is kept through a failure, understood, played, and its reply read aloud', async () => {
    const page = await openChat('hosted');
    cloud.isUsedUp = true;
    await record(page);
    await press(page, 'Send voice note');
    await shows(page, /^Couldn't turn that into words\..* Your recording is still here\.$/);
    // The recording is kept for another try, but the microphone must not stay on for it.
    expect(await microphonesOn(page)).toBe(0);

    cloud.isUsedUp = false;
    // One entry serves both tries that follow. The second finds the queue empty, so the words must
    // have been kept from the first, and just the sending is repeated.
    toHear.push('How are you today?');
    await page.route('**/messages', (route) => route.abort(), { times: 1 });
    await press(page, 'Try again');
    await shows(page, "Couldn't send it. Couldn't reach Kelvo.");
    kelvo.brain.says(
      'I am **well**. And how has the long, long day been treating you and all of yours so far?',
    );
    await press(page, 'Try again');

    await press(page, 'Listen to this reply');
    await expect.poll(() => page.evaluate('isHeard()')).toBe(true);
    // The asterisks are not read out, and the first sentence is spoken as a piece of its own.
    expect(said).toContain('I am well.');
    expect(kelvo.brain.requests.findLast(({ kind }) => kind === 'talk')?.words).toContain(
      'How are you today?',
    );
    await press(page, 'Stop reading this out loud');

    await press(page, 'Play voice note');
    await expect
      .poll(() => page.evaluate('document.querySelector("[role=slider]").ariaValueNow > 0'))
      .toBe(true);
    await press(page, 'Transcript');
    await page.getByRole('log').getByText('How are you today?').waitFor();
    expect(await barriers(page)).toEqual([]);

    // 130 seconds are more than a note may have, so the recording has to stop by itself and keep
    // 120 of them.
    await record(page, 130);
    await shows(page, "That's the two minutes a voice note can be.");
    expect(await microphonesOn(page)).toBe(0);
    toHear.push('A long hum.');
    await press(page, 'Send voice note');
    // The first two messages are the earlier note and its reply, so this one is at index 2.
    await until(async () => (await messages())[2]).toMatchObject({
      text: 'A long hum.',
      data: { voiceNote: { seconds: 120 } },
    });

    await page.goto(`${page.url()}/settings`);
    await press(page, "Hear Pip's voice");
    await until(() => said.at(-1)).toBe("Hi! I'm Pip. This is how I sound when you call me.");
  });

  test('a spoken reply is recorded once, also with two windows open', async () => {
    const pages = await Promise.all([openChat('scripted'), openChat('scripted')]);
    let recordings = 0;
    for (const page of pages) {
      // Counts requests whose address ends in /voice, as true becomes 1. Both windows are watched
      // before the reply is made.
      page.on('request', (request) => (recordings += Number(request.url().endsWith('/voice'))));
      await shows(page, 'Say hi to Pip');
    }
    kelvo.brain.calls('send_voice_note', { text: 'Good morning to you.' });
    // Sent over the API and so by neither window, which gives both the same reason to record the
    // reply.
    await kelvo.server.json('POST', `/api/vorls/${vorl.id}/messages`, { text: 'Let me hear you' });
    // Both must offer the recording before the count is read, or the second window might still be
    // about to make its own.
    for (const page of pages) await page.getByRole('button', { name: 'Play voice note' }).waitFor();
    expect(recordings).toBe(1);
  });
});
