// What no vorl gets to see, even inside a folder that is shared with it.

import { fileInfo, openFile } from '#platform/files';
import { sniffType } from '../type-sniffing.ts';

/** Each is tried on every name along a path. */
const PRIVATE_NAMES = [
  // Hidden, and the system's own
  /^\./,
  /^(?:appdata|\$recycle\.bin|system volume information|lost\+found|thumbs\.db|desktop\.ini|ntuser\..*)$/i,
  // Keys
  /^id_(?:rsa|dsa|ecdsa|ed25519)/i,
  /\.(?:pem|p8|p12|pfx|ppk|jks|keystore|keychain|keychain-db|gpg|ovpn|env)$/i,
  /^(?:authorized_keys|known_hosts|keychains|wallet\.dat)$/i,
  // Passwords
  /\.(?:kdbx?|1pux|1pif|opvault|psafe3)$/i,
  /(?:^|[ _-])(?:passwords?|(?:pass|kenn)w(?:o|ö|oe)rte?r?|mots? de passe|contraseñas?|senhas?|wachtwoord(?:en)?|(?:recovery|backup) codes?|seed phrase)(?:\.\w+)?$/i,
  /^(?:credentials|secrets)(?:\.(?:json|ya?ml|toml|ini|csv|txt))?$/i,
  // Browsers
  /^(?:user data|login data|web data|local state|logins\.json|key[34]\.db|(?:cookies|places)\.sqlite)(?:-\w+)?$/i,
];

/** Where programs keep their settings and sign-ins, right in the home folder. */
const PRIVATE_AT_HOME = /^(?:library|snap)$/i;

const SYSTEM_FOLDERS = [
  /^\/(?:bin|boot|dev|etc|lib(?:32|64)?|opt|proc|root|run(?!\/media\/)|sbin|snap|sys|tmp|usr|var)(?:\/|$)/,
  /^\/(?:System|Library|Applications|private)(?:\/|$)/,
  /^[a-z]:\\(?:windows|program files[^\\]*|programdata)(?:\\|$)/i,
];

export function isPrivateName(name: string): boolean {
  // Windows opens "key.pem" also as "key.pem::$DATA" and "key.pem.".
  const plain = name.normalize().replace(/::.*$|(?<![. ])[. ]+$/s, '');
  return PRIVATE_NAMES.some((pattern) => pattern.test(name) || pattern.test(plain));
}

export function isPrivateAtHome(name: string): boolean {
  return PRIVATE_AT_HOME.test(name);
}

export function isSystemFolder(path: string): boolean {
  return SYSTEM_FOLDERS.some((pattern) => pattern.test(path));
}

/** Presentations share the ending ".key" with keys, and are zip archives. What can't be opened counts as a key. */
export async function isKeyFile(path: string): Promise<boolean> {
  if (!/\.key$/i.test(path)) return false;
  try {
    if ((await fileInfo(path))?.kind !== 'file') return false;
    const start = await new Response((await openFile(path)).stream(0, 4)).bytes();
    return sniffType(start, '') !== 'application/zip';
  } catch {
    return true;
  }
}

/** A key is one under any name. */
export function holdsKey(text: string): boolean {
  return /-----BEGIN [A-Z ]{0,20}PRIVATE KEY/.test(text);
}

/** The names that lead from a folder to something inside it. */
export function namesBelow(folder: string, path: string): string[] {
  return path.slice(folder.length).split(/[/\\]/).filter(Boolean);
}
