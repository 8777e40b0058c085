/*
 * Turns the add-app form into the `AppSource` that the request takes, and tells when enough is
 * filled in. In both, `way` decides which fields matter, so text left under another way is
 * ignored. `isComplete` only looks for blanks: whether pasted JSON can be used comes out at the
 * conversion, as a thrown `Refusal`.
 */
import type { AppSource } from '../../../../api/routes/apps.ts';
import { isRecord } from '../../../../core/foundation/text/json.ts';
import { Refusal } from '../../../kit/actions/refusal.ts';

/** The fields of all four ways to add an app, so that nothing typed is lost by looking at another. */
export const EMPTY_APP_FORM = {
  way: 'link' as 'link' | 'command' | 'json' | 'folder',
  name: '',
  url: '',
  key: '',
  command: '',
  env: '',
  json: '',
  folder: '',
};
export type AppForm = typeof EMPTY_APP_FORM;

/**
 * `key` and `env` are missing on purpose: a link works without a key and a command without
 * settings.
 */
const NEEDED = {
  link: ['name', 'url'],
  command: ['name', 'command'],
  json: ['json'],
  folder: ['folder'],
} as const;

export const isComplete = (form: AppForm): boolean => NEEDED[form.way].every((field) => form[field].trim());

/**
 * The backslash keeps the dollar sign literal, so "Notes" gives `${secret:Notes}`: a reference to
 * the saved key, not its value.
 */
export const keyReference = (name: string): string => `\${secret:${name}}`;

/** Refuses pasted text that can't be used, as the core would. */
export function sourceFromForm({ way, name, url, key, command, env, json, folder }: AppForm): AppSource {
  if (way === 'folder') return { folder: folder.trim() };
  if (way === 'json') return { config: parseConfig(json) };
  if (way === 'link')
    return {
      name,
      config: {
        url: url.trim(),
        ...(key && { headers: { Authorization: `Bearer ${keyReference(key)}` } }),
      },
    };
  // The first piece is the program and the rest are its arguments. A command of spaces alone would
  // leave `program` undefined, but `isComplete` doesn't accept such a form.
  const [program, ...args] = splitCommandLine(command);
  return { name, config: { command: program, args, env: parseEnvLines(env) } };
}

function parseConfig(text: string): Record<string, unknown> {
  try {
    const config = JSON.parse(text);
    if (isRecord(config)) return config;
  } catch {
    throw new Refusal("That isn't valid JSON.");
  }
  // Reached by valid JSON of another shape, such as a number. It stands outside the `try`, because
  // the `catch` would otherwise replace it with the message about invalid JSON.
  throw new Refusal('Expected a JSON object.');
}

function splitCommandLine(line: string): string[] {
  // A quote groups words only at the start of a piece; in `it's` the `\S+` part has already begun
  // and takes it as a plain character. `??` rather than `||` keeps `""` as an empty argument.
  return [...line.matchAll(/"([^"]*)"|'([^']*)'|\S+/g)].map(
    ([plain, double, single]) => double ?? single ?? plain,
  );
}

function parseEnvLines(text: string): Record<string, string> {
  // Lines that aren't NAME=value, such as notes, are skipped without a refusal. The value starts
  // after the first "=", and `[ \t]*` instead of `\s*` keeps a match within its own line.
  const settings = text.matchAll(/^[ \t]*([A-Za-z_]\w*)[ \t]*=(.*)$/gm);
  return Object.fromEntries([...settings].map(([, name, value = '']) => [name, value.trim()]));
}
