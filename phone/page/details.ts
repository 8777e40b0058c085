// What an owner sends us when the app gives trouble. Nothing of their chats is in it.

import { APP_VERSION } from '../app-settings.ts';
import type { BrainJournal } from '../brain/journal.ts';
import type { PhoneMemory } from '../brain/memory.ts';
import type { EngineHost } from '../host/engine-host.ts';

/** In GB, where the web view tells. */
export const deviceMemory = (): number | undefined => (navigator as { deviceMemory?: number }).deviceMemory;

/**
 * `boot` writes this mark on the root element; until then the answer is "web".
 */
const platform = () => document.documentElement.dataset.phone ?? 'web';
/**
 * Each block is a list of lines, and blocks are parted by a blank line. An empty block is dropped,
 * so it leaves no gap.
 */
const paragraphs = (...blocks: string[][]) =>
  blocks
    .filter((lines) => lines.length > 0)
    .map((lines) => lines.join('\n'))
    .join('\n\n');

export function phoneDetails(memory: PhoneMemory, journal: BrainJournal): string {
  return paragraphs(
    [`Vorls ${APP_VERSION} · ${platform()}`, navigator.userAgent, `memory=${deviceMemory() ?? '?'}`],
    [memory.describe(), journal.describe()],
  );
}

/**
 * For a start that failed: the engine's log is a paragraph of its own, and the error comes last.
 */
export function startDetails(engine: EngineHost, journal: BrainJournal, error: string): string {
  // Gives "function" where the browser has a private file system and "undefined" where it doesn't,
  // without opening it.
  const storage = typeof navigator.storage?.getDirectory;
  return paragraphs(
    [
      `Vorls ${import.meta.env.REVISION} · ${platform()} · production`,
      navigator.userAgent,
      `secure=${isSecureContext} storage=${storage} memory=${deviceMemory() ?? '?'}`,
    ],
    [journal.describe()],
    engine.log(),
    [error],
  );
}
