// Configurations are handed round with their keys written into them. Those become saved keys before the app is stored.

import type { Vault } from '../foundation/storage/vault.ts';
import { findSensitive } from '../foundation/text/sensitive-data.ts';
import type { ServerSpec } from '../foundation/vocabulary/records.ts';
import { freeName, savedValue, secretNames } from './saved-keys.ts';

/** GITHUB_TOKEN, X-Api-Key, clientSecret and --password hold one; TOKEN_FILE and MAX_TOKENS don't. */
const NAMES_A_KEY =
  /(?:(?:^|[_-])(?:key|pass|pat)|(?:api|access|secret|private)key|token|secret|passw(?:or)?d|authorization|cookie)$/i;

/** An argument such as "--api-key=…" or "Authorization: …". */
const NAMED_ARGUMENT = /^([\w-]+)(=|:(?!\/\/) ?)(.+)$/s;
const OPTION = /^--?[\w-]+$/;
const SCHEME = /^(?:Bearer|Basic|Token) +/i;
const PASSWORD_IN_ADDRESS = /(?<=:\/\/[^\s:/@]{0,256}:)[^\s/@]+(?=@)/;

type SaveKey = (name: string, value: string) => string;

/** The server with a reference to a saved key wherever a key itself stood. */
export function withoutPastedKeys(vault: Vault, vorlId: string, app: string, server: ServerSpec): ServerSpec {
  const save: SaveKey = (name, value) => `\${secret:${saveKey(vault, vorlId, `${app} ${name}`, value)}}`;
  const settings = (texts: Record<string, string>) =>
    Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, withoutKey(name, text, save)]));
  if (server.type === 'http') return { ...server, headers: settings(server.headers) };

  const args = server.args.map((argument, place) => {
    const [, name, sign, text = ''] = NAMED_ARGUMENT.exec(argument) ?? [];
    if (name) return name + sign + withoutKey(name, text, save);
    const before = server.args[place - 1] ?? '';
    return withoutKey(OPTION.test(before) && !OPTION.test(argument) ? before : '', argument, save);
  });
  return { ...server, args, env: settings(server.env) };
}

function withoutKey(name: string, text: string, save: SaveKey): string {
  const key = secretNames([text]).length === 0 && keyIn(name, text);
  if (!key) return text;
  // In "db://admin:admin@admin", only the one before the @ is the password.
  const at = text.lastIndexOf(key, PASSWORD_IN_ADDRESS.exec(text)?.index);
  return text.slice(0, at) + save(name.replace(/^-+/, '') || 'key', key) + text.slice(at + key.length);
}

function keyIn(name: string, text: string): string | undefined {
  const [password] = PASSWORD_IN_ADDRESS.exec(text) ?? [];
  if (password) return password;
  if (NAMES_A_KEY.test(name) && !/^(?:true|false)$/i.test(text)) return text.replace(SCHEME, '');
  return findSensitive(text).find(({ kind }) => kind === 'api_key' || kind === 'private_key')?.match;
}

/** Answers the name that it got. No other key is overwritten, and the same one isn't saved twice. */
function saveKey(vault: Vault, vorlId: string, wanted: string, value: string): string {
  const taken = vault.list(vorlId).map(({ name }) => name);
  const isSaved = (name: string) => savedValue(vault, vorlId, name) === value;
  const name = freeName(wanted, (name) => !taken.includes(name) || isSaved(name));
  return isSaved(name) ? name : vault.put({ vorlId, name, kind: 'token', value }).name;
}
