import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The browser that the page tests drive; where there is none, they are skipped: `describe.skipIf(!chromiumPath)`. */
export const chromiumPath = process.env.KELVO_BROWSER_PATH || findOnPath();

if (!chromiumPath) {
  const what =
    'No Chromium found, so the page cannot be tested. Install it, or name it in KELVO_BROWSER_PATH.';
  if (process.env.CI === 'true') throw new Error(what);
  console.warn(what);
}

export function launchChromium(): Promise<Browser> {
  return chromium.launch({
    executablePath: chromiumPath,
    args: [
      '--disable-gpu',
      // Nothing leads out of this computer.
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost',
      // Each window would load two pages for its address bar, which cost more than ours.
      '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
    ],
  });
}

function findOnPath() {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.flatMap((folder) => NAMES.map((name) => join(folder, name))).find(isProgram);
}

function isProgram(path: string) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
