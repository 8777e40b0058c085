// An app's record holds the names of saved keys; their values are filled in only when it connects.

import { INTERNAL_PREFIX, type Vault } from '../foundation/storage/vault.ts';
import type { ServerSpec } from '../foundation/vocabulary/records.ts';

/** `${Name}` or `${secret:Name}`, with a fallback after ":-". */
const SECRET_PLACEHOLDER = /\$\{(?:secret:)?([^}:]{1,256})(?::-([^}]{0,4096}))?\}/g;

/** The saved keys that the texts refer to, each once. */
export function secretNames(texts: string[]): string[] {
  const found = texts.flatMap((text) => [...text.matchAll(SECRET_PLACEHOLDER)]);
  return [...new Set(found.map(([, name = '']) => name.trim()))];
}

export const keyList = (names: string[]): string => names.map((name) => `“${name}”`).join(', ');

/** The server with the vorl's keys filled in, and the names of those that it lacks. */
export function withSavedKeys(
  vault: Vault,
  vorlId: string,
  server: ServerSpec,
): { spec: ServerSpec; missing: string[] } {
  const missing = new Set<string>();
  const fill = (text: string) =>
    text.replace(SECRET_PLACEHOLDER, (_, written: string, fallback: string | undefined) => {
      const name = written.trim();
      const value = savedValue(vault, vorlId, name) ?? fallback;
      if (value === undefined) missing.add(name);
      return value ?? '';
    });
  return { spec: withTexts(server, fill), missing: [...missing] };
}

/** Only these can refer to keys. */
function withTexts(server: ServerSpec, change: (text: string) => string): ServerSpec {
  const changeAll = (texts: Record<string, string>) =>
    Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, change(text)]));
  return server.type === 'http'
    ? { ...server, headers: changeAll(server.headers) }
    : { ...server, args: server.args.map(change), env: changeAll(server.env) };
}

/**
 * The server as a stranger may have described it. Whatever keys it names, it gets none that is saved already: they are new ones,
 * which the owner saves for this app. "${TOKEN}" among its arguments can also be a setting that was pasted with it.
 */
export function withNewKeys(vault: Vault, vorlId: string, app: string, server: ServerSpec): ServerSpec {
  const taken = vault.list(vorlId).map(({ name }) => name);
  const isFree = (name: string) => !taken.includes(name);
  const renew = (text: string) =>
    text.replace(NESTED, '_').replace(SECRET_PLACEHOLDER, (_, written: string, fallback?: string) => {
      const name = freeName(`${app} ${written.trim()}`, isFree);
      return `\${secret:${name}${fallback === undefined ? '' : `:-${fallback}`}}`;
    });
  if (server.type === 'http') return withTexts(server, renew);
  const isSetting = (name: string) => Object.hasOwn(server.env, name) && !server.env[name]?.includes('${');
  const args = server.args.map((text) =>
    text.replace(SECRET_PLACEHOLDER, (whole, name: string) =>
      isSetting(name) ? `${server.env[name]}` : whole,
    ),
  );
  return withTexts({ ...server, args }, renew);
}

/** The "$" of one that holds another: put in other words, either could become a third. */
const NESTED = /\$(?=\{[^}]*\$\{)/g;

/** What a key of an app can be called. */
export function freeName(wanted: string, isFree: (name: string) => boolean): string {
  const stem = wanted
    .replace(/[^\w -]/g, '_')
    .slice(0, 60)
    .trim();
  let name = stem;
  for (let n = 2; !isFree(name); n++) name = `${stem} ${n}`;
  return name;
}

/** No key can have such a name. */
const DELETED = ' (deleted)';

/** What the owner can do for an app that lacks these. */
export const howToGive = (missing: string[]): string =>
  missing.some((name) => name.endsWith(DELETED))
    ? 'You deleted a key of this app. Remove the app, and add it again with the new key.'
    : `Add a saved key named ${keyList(missing)} in Settings, then reconnect.`;

/** The same servers, which get no other key that is saved under this name. */
export const withoutKey = (servers: Record<string, ServerSpec>, gone: string): Record<string, ServerSpec> =>
  JSON.parse(
    JSON.stringify(servers).replace(SECRET_PLACEHOLDER, (whole, name: string) =>
      name.trim() === gone ? whole.replace(name, gone + DELETED) : whole,
    ),
  );

/** Passwords, also those of Kelvo's own accounts, are no keys for an app. */
export function savedValue(vault: Vault, vorlId: string, name: string): string | undefined {
  if (name.startsWith(INTERNAL_PREFIX)) return undefined;
  try {
    const saved = vault.reveal(vorlId, name);
    return saved?.meta.kind === 'token' ? saved.value : undefined;
  } catch {
    // One that can't be opened any more has to be saved again, like a missing one.
    return undefined;
  }
}
