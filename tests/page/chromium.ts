import { type Browser, type BrowserContext, type BrowserContextOptions, chromium } from 'playwright-core';
import { installed } from '../fixtures/installed.ts';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The browser that the page tests drive; where there is none, they are skipped: `describe.skipIf(!chromiumPath)`. */
export const chromiumPath = process.env.KELVO_BROWSER_PATH || installed(NAMES, 'the page');

const ARGS = [
  '--disable-gpu',
  // Nothing leads out of this computer.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost',
  // Each window would load two pages for its address bar, which cost more than ours.
  '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
];

export function launchChromium(moreArgs: string[] = []): Promise<Browser> {
  return chromium.launch({ executablePath: chromiumPath, args: [...ARGS, ...moreArgs] });
}

/** With a profile on the disk, until it is closed. In a private window, each read and write of a file asks another process. */
export function launchChromiumWithProfile(windows: BrowserContextOptions): Promise<BrowserContext> {
  return chromium.launchPersistentContext('', { executablePath: chromiumPath, args: ARGS, ...windows });
}
