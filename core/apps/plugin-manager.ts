import type { FamilyService } from '../devices/family/service.ts';
import { RuntimeError } from '../foundation/errors.ts';
import { newId } from '../foundation/identifiers.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Service } from '../foundation/service.ts';
import type { Store } from '../foundation/storage/store.ts';
import { truncate } from '../foundation/text/text.ts';
import { type Effect, levelRank } from '../foundation/vocabulary/effects.ts';
import type { JsonObject, Plugin, SessionKind, Skill } from '../foundation/vocabulary/records.ts';
import { failed, type Tool, type ToolProvider, type ToolResult } from '../tools/tool.ts';
import { appTool } from './app-tool.ts';
import type { AppConnection } from './connection.ts';
import { Connections, type ConnectionsOptions } from './connections.ts';
import type { AppDraft } from './manifests.ts';
import { renderToolResult, titleOfMcpTool, toolNameFor } from './mcp-tools.ts';
import { withoutPastedKeys } from './pasted-keys.ts';
import { withNewKeys, withoutKey } from './saved-keys.ts';
import { skillTool } from './skill-tool.ts';
import { effectOfMcpTool, effectsIn } from './tool-effects.ts';

export interface AppToolView {
  /** The server's own name for it. */
  name: string;
  title: string;
  description: string;
  effect: Effect;
}

export interface AppView extends Plugin {
  status: AppConnection['status'] | 'off';
  error: string | null;
  tools: AppToolView[];
}

export interface AppChange {
  enabled?: boolean;
  /** By the tool's own name; null leaves the effect to Kelvo again. */
  effects?: Record<string, Effect | null>;
}

/** The apps whose tools a vorl's projects can use, by name: others described them. And the skills that they can load. */
export interface AppCatalog {
  apps: string[];
  skills: Skill[];
}

export interface PluginManagerOptions extends ConnectionsOptions {
  store: Store;
  config: Pick<RuntimeConfig, 'dataDir' | 'toolTimeoutMs'>;
  family: Pick<FamilyService, 'refuseForbidden'>;
}

/** What Kelvo's own tools and places go by: no app passes for one. */
const OWN_NAMES = ['anywhere', 'browser', 'earlier', 'files', 'kelvo', 'mail', 'owner', 'pasted', 'whatsapp'];

/** An app's status is the first of these that one of its servers has. */
const TELLING_STATUSES = ['error', 'connecting', 'ready'] as const;

/** Keeps each vorl's apps, and offers their tools and skills to its projects. */
export class PluginManager implements Service, ToolProvider {
  readonly sessions: SessionKind[] = ['task'];
  readonly #needs: PluginManagerOptions;
  readonly #connections: Connections;

  constructor(options: PluginManagerOptions) {
    this.#needs = options;
    this.#connections = new Connections(options);
  }

  /**
   * Stores the apps, each under a name of its own and without a key in it; connects nothing. They get keys that are saved already
   * only if the owner chose those.
   */
  install(vorlId: string, drafts: AppDraft[], { keysChosen = false } = {}): Plugin[] {
    const { store, vault, clock, writing, family } = this.#needs;
    family.refuseForbidden('install', 'new apps are turned off here.');
    return store.transaction(() => {
      const apps = drafts.map((draft) => {
        const others = [...store.listPlugins(vorlId), ...OWN_NAMES.map((own) => ({ name: own, title: own }))];
        let { name, title } = draft;
        for (let n = 2; others.some((other) => other.name === name); n++) name = `${draft.name}${n}`;
        // Rules and cards go by it.
        const isTitled = (other: Pick<Plugin, 'title'>) => other.title.toLowerCase() === title.toLowerCase();
        for (let n = 2; others.some(isTitled); n++) title = `${draft.title} ${n}`;
        const servers = Object.entries(draft.servers).map(([server, given]) => {
          const spec = keysChosen ? given : withNewKeys(vault, vorlId, name, given);
          return [server, withoutPastedKeys(vault, vorlId, name, spec)] as const;
        });
        const app = {
          ...draft,
          servers: Object.fromEntries(servers),
          id: newId('app'),
          vorlId,
          name,
          title,
          enabled: true,
          createdAt: clock.now().toISOString(),
        };
        store.insertPlugin(app);
        return app;
      });
      writing.listsChanged(vorlId);
      return apps;
    });
  }

  update(vorlId: string, appId: string, change: AppChange): Plugin {
    const old = this.#appOf(vorlId, appId);
    if (change.effects)
      this.#needs.family.refuseForbidden('install', 'what an app may do here is for them to say.');
    const chosen = Object.entries({ ...old.effects, ...change.effects });
    const effects = Object.fromEntries(
      chosen.filter((entry): entry is [string, Effect] => entry[1] !== null),
    );
    const app = { ...old, effects, enabled: change.enabled ?? old.enabled };
    this.#needs.store.updatePlugin(app);
    if (!app.enabled) void this.#connections.close(({ id }) => id === appId);
    this.#needs.writing.listsChanged(vorlId);
    return app;
  }

  /** What the owner always allowed it isn't for the next app of its name. */
  async remove(vorlId: string, appId: string): Promise<void> {
    const { store } = this.#needs;
    const { name, title } = this.#appOf(vorlId, appId);
    store.transaction(() => {
      for (const { id, app, tool, level } of store.listRules(vorlId)) {
        const isIts = app === title || tool?.startsWith(`${name}__`);
        if (isIts && levelRank(level) < levelRank('ask')) store.deleteRule(id);
      }
      store.deletePlugin(appId);
    });
    this.#needs.writing.listsChanged(vorlId);
    await this.#connections.close(({ id }) => id === appId);
  }

  /** False, deleting nothing, when the vorl has no such key. The next one of its name may be for another app. */
  deleteKey(vorlId: string, secretId: string): boolean {
    const { store, vault } = this.#needs;
    const name = store.getSecret(secretId)?.name ?? '';
    return store.transaction(() => {
      const isGone = vault.delete(vorlId, secretId);
      for (const app of isGone ? store.listPlugins(vorlId) : [])
        store.updatePlugin({ ...app, servers: withoutKey(app.servers, name) });
      return isGone;
    });
  }

  /** Tries every server of the app now, also one that has just failed. */
  async connect(vorlId: string, appId: string): Promise<AppView> {
    await this.#reach(this.#appOf(vorlId, appId), true);
    return this.view(this.#appOf(vorlId, appId));
  }

  list(vorlId: string): AppView[] {
    return this.#needs.store.listPlugins(vorlId).map((app) => this.view(app));
  }

  view(app: Plugin): AppView {
    if (!app.enabled) return { ...app, status: 'off', error: null, tools: [] };
    const connections = this.#connections.of(app);
    const tools = connections.flatMap((connection) => connection.tools);
    const effects = effectsIn(tools, app.effects);
    const told = TELLING_STATUSES.find((wanted) => connections.some(({ status }) => status === wanted));
    return {
      ...app,
      status: told ?? (hasServers(app) ? 'idle' : 'ready'),
      error: connections.findLast(({ error }) => error)?.error ?? null,
      tools: tools.map((tool) => ({
        name: tool.name,
        title: titleOfMcpTool(tool),
        description: truncate(tool.description ?? '', 300),
        effect: effectOfMcpTool(tool, effects),
      })),
    };
  }

  /** What a brain is told that the vorl's projects can use. */
  catalog(vorlId: string): AppCatalog {
    const apps = this.#needs.store.listPlugins(vorlId).filter(({ enabled }) => enabled);
    return {
      apps: apps.filter(hasServers).map(({ title }) => title),
      skills: apps.flatMap(({ skills }) => skills),
    };
  }

  async toolsFor(vorlId: string): Promise<Tool[]> {
    const reached = await Promise.all(this.#needs.store.listPlugins(vorlId).map((app) => this.#reach(app)));
    const offered = new Map<string, Tool>();
    for (const { app, server, connection } of reached.flat()) {
      if (connection.status !== 'ready') continue;
      const effects = effectsIn(connection.tools, app.effects);
      for (const tool of connection.tools) {
        const plain = toolNameFor(app.name, tool.name);
        const name = offered.has(plain) ? toolNameFor(`${app.name}_${server}`, tool.name) : plain;
        const call = (input: JsonObject, signal: AbortSignal) =>
          this.#call(app, server, tool.name, input, signal);
        offered.set(name, appTool(name, { ...app, effects }, tool, call, offered));
      }
    }
    const { skills } = this.catalog(vorlId);
    return [...offered.values(), ...(skills.length > 0 ? [skillTool(skills, this.#needs.log)] : [])];
  }

  forgetVorl(vorlId: string): Promise<void> {
    return this.#connections.close((app) => app.vorlId === vorlId);
  }

  /** Until its rows went, an app could still be asked to connect. */
  clearOutVorl(vorlId: string): Promise<void> {
    return this.forgetVorl(vorlId);
  }

  stop(): Promise<void> {
    return this.#connections.close(() => true);
  }

  /** All servers at once: none is started after the app went, and two that hang cost the time of one. */
  #reach(app: Plugin, force = false) {
    return Promise.all(
      Object.entries(app.enabled ? app.servers : {}).map(async ([server, spec]) => ({
        app,
        server,
        connection: await this.#connections.ensure(app, server, spec, force),
      })),
    );
  }

  async #call(
    { id, title }: Plugin,
    server: string,
    tool: string,
    input: JsonObject,
    signal: AbortSignal,
  ): Promise<ToolResult> {
    const { store, config } = this.#needs;
    const app = store.getPlugin(id);
    const spec = app?.enabled && app.servers[server];
    if (!spec) return failed(`The ${title} app was turned off or removed.`);

    const connection = await this.#connections.ensure(app, server, spec);
    const answer = await connection.call(tool, input, { signal, timeoutMs: config.toolTimeoutMs });
    if (!answer) return failed(`${title} isn't connected: ${connection.error ?? 'unknown error'}`);
    return { content: renderToolResult(answer), isError: answer.isError === true };
  }

  #appOf(vorlId: string, appId: string): Plugin {
    const app = this.#needs.store.getPlugin(appId);
    if (app?.vorlId !== vorlId) throw new RuntimeError('App not found.', 404);
    return app;
  }
}

const hasServers = ({ servers }: Plugin): boolean => Object.keys(servers).length > 0;
