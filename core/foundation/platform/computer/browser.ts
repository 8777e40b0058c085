import { accessSync, constants, globSync, statSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { BrowserContext, BrowserType } from 'playwright-core';
import { errorMessage } from '../../text/text.ts';

export type LaunchOptions = Parameters<BrowserType['launchPersistentContext']>[1];

const PROGRAM_NAMES = [
  'google-chrome',
  'google-chrome-stable',
  'chromium',
  'chromium-browser',
  'microsoft-edge',
  'brave-browser',
];
const MAC_APPS = ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser'];
const WINDOWS_PROGRAMS = [
  'Google/Chrome/Application/chrome.exe',
  'Chromium/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
  'BraveSoftware/Brave-Browser/Application/brave.exe',
];

const NO_SANDBOX =
  "The browser can't start, because this computer doesn't let it make its sandbox. With KELVO_BROWSER_SANDBOX=off, Kelvo " +
  'starts it without one; a hostile page could then do more harm.';

/** The browser that was asked for, else one of Chromium's family where such are installed. It isn't started. */
export function findBrowser(wanted: string | null): string | null {
  return (wanted ? [wanted] : [...usualPlaces(), ...downloadedBrowsers()]).find(isProgram) ?? null;
}

function usualPlaces(): string[] {
  const { PATH = '', PROGRAMFILES, 'PROGRAMFILES(X86)': olderPrograms, LOCALAPPDATA } = process.env;
  if (process.platform === 'win32') {
    const folders = [PROGRAMFILES, olderPrograms, LOCALAPPDATA].filter((folder) => folder !== undefined);
    return WINDOWS_PROGRAMS.flatMap((program) => folders.map((folder) => join(folder, program)));
  }
  if (process.platform === 'darwin') {
    const folders = ['/Applications', join(homedir(), 'Applications')];
    return MAC_APPS.flatMap((app) => folders.map((folder) => join(folder, `${app}.app/Contents/MacOS`, app)));
  }
  const folders = PATH.split(delimiter).filter(Boolean);
  return PROGRAM_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
}

/** What `playwright-core install` brought. The library would tell, but takes long to load. */
function downloadedBrowsers(): string[] {
  const { PLAYWRIGHT_BROWSERS_PATH, LOCALAPPDATA } = process.env;
  const cache = LOCALAPPDATA ?? join(homedir(), process.platform === 'darwin' ? 'Library/Caches' : '.cache');
  const folder = PLAYWRIGHT_BROWSERS_PATH || join(cache, 'ms-playwright');
  const programs = 'chromium-*/chrome-*/{chrome,chrome.exe,*.app/Contents/MacOS/*}';
  return globSync(programs, { cwd: folder })
    .sort()
    .reverse()
    .map((program) => join(folder, program));
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** Whether a window could be shown here. */
export function hasScreen(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/**
 * Finds the element that a script answers with. It runs beside the page's own scripts, which can't hear it, but for the marks that
 * the library leaves on what it finds.
 */
const UNHEARD = `(() => {
  const kept = new Map();
  const { dispatchEvent } = EventTarget.prototype;
  EventTarget.prototype.dispatchEvent = function (event) {
    return event.type.startsWith('__playwright') || dispatchEvent.call(this, event);
  };
  return { queryAll: (root, script) => [(0, eval)('(root, kept) => ' + decodeURIComponent(script))(root, kept)] };
})()`;
let isReady: Promise<void> | undefined;

/** Starts a browser on a profile folder, which only this user may read: it holds sign-ins. */
export async function launchBrowser(profile: string, options: LaunchOptions): Promise<BrowserContext> {
  await mkdir(join(profile, '..'), { recursive: true });
  await mkdir(profile, { recursive: true, mode: 0o700 });
  const { chromium, selectors } = await import('playwright-core');
  isReady ??= selectors.register('unheard', { content: UNHEARD }, { contentScript: true });
  await isReady;
  try {
    return await chromium.launchPersistentContext(profile, {
      ...options,
      // Kelvo closes its browsers itself, once their sign-ins are saved.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    });
  } catch (error) {
    const lacksSandbox = /sandboxing failed|No usable sandbox/.test(errorMessage(error));
    throw lacksSandbox ? new Error(NO_SANDBOX, { cause: error }) : error;
  }
}
