import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { installed } from '../../fixtures/installed.ts';
import { type BrowserWindow, callOf, connect, resultOf, startProgram } from './program.ts';

export const firefoxPath = installed(['firefox-esr', 'firefox'], 'the page in Firefox');

const TO_FILE = 'print.printer_Mozilla_Save_to_PDF.print_to_file';

/** What it prints becomes a file, unasked. */
export async function openFirefox(): Promise<BrowserWindow> {
  const profile = await mkdtemp(join(tmpdir(), 'kelvo-firefox-'));
  const printed = join(profile, 'printed.pdf');
  const settings = {
    // While it is led, Firefox tells of every worker, and one that starts another may then wait for good. The speech
    // models start none where there is one processor.
    'dom.maxHardwareConcurrency': 1,
    // Nothing leads out of this computer: what isn't its own would go through a door that is closed.
    'network.proxy.type': 1,
    'network.proxy.ssl': '127.0.0.1',
    'network.proxy.ssl_port': 9,
    'print.always_print_silent': true,
    print_printer: 'Mozilla Save to PDF',
    [TO_FILE]: true,
    [`${TO_FILE}name`]: printed,
  };
  const lines = Object.entries(settings).map(
    (setting) => `user_pref(${JSON.stringify(setting).slice(1, -1)});`,
  );
  await writeFile(join(profile, 'user.js'), lines.join('\n'));

  const args = ['--headless', '--no-remote', '--remote-debugging-port=0', '--profile', profile];
  const firefox = startProgram(firefoxPath ?? '', args);
  const ask = await connect(`${await firefox.says(/BiDi listening on (ws:\S+)/)}/session`);
  await ask('session.new', { capabilities: {} });
  const { context } = (await ask('browsingContext.getTree')).contexts[0];

  return {
    go: (url) => ask('browsingContext.navigate', { context, url, wait: 'interactive' }),
    async run(action, ...values) {
      const expression = callOf(action, values);
      const target = { context };
      const answer = await ask('script.evaluate', { expression, target, awaitPromise: true });
      return resultOf(answer.result?.value, answer.exceptionDetails?.text);
    },
    isPrinting: () => existsSync(printed),
    async [Symbol.asyncDispose]() {
      await firefox.end();
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
