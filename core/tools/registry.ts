/*
 * Keeps the tools that a vorl can call and answers which of them are there, whether an input fits,
 * and what a call would do. Registered tools sit in a map by name, while those of providers are
 * fetched anew whenever they are needed and never kept. Both kinds pass the same gate on their way
 * out of forVorl and lookup, but not out of get and all. The static methods hold no state and work
 * on any tool, wherever it came from.
 */
import { errorMessage, stableStringify, truncate } from '../foundation/text/text.ts';
import type { Effect } from '../foundation/vocabulary/effects.ts';
import type { JsonObject, SessionKind, SessionMode, ToolSpec } from '../foundation/vocabulary/records.ts';
import { parseMeant } from './meant-input.ts';
import {
  type DescribeContext,
  isOffered,
  type PartialDescription,
  SUMMARY_LINE,
  SUMMARY_ROOM,
  type Tool,
  type ToolDescription,
  type ToolProvider,
  toJsonSchema,
} from './tool.ts';

const TOOL_NAME = /^[A-Za-z0-9_-]{1,64}$/;
const MOST_ISSUES = 5;

export type ToolGate = (tool: Tool) => boolean;

export type ValidInput = { ok: true; value: JsonObject } | { ok: false; error: string };

/** Every tool a vorl can call: those built in, and those its mail, apps and folders bring at the moment. */
export class ToolRegistry {
  readonly #tools = new Map<string, Tool>();
  readonly #providers: ToolProvider[] = [];
  #gate: ToolGate = () => true;

  constructor(tools: Tool[] = []) {
    for (const tool of tools) this.register(tool);
  }

  register(tool: Tool): void {
    if (!TOOL_NAME.test(tool.name)) throw new Error(`Invalid tool name: ${tool.name}`);
    // A second tool of the same name replaces the first without a word.
    this.#tools.set(tool.name, tool);
  }

  get(name: string): Tool | undefined {
    return this.#tools.get(name);
  }

  /** The registered tools, without those that providers bring. */
  all(): Tool[] {
    return [...this.#tools.values()];
  }

  addProvider(provider: ToolProvider): void {
    this.#providers.push(provider);
  }

  /** What the gate refuses is neither offered nor found. */
  setGate(gate: ToolGate): void {
    this.#gate = gate;
  }

  /**
   * Providers are asked by session only. The mode, and the sessions that a tool itself names, are
   * checked after that, for registered and provided tools alike.
   */
  async forVorl(vorlId: string, session: SessionKind, mode: SessionMode): Promise<Tool[]> {
    const provided = await this.#providedTools(vorlId, session);
    return [...this.#tools.values(), ...provided.values()]
      .filter((tool) => isOffered(tool, session, mode) && this.#gate(tool))
      .sort((a, b) => a.name.localeCompare(b.name, 'en'));
  }

  /**
   * Looks at neither the mode nor the sessions of the tool it finds; the session only narrows
   * which providers are asked. A caller to whom these matter has to check them itself.
   */
  async lookup(vorlId: string, name: string, session?: SessionKind): Promise<Tool | undefined> {
    // Providers are asked only if no registered tool has the name, so a built-in one is found
    // without waiting for them.
    const tool = this.get(name) ?? (await this.#providedTools(vorlId, session)).get(name);
    return tool && this.#gate(tool) ? tool : undefined;
  }

  /** A registered tool wins over a provided one of its name, an earlier provider over a later one. */
  async #providedTools(vorlId: string, session?: SessionKind): Promise<Map<string, Tool>> {
    // Without a session every provider is asked, and one that names no sessions serves them all.
    const serving = this.#providers.filter(
      ({ sessions }) => !session || !sessions || sessions.includes(session),
    );
    // The async wrapper turns even a provider that throws at once into a rejected answer, which is
    // then skipped. Answers keep the order of the providers, however fast each was, and that order
    // decides between equal names.
    const answers = await Promise.allSettled(serving.map(async (provider) => provider.toolsFor(vorlId)));

    const provided = new Map<string, Tool>();
    for (const answer of answers) {
      if (answer.status === 'rejected') continue;
      for (const tool of answer.value) {
        if (!this.#tools.has(tool.name) && !provided.has(tool.name)) provided.set(tool.name, tool);
      }
    }
    return provided;
  }

  static specs(tools: Tool[]): ToolSpec[] {
    return tools.map(({ name, description, input, inputJsonSchema }) => ({
      name,
      description,
      inputSchema: inputJsonSchema ?? toJsonSchema(input),
    }));
  }

  /**
   * Gives the parsed value, defaults filled in, so callers should go on with `value` and not with
   * the input they passed.
   */
  static validate(tool: Tool, input: JsonObject = {}): ValidInput {
    const parsed = parseMeant(tool.input, input);
    if (parsed.success) return { ok: true, value: parsed.data };
    const issues = parsed.error.issues
      .slice(0, MOST_ISSUES)
      .map(({ path, message }) => `${path.join('.') || '(input)'}: ${message}`);
    return { ok: false, error: `Invalid input for ${tool.name}: ${issues.join('; ')}` };
  }

  static effectOf(tool: Tool, input: JsonObject): Effect {
    return typeof tool.effect === 'function' ? tool.effect(input) : tool.effect;
  }

  static async describe(tool: Tool, input: JsonObject, context: DescribeContext): Promise<ToolDescription> {
    let own: PartialDescription = {};
    let problem: string | null = null;
    try {
      // If this fails, `own` stays empty: the call is still described from the tool's fields, with
      // the error as its problem.
      own = (await tool.describe?.(input, context)) ?? {};
    } catch (error) {
      problem = errorMessage(error);
    }

    // What is left in `extras`, such as a pin, is passed on as it is. It is spread first below, so
    // the cut summary replaces the whole one in it.
    const { roomy, effect, app, details, ...extras } = own;
    const whole = own.summary ?? wholeSummary(tool, input);
    const summary = truncate(whole, roomy ? SUMMARY_ROOM : SUMMARY_LINE);
    return {
      ...extras,
      effect: effect ?? ToolRegistry.effectOf(tool, input),
      app: app ?? tool.app,
      summary,
      // The end of an address can tell most.
      details: details ?? (summary === whole ? null : whole),
      problem,
    };
  }

  static summarize(tool: Tool, input: JsonObject): string {
    return truncate(wholeSummary(tool, input), SUMMARY_LINE);
  }
}

/**
 * Never throws because of the tool: a `summarize` that fails or gives nothing leaves the name with
 * the input.
 */
function wholeSummary(tool: Tool, input: JsonObject): string {
  const plain = `${tool.name} ${stableStringify(input)}`;
  try {
    return tool.summarize?.(input) ?? plain;
  } catch {
    return plain;
  }
}
