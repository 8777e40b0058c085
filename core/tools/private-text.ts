// Keeps the owner's folders and secrets out of what a brain reads and what an approval card shows.

import { homeFolder, temporaryFolder } from '#platform/system';
import { vorlFolder } from '../foundation/paths.ts';
import { redactSecrets } from '../foundation/text/sensitive-data.ts';
import { escapeRegExp } from '../foundation/text/text.ts';
import { hiddenNote } from '../foundation/vocabulary/cards/mail-preview.ts';
import type { CallContext } from './context.ts';

/** Shorter paths would be found in harmless text. */
const SHORTEST_PATH = 4;

export interface PrivatePath {
  path: string;
  label: string;
}

/** The longest first, so that a folder is named before the one it lies in. */
export function privatePaths({ config }: Pick<CallContext, 'config'>, vorlId: string): PrivatePath[] {
  const paths: PrivatePath[] = [
    { path: `${vorlFolder(config.dataDir, vorlId)}/workspace`, label: 'workspace' },
    { path: config.dataDir, label: "(Kelvo's data folder)" },
    { path: homeFolder() ?? '', label: '~' },
    { path: temporaryFolder() ?? '', label: '(a temporary folder)' },
  ];
  return paths
    .filter(({ path }) => path.length >= SHORTEST_PATH)
    .flatMap(({ path, label }) => spellings(path).map((spelling) => ({ path: spelling, label })))
    .sort((a, b) => b.path.length - a.path.length);
}

/** On Windows one path is written with both kinds of slashes. */
function spellings(path: string): string[] {
  return path.includes('\\') ? [path.replaceAll('/', '\\'), path.replaceAll('\\', '/')] : [path];
}

export function maskPaths(text: string, paths: PrivatePath[]): string {
  return paths.reduce((masked, { path, label }) => {
    const whole = new RegExp(`(?<![\\w.~:/-])${escapeRegExp(path)}(?=$|[\\\\/\\s'"\`),;:\\]])`, 'g');
    return masked.replace(whole, () => label);
  }, text);
}

/**
 * A card's details without saved secrets, and a line that says so. All else stands there as it is, numbers and keys too: whom
 * the money goes to is what the owner has to read.
 */
export function redactDetails(text: string, savedSecrets: string[], verb: 'sent' | 'used' = 'sent'): string {
  const redacted = redactSecrets(text, savedSecrets);
  if (redacted === text) return text;
  return redacted + hiddenNote(verb);
}
