import { execFileSync } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import { installed } from '../../fixtures/installed.ts';
import { localServer } from '../../fixtures/local-server.ts';
import { type BrowserWindow, callOf, connect, resultOf, startProgram } from './program.ts';

const TRIPLETS: Partial<Record<NodeJS.Architecture, string>> = {
  x64: 'x86_64-linux-gnu',
  arm64: 'aarch64-linux-gnu',
};
const FOLDER = `/usr/lib/${TRIPLETS[process.arch]}/webkit2gtk-4.1`;
const SAFARI = "the page in Safari's engine";

/** The small browser that comes with WebKitGTK; it needs a screen. */
const browserPath = installed(['MiniBrowser'], SAFARI, FOLDER);
const screenPath = installed(['Xvfb'], SAFARI);
const lookPath = installed(['xwininfo'], SAFARI);
export const hasWebKit = Boolean(browserPath && screenPath && lookPath);

/** Led by its inspector: in a window that WebKitWebDriver opens, `print()` does nothing. */
export async function openWebKit(): Promise<BrowserWindow> {
  const screen = startProgram(screenPath ?? '', [
    ...['-displayfd', '2', '-screen', '0', '1024x768x24', '-nolisten', 'tcp'],
  ]);
  const display = `:${await screen.says(/^\d+$/m)}`;
  const { port, close } = await localServer(() => {});
  await close();
  const inspector = `127.0.0.1:${port}`;
  const browser = startProgram(
    browserPath ?? '',
    [
      ...['--private', '--full-screen', '--enable-developer-extras=true'],
      // Nothing leads out of this computer: what isn't its own would go through a door that is closed.
      ...['--proxy=http://127.0.0.1:9', '--ignore-host=localhost', 'about:blank'],
    ],
    { DISPLAY: display, WEBKIT_INSPECTOR_HTTP_SERVER: inspector },
  );
  const ask = await connectInspector(inspector);

  const run: BrowserWindow['run'] = async (action, ...values) => {
    const expression = callOf(action, values);
    const { result: promise } = await ask('Runtime.evaluate', { expression, emulateUserGesture: true });
    const answer = { promiseObjectId: promise.objectId, returnByValue: true };
    const { result, wasThrown } = await ask('Runtime.awaitPromise', answer);
    return resultOf(result.value, wasThrown && result.description);
  };
  return {
    run,
    async go(url) {
      await ask('Runtime.evaluate', { expression: `location.assign(${JSON.stringify(url)})` });
      // The page that is left may no longer answer.
      const isThere = () => run((wanted) => location.href === wanted, url).catch(() => false);
      while (!(await Promise.race([isThere(), pause(500)]))) await pause(20);
    },
    /** The window for it is open. Until that is closed, the page stands still. */
    isPrinting: () =>
      execFileSync(lookPath ?? '', ['-display', display, '-root', '-tree']).includes('"Print"'),
    async [Symbol.asyncDispose]() {
      await browser.end();
      await screen.end();
    },
  };
}

async function connectInspector(address: string) {
  let path: string | undefined;
  while (!path) {
    await pause(50);
    const list = await fetch(`http://${address}`).then(
      (answer) => answer.text(),
      () => '',
    );
    path = /socket[\w/]+/.exec(list)?.[0];
  }

  // The page has a process of its own, and another one after it went elsewhere.
  let targetId: string | undefined;
  const ask = await connect(`ws://${address}/${path}`, {
    pack: (command) => ({
      id: command.id,
      method: 'Target.sendMessageToTarget',
      params: { targetId, message: JSON.stringify(command) },
    }),
    unpack({ method, params }) {
      if (method === 'Target.targetCreated') targetId ??= params.targetInfo.targetId;
      if (method === 'Target.didCommitProvisionalTarget') targetId = params.newTargetId;
      return method === 'Target.dispatchMessageFromTarget' ? JSON.parse(params.message) : {};
    },
  });
  while (!targetId) await pause(10);
  return ask;
}
