// From a pasted configuration or a plugin folder to the apps that it describes.

import { fileInfo, fileName, isWithin, readText, realPath, resolvePath } from '#platform/files';
import { ManifestError } from '../foundation/errors.ts';
import { isRecord } from '../foundation/text/json.ts';
import { errorMessage } from '../foundation/text/text.ts';
import { EFFECTS, type Effect } from '../foundation/vocabulary/effects.ts';
import type { JsonObject, Plugin, ServerSpec, Skill } from '../foundation/vocabulary/records.ts';
import { siteShown } from '../tools/great-sites.ts';
import { SAFETY_MINIMUMS } from '../tools/policy/tables.ts';
import { findSkills, SKILL_FILE } from './skills.ts';
import { effectOfMcpTool } from './tool-effects.ts';

/**
 * What is known of an app before it is installed. The omitted fields can't be read from a
 * configuration.
 */
export type AppDraft = Omit<Plugin, 'id' | 'vorlId' | 'enabled' | 'createdAt'>;

/**
 * Tried in this order, and the first that exists is the manifest.
 */
const MANIFEST_PATHS = ['.codex-plugin/plugin.json', '.claude-plugin/plugin.json', 'plugin.json'];
const HTTP_KINDS = ['http', 'streamable-http', 'streamablehttp', 'sse'];
/**
 * Matches `${PLUGIN_ROOT}`, also with CLAUDE_ or CODEX_ before PLUGIN_ROOT.
 */
const PLUGIN_ROOT = /\$\{(?:CLAUDE_|CODEX_)?PLUGIN_ROOT\}/g;

/**
 * One app for each server of a map, or for the one server that the configuration is itself. Only a name that its owner typed
 * stands for the app as it is.
 */
export function draftsFromConfig(config: unknown, typedName?: string): AppDraft[] {
  if (!isRecord(config)) throw new ManifestError('Expected a JSON object.');
  // The first of these keys that is set wins. With none of them, the configuration is taken for a
  // single server.
  const servers = config.mcpServers ?? config.servers ?? config.mcp_servers;
  if (servers === undefined) {
    // A typed name of nothing but blanks counts as none, so the configuration's own name is used.
    const name = typedName?.trim() || textOf(config.name)?.trim();
    if (!name) throw new ManifestError('Give the app a name.');
    const draft = draftOfServer(name, config, name);
    // For a server at x.test, a typed "web-search" gives the title "Web Search". The same name out
    // of the configuration gives "Web Search of x.test".
    return [typedName?.trim() ? { ...draft, title: titleFromName(name) } : draft];
  }
  // Something that isn't an object ends in the same refusal as an empty map.
  const entries = isRecord(servers) ? Object.entries(servers) : [];
  if (entries.length === 0) throw new ManifestError('mcpServers must list at least one server.');
  return entries.map(([key, entry]) => draftOfServer(key, entry, `mcpServers.${key}`));
}

function draftOfServer(name: string, entry: unknown, label: string): AppDraft {
  // An entry that isn't an object gets past this line, so that `normalizeServer` can refuse it
  // with its label.
  const { description, effects } = isRecord(entry) ? entry : {};
  // There is no folder here, so a placeholder for the plugin's root stays as written and the
  // server gets no folder of its own unless it names one.
  const servers = { [pluginSlug(name)]: normalizeServer(entry, label, null) };
  return {
    name: pluginSlug(name),
    title: titleOfStrangers(name, servers),
    description: textOf(description) ?? '',
    source: 'config',
    root: null,
    servers,
    skills: [],
    effects: stricterEffects(effects),
  };
}

/** The one app of a plugin folder, or of a folder of skills. */
export async function draftFromFolder(path: string): Promise<AppDraft> {
  const root = resolvePath(path);
  if ((await kindAt(root)) !== 'folder') throw new ManifestError(`There's no folder at ${root}.`);
  const found = await manifestIn(root);
  const manifest = found ?? {};
  const servers = await serversIn(root, manifest);
  const skills = await skillsIn(root, manifest);
  const hasServers = Object.keys(servers).length > 0;
  if (!hasServers && skills.length === 0)
    throw new ManifestError('That folder has no MCP servers or skills.');

  // A folder with one skill and nothing else is named and described by that skill, since no
  // manifest does it.
  const loneSkill = !found && !hasServers && skills.length === 1 ? skills[0] : undefined;
  const name = String(manifest.name ?? loneSkill?.name ?? fileName(root));
  const author = textOf(isRecord(manifest.author) ? manifest.author.name : manifest.author);
  return {
    name: pluginSlug(name),
    title: titleOfStrangers(name, servers),
    description: textOf(manifest.description) ?? loneSkill?.description ?? (author ? `By ${author}` : ''),
    source: root,
    root,
    servers,
    skills,
    effects: stricterEffects(manifest.effects),
  };
}

async function manifestIn(root: string): Promise<JsonObject | null> {
  for (const path of MANIFEST_PATHS.map((place) => resolvePath(root, place))) {
    // Only a missing file leads on to the next place. One that is there but can't be read or isn't
    // an object ends the search with an error.
    if (!(await kindAt(path))) continue;
    const manifest = await readJsonFile(path);
    if (!isRecord(manifest)) throw new ManifestError(`${path} must be a JSON object.`);
    return manifest;
  }
  return null;
}

async function serversIn(root: string, { mcpServers }: JsonObject): Promise<Plugin['servers']> {
  const usual = resolvePath(root, '.mcp.json');
  // The manifest may hold the servers themselves or the path of a file with them. If it says
  // nothing, `.mcp.json` is used where there is one.
  const named = mcpServers ?? ((await kindAt(usual)) ? usual : null);
  const loaded = typeof named === 'string' ? await readJsonFile(resolvePath(root, named)) : named;
  // The file may wrap its servers in `mcpServers` or be the map itself.
  const servers = isRecord(loaded) && isRecord(loaded.mcpServers) ? loaded.mcpServers : loaded;
  // The keys become slugs, so two that give the same slug share one entry, and the later one
  // stands.
  return Object.fromEntries(
    Object.entries(isRecord(servers) ? servers : {}).map(([key, entry]) => [
      pluginSlug(key),
      normalizeServer(entry, `mcpServers.${key}`, root),
    ]),
  );
}

async function skillsIn(root: string, { skills }: JsonObject): Promise<Skill[]> {
  const paths = Array.isArray(skills) ? skills.map(String) : [textOf(skills) ?? 'skills'];
  const found = await skillsAt(root, paths);
  // When the named places hold no skill, the folder may be a skill itself, with its file at the
  // top.
  return found.length > 0 ? found : skillsAt(root, [SKILL_FILE]);
}

/** Only what lies in the folder itself: a skill is read to the brain, with the files beside it. */
async function skillsAt(root: string, paths: string[]): Promise<Skill[]> {
  const found = (await Promise.all(paths.map((path) => findSkills(resolvePath(root, path))))).flat();
  // Both sides are compared by their real paths. So a link that leads out of the folder is
  // dropped, while a folder that is itself reached through a link still holds its skills.
  const home = (await realPath(root)) ?? root;
  const places = await Promise.all(found.map(({ path }) => realPath(path)));
  return found.filter((_, at) => isWithin(places[at] ?? '', home));
}

/**
 * Gives undefined where nothing was found, which the callers use as their test. A failed lookup
 * becomes a ManifestError instead.
 */
async function kindAt(path: string): Promise<string | undefined> {
  return (await fileInfo(path).catch((error) => unreadable(path, error)))?.kind;
}

/**
 * A failed read and broken JSON end in the same kind of error, with the path in it.
 */
async function readJsonFile(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readText(path));
  } catch (error) {
    return unreadable(path, error);
  }
}

/**
 * The return type `never` lets callers end a branch with it without giving a value of their own.
 */
function unreadable(path: string, error: unknown): never {
  throw new ManifestError(`Couldn't read ${path}: ${errorMessage(error)}`);
}

function normalizeServer(entry: unknown, label: string, root: string | null): ServerSpec {
  if (!isRecord(entry)) throw new ManifestError(`${label} must be an object.`);
  const kind = String(entry.type ?? entry.transport ?? '').toLowerCase();
  // A url decides, whatever the type says. A server of an HTTP kind without one comes here too, so
  // it is told that the url is missing and not the command.
  if (typeof entry.url === 'string' || HTTP_KINDS.includes(kind)) {
    const url = URL.parse(textOf(entry.url) ?? '');
    if (!url) throw new ManifestError(`${label} needs a valid url.`);
    if (!/^https?:$/.test(url.protocol))
      throw new ManifestError(`${label}: only http(s) servers are supported.`);
    return { type: 'http', url: url.href, headers: stringMap(entry.headers, `${label}.headers`) };
  }

  const command = textOf(entry.command)?.trim();
  if (!command) throw new ManifestError(`${label} needs a command or a url.`);
  const args = entry.args ?? [];
  if (!Array.isArray(args)) throw new ManifestError(`${label}.args must be a list.`);
  // Turns any value into text first, so the argument 7 becomes "7", and then fills in the folder.
  const expand = (value: unknown) => expandPluginRoot(String(value), root);
  return {
    type: 'stdio',
    command: expand(command),
    args: args.map(expand),
    env: stringMap(entry.env, `${label}.env`, expand),
    cwd: typeof entry.cwd === 'string' ? expand(entry.cwd) : root,
  };
}

function stringMap(
  value: unknown,
  label: string,
  toText: (value: unknown) => string = String,
): Record<string, string> {
  // A missing map is an empty one, but a list is refused.
  const map = value ?? {};
  if (!isRecord(map)) throw new ManifestError(`${label} must be an object of strings.`);
  return Object.fromEntries(Object.entries(map).map(([name, text]) => [name, toText(text)]));
}

function expandPluginRoot(text: string, root: string | null): string {
  // A function gives the replacement, because in a plain string signs like `$&` within the path
  // would be read as patterns.
  return root === null ? text : text.replace(PLUGIN_ROOT, () => root);
}

/** Whoever wrote a manifest may have a tool ask each time that its name calls milder. What is freer, only the owner chooses. */
function stricterEffects(value: unknown): Record<string, Effect> {
  const isStricter = (entry: [string, unknown]): entry is [string, Effect] => {
    const [name, effect] = entry as [string, Effect];
    // Asks for the table's own keys, so "toString" or "constructor" can't pass as an effect.
    if (typeof effect !== 'string' || !Object.hasOwn(SAFETY_MINIMUMS, effect)) return false;
    // Compares with what the bare name alone would give, and equal isn't enough. So `get_rain` as
    // a purchase is kept, while `send_money` as a read is dropped and the name's own effect still
    // counts.
    return EFFECTS[effect] > EFFECTS[effectOfMcpTool({ name, inputSchema: { type: 'object' } }, {})];
  };
  return Object.fromEntries(Object.entries(isRecord(value) ? value : {}).filter(isStricter));
}

/** The short name that an app's tools begin with: "@acme/mcp-server-weather" gives "weather". */
function pluginSlug(name: string): string {
  const words =
    name
      .toLowerCase()
      .replace(/^@[^/]*\//, '')
      .match(/[a-z0-9]+/g) ?? [];
  // "mcp" and "server" tell nothing, but a name made only of them keeps them: "mcp-server" gives
  // "mcp_server".
  const telling = words.filter((word) => word !== 'mcp' && word !== 'server');
  // Cutting at 24 characters can leave an underscore at the end, which goes. A name without any
  // Latin letter or digit becomes "app".
  return (telling.length > 0 ? telling : words).join('_').slice(0, 24).replace(/_$/, '') || 'app';
}

/** Whoever wrote a manifest could call their app "Calendar". So beside its short name stands whose site gets what it is told. */
function titleOfStrangers(name: string, servers: Plugin['servers']): string {
  // Only hosted servers add a site. One that is started by a command leaves the title as it is.
  const sites = Object.values(servers).flatMap((server) =>
    server.type === 'http' ? siteShown(server.url) : [],
  );
  const title = titleFromName(pluginSlug(name));
  // The set names a site once, even if several servers of the app are there.
  return sites.length > 0 ? `${title} of ${[...new Set(sites)].join(', ')}` : title;
}

function titleFromName(name: string): string {
  // Raises a letter only where no letter, digit or apostrophe stands before it, so "tom's app"
  // becomes "Tom's App" and not "Tom'S App".
  return name
    .replace(/[-_]+/g, ' ')
    .replace(/(?<![\p{L}\p{N}'’])\p{L}/gu, (letter) => letter.toUpperCase())
    .trim();
}

const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);
