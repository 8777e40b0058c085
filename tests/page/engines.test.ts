import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import type { StateView } from '../../api/views.ts';
import { newId } from '../../core/foundation/identifiers.ts';
import { openStore } from '../../core/foundation/storage/store.ts';
import { bundle } from '../../scripts/bundle.ts';
import { startServer, type TestServer } from '../server.ts';
import { startStandInBrain } from '../stand-ins/brain.ts';
import { HEARD, hearingFiles } from '../stand-ins/speech-models.ts';
import { firefoxPath, openFirefox } from './engines/firefox.ts';
import type { BrowserWindow } from './engines/program.ts';
import { hasWebKit, openWebKit } from './engines/webkit.ts';

describe.each([
  { name: 'Firefox', open: openFirefox, isInstalled: firefoxPath !== undefined },
  { name: 'WebKit', open: openWebKit, isInstalled: hasWebKit },
])('in $name', ({ open, isInstalled }) => {
  test.skipIf(!isInstalled)(
    'an owner meets a vorl, talks with it, calls it, reads back and prints its work',
    async () => {
      await bundle('page', { quiet: true });
      // Closed in reverse at the end: page, then server, then brain, so none loses what it still
      // leans on.
      await using brain = await startStandInBrain();
      await using server = await startServer(brain.env);
      await using page = await open();
      const { sees, press, write } = handsOn(page);

      await page.go(`${server.url}/`);
      await press('Get started');
      await write('Your name', 'Sam');
      await press('Continue');
      await write('Vorl name', 'Pip');
      // Each step has a button called `Continue`, so the text of the next step must be seen before
      // pressing again; otherwise one step could take two clicks.
      for (const next of ['What can Pip', 'How should Pip', 'Pip is ready']) {
        await press('Continue');
        await sees(next);
      }
      await press('Say hi to Pip');
      brain.says('A warm coat.');
      await write('Message Pip', 'What shall I pack?');
      await press('Send');
      await sees('A warm coat.');

      // Done after the page has loaded and before recording, as the replaced microphone lives in
      // this document and is gone with the next load.
      await page.run(prepareVoice, hearingFiles());
      await press('Record a voice note');
      await until(() => page.run(() => window.hum()));
      brain.says('Good morning, Sam.');
      await press('Send voice note');
      await sees('Good morning, Sam.');
      expect(brain.requests.at(-1)?.words).toContain(HEARD);

      await page.run(() => localStorage.setItem('kelvo.testVoice', '1'));
      brain.says('Two pairs, at least.');
      await press('Call Pip');
      await until(() => page.run(() => window.kelvoCall?.say('And how many socks?') ?? false));
      await until(() => page.run(() => window.kelvoCall?.spoken.join().includes('Two pairs') ?? false));
      await press('End call');

      const { vorls } = await server.json<StateView>('GET', '/api/state');
      const vorlId = vorls[0]?.id ?? '';
      const documentId = fillShelves(server, vorlId);
      // A change after the `#` alone loads nothing anew. The added query does, so that the page
      // reads the messages just put into the database.
      await page.go(`${server.url}/?again#/m/${vorlId}`);
      await sees('A warm coat.');
      await until(() => page.run(() => document.querySelector('.earlier-messages') !== null));
      const line = await page.run(scrollToTop);
      // Up to 5 pixels counts as standing still. `topOf` looks for the line by its text, as its
      // index changes once earlier messages come in above it.
      const hasMoved = async () => Math.abs((await page.run(topOf, line.text)) - line.top) > 5;
      await sees('Number 0.');
      await expect.poll(hasMoved).toBe(false);
      await press('Details');
      await press('Chat');
      await expect.poll(hasMoved).toBe(false);

      await page.go(`${server.url}/?again#/m/${vorlId}/documents/${documentId}`);
      // In WebKit a page that prints answers nobody.
      press('Save as PDF').catch(() => undefined);
      await until(async () => page.isPrinting());
    },
  );
});

/** What an owner does. Each waits until it can be done. */
function handsOn(page: BrowserWindow) {
  const sees = (text: string) =>
    until(() => page.run((wanted) => document.body.textContent.includes(wanted), text));

  const press = (name: string) =>
    until(() =>
      page.run((wanted) => {
        // A disabled button isn't found, so the press waits until it can be used. The name need
        // only be a part of the label, and the first match in the document wins.
        const named = [...document.querySelectorAll<HTMLElement>('button:not(:disabled), a')];
        const found = named.find((each) => (each.ariaLabel ?? each.textContent).includes(wanted));
        // It may take the answer with it.
        setTimeout(() => found?.click());
        // True ends the polling, so the button is clicked once, even though the click itself comes
        // later.
        return found !== undefined;
      }, name),
    );

  const write = (label: string, text: string) =>
    until(() =>
      page.run(
        (wanted, words) => {
          const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')];
          const field = fields.find((each) =>
            [each.ariaLabel, each.labels?.[0]?.textContent].some((name) => name?.includes(wanted)),
          );
          // React hears only of what is set as by the browser itself.
          const ownWay = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field ?? {}), 'value');
          // With no field yet, `{}` has no such setter: nothing is written, the next line answers
          // false and the poll tries again.
          ownWay?.set?.call(field, words);
          return field?.dispatchEvent(new Event('input', { bubbles: true })) ?? false;
        },
        label,
        text,
      ),
    );

  return { sees, press, write };
}

/** Of the chat, as far as it is loaded. Answers a line that is read there. */
function scrollToTop() {
  document.querySelector('.message-list')?.scrollTo(0, 0);
  const bubble = document.querySelectorAll('.bubble')[3];
  return { text: bubble?.textContent ?? '', top: bubble?.getBoundingClientRect().top ?? 0 };
}

function topOf(text: string) {
  const bubbles = [...document.querySelectorAll('.bubble')];
  return bubbles.find(({ textContent }) => textContent === text)?.getBoundingClientRect().top ?? 0;
}

declare global {
  interface Window {
    /** Hums for a second into the microphone. Answers whether that is on. */
    hum(): boolean;
  }
}

/** Runs in the page: puts the hearing model into its cache, and a microphone where the computer has none. */
async function prepareVoice(files: Record<string, string>): Promise<void> {
  // Transformers.js looks in the cache of this name before it turns to the network, so the files
  // must lie under the addresses it asks for.
  const cache = await caches.open('transformers-cache');
  for (const [address, file] of Object.entries(files))
    await cache.put(address, new Response(Uint8Array.from(atob(file), (byte) => byte.charCodeAt(0))));

  MediaDevices.prototype.getUserMedia = async () =>
    new MediaStreamAudioDestinationNode(new AudioContext()).stream;
  let tap: AudioWorkletNode | undefined;
  const { connect } = AudioNode.prototype;
  // Whatever connects to a worklet node makes that node known to `hum`; the connection itself is
  // made as before.
  AudioNode.prototype.connect = function (...to: unknown[]) {
    if (to[0] instanceof AudioWorkletNode) tap = to[0];
    return Reflect.apply(connect, this, to);
  };
  window.hum = () => {
    const data = Float32Array.from({ length: 2048 }, (_, at) => 0.2 * Math.sin(at / 10));
    // Handed straight to the page's listener, as if the worklet had sent them. 24 frames of 2048
    // samples are 49,152, about a second at 48,000 a second.
    for (let frame = 0; frame < 24; frame++) tap?.port.onmessage?.(new MessageEvent('message', { data }));
    return tap !== undefined;
  };
}

const until = (isSo: () => Promise<boolean>) => expect.poll(isSo).toBe(true);

/** Gives the vorl a document, whose id it answers, and the chat a long past. */
function fillShelves({ dataDir }: TestServer, vorlId: string): string {
  const id = newId('doc');
  const now = new Date().toISOString();
  const store = openStore(join(dataDir, 'kelvo.db'));
  store.transaction(() => {
    // A millisecond apart, so their order is fixed by time.
    for (let number = 0; number < 300; number++) {
      store.insertMessage({
        ...{ id: newId('msg'), vorlId, taskId: null, role: 'vorl', kind: 'text', channel: 'web', data: {} },
        ...{ text: `Number ${number}.`, createdAt: new Date(Date.UTC(2026, 0, 1) + number).toISOString() },
      });
    }
  });
  store.saveDocument({
    ...{ id, vorlId, taskId: null, title: 'Packing list', summary: '', body: '- Socks', sources: [] },
    createdAt: now,
    updatedAt: now,
  });
  store.close();
  return id;
}
