// Whether a shell command names places outside the vorl's workspace.

import { escapeRegExp } from '../../foundation/text/text.ts';
import type { ShellCommand } from './shell-script.ts';

/** Path-like forms that leave the workspace; most count only where a path can begin. */
const OUTSIDE_PATHS = [
  /(?<=^|[\s"'=:(<>|;&/\\])\.\.(?=$|[\s"')<>|;&/\\])/,
  /(?<=^|[\s"'=:(<>|;&])\/(?!dev\/(?:null|stdin|stdout|stderr|zero|urandom)(?![\w./-]))[a-z._$%-]/i,
  /(?<=^|[\s"'=:(<>|;&])~(?=$|[\s/\\a-z_])/i,
  /(?<=^|[\s"'=:(<>|;&])[a-z]:\//i,
  /file:\/\//i,
  /\$\{?(?:USERPROFILE|APPDATA|LOCALAPPDATA|HOMEDRIVE|HOMEPATH|SYSTEMROOT|XDG_)/i,
  /%(?:USERPROFILE|APPDATA|LOCALAPPDATA|SYSTEMROOT|HOMEPATH)%/i,
];
/** Looked for in the script itself: read as a shell reads it, it has lost the backslashes. */
const WINDOWS_PATHS = /(?<=^|[\s"'=:(<>|;&/\\])\.\.\\|(?<=^|[\s"'=:(<>|;&])(?:[a-z]:\\|\\\\[\w.-])/i;
const STANDARD_DEVICE = /^\/dev\/(?:null|stdin|stdout|stderr|zero|urandom)$/;

/** Paths below the workspace's folder read as paths from ".", under its name in a container too. */
export function withRelativePaths(command: string, root: string): string {
  const roots = [root, '/workspace'].filter((folder) => folder.length > 1).map(escapeRegExp);
  const whole = new RegExp(`(?<=^|[\\s"'=:(<>|;&])(?:${roots.join('|')})(?=$|[\\s/"')<>|;&])`, 'g');
  return command.replace(whole, '.');
}

export function reachesOutside({ words, files, input }: ShellCommand): boolean {
  const withoutClosingTags = input.replace(/<\/[a-z][\w-]*>/gi, '');
  return [...words, ...files].some(leadsOutside) || namesOutside(withoutClosingTags);
}

/** Looks at a word as the program gets it, and at what follows "--option=", "-o" or a brace in it. */
function leadsOutside(word: string): boolean {
  const paths = [word, word.slice(word.indexOf('=') + 1)];
  if (paths.some((path) => path.startsWith('/') && !STANDARD_DEVICE.test(path))) return true;

  const attached = word.replace(/^-[a-z](?=[/.~])/i, '');
  const inBraces = word.includes('{') ? word.split(/[{,}]|[-+=](?=[/.~])/) : [];
  return [...paths, attached, ...inBraces].some(namesOutside);
}

function namesOutside(text: string): boolean {
  return OUTSIDE_PATHS.some((pattern) => pattern.test(text));
}

export function hasWindowsPath(script: string): boolean {
  return WINDOWS_PATHS.test(script);
}
