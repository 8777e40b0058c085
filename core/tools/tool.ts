// A tool is one plain record: what the brain sees of it, what it does to the world, and how it runs.

import { type ZodType, z } from 'zod';
import type { Clock } from '../foundation/clock.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/storage/store.ts';
import { errorMessage } from '../foundation/text/text.ts';
import type { Effect } from '../foundation/vocabulary/effects.ts';
import type {
  JsonObject,
  Message,
  SessionKind,
  SessionMode,
  Task,
  Vorl,
} from '../foundation/vocabulary/records.ts';
import type { Region } from '../foundation/vocabulary/region.ts';
import type { Writing } from '../foundation/writing.ts';
import type { ToolName } from './tool-names.ts';

/** The length of a call's summary, and of one that asks for room. */
export const SUMMARY_LINE = 240;
export const SUMMARY_ROOM = 1800;

/** All that a background project may do. */
export const BACKGROUND_EFFECTS: ReadonlySet<Effect> = new Set<Effect>(['read', 'owner']);

/** What every tool gets of the runtime. A room whose tools need more says so in a type that extends this. */
export interface ToolServices {
  readonly store: Store;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  readonly writing: Pick<Writing, 'postMessage' | 'rewrite'>;
  readonly owners: { region(): Region | null };
  readonly mail: {
    /** What a card says of the addresses that the owner never wrote to. */
    notesOnStrangers(vorlId: string, addresses: string[]): Promise<string[]>;
    peopleOf(vorlId: string, name?: string): Promise<Addressee[]>;
  };
  readonly whatsapp: { latestChats(vorlId: string, name?: string): Promise<string[]> };
}

export interface ToolContext<Services = ToolServices> {
  services: Services;
  vorl: Vorl;
  /** The project the call belongs to; null in a chat or group. */
  task: Task | null;
  session: SessionKind;
  mode: SessionMode;
  callId: string;
  /** The owner message being answered. */
  ownerMessage: Message | null;
  groupId?: string;
  signal: AbortSignal;
  /** True when the call runs because the owner approved it. */
  approved: boolean;
}

/** For whom tools run, and in answer to what. */
export type ToolTurn = Omit<ToolContext, 'services' | 'callId' | 'approved'>;

/** What pauses a project until something happened. */
export type ToolWait =
  | { kind: 'answer'; questionId: string }
  | { kind: 'timer'; wakeAt: string }
  | { kind: 'tasks'; taskIds: string[] };

export interface ToolResult {
  content: string;
  isError?: boolean;
  /** True for a failure before anything was done: what the owner ordered may still be tried. */
  isUndone?: boolean;
  wait?: ToolWait;
}

export interface DescribeContext<Services = ToolServices> {
  services: Services;
  vorl: Vorl;
  task: Task | null;
  ownerMessage?: Message | null;
}

/** The routine that a project is a run of. Its helpers are none: their goals are a brain's words. */
export const routineBehind = (task: Task | null): string | undefined =>
  (task?.origin === 'routine' && task.originRef) || undefined;

/** Who gets a mail, by the name that they gave themselves. */
export interface Addressee {
  name: string;
  address: string;
}

/** Where an app puts something, who gets to see it there, or what it changes. */
export interface AppPlace {
  /** The part of the call that tells it. */
  field: string;
  /** By which it is known again: that part down to its last field, with what stands there. */
  key: string;
  /** What the app calls it, or what stands there. */
  name: string;
  /** By which the app tells it from others of that name. */
  id?: string;
  /** All that the app told of it. */
  was?: string;
  /** Something in the house, as its app addresses it: "light.hall". Nobody else reads there. */
  device?: string;
  /** What other things in that app are called. */
  others?: string[];
}

/** A text that a call puts in the place of another, which is null where nobody has looked at it. */
export interface ReplacedText {
  was: string | null;
  now: string;
  /** What it belongs to, as the call's card says it: "note_id: 5f2b" */
  ids: string[];
}

/**
 * A search, a form in which nobody reads what is typed, such as a calculation, one for a text, which others than the site may read, or
 * what the page itself offers.
 */
export type TypedInto = 'search' | 'form' | 'text' | 'choice';

/** One call in words, for the effect policy and the approval card. */
export interface ToolDescription {
  effect: Effect;
  app: string;
  summary: string;
  details: string | null;
  /** What the web page says on which it is done, line by line. */
  pageSays?: string[];
  /** Of that, the prices of other things, which may change. */
  otherPrices?: string[];
  /** That page as it looks there, as an SVG. */
  picture?: string | undefined;
  /** The text around the button, which has to stay as it is; or the lines of a chat, of which half may go. */
  beside?: string[];
  /** What else stands there, and may be something else by the time of a yes, such as other chats. */
  pageAlsoSays?: string[];
  /** Why the call can't go on. */
  problem: string | null;
  /** The exact text that will go out. */
  preview?: string;
  /** Must not change between the approval and the run. */
  pin?: string;
  /** True when only a card for this very call can allow it, and no rule. */
  asksEachTime?: boolean;
  /** Its card shows all that are meant: while one waits, there is no second. */
  asksForAll?: boolean;
  /**
   * What it changes of the owner's own: what that is `about`, by names that no brain chose. Once they have allowed a change there, a
   * project may go on.  `places` in an app get what the call `says`. What
   * `staysHome` nobody else can see.
   */
  owners?: {
    about?: string;
    staysHome?: boolean;
    places?: AppPlace[];
    says?: string;
    /** Whether that makes something new, and changes nothing that was there. */
    isNew?: boolean;
  };
  /** It does just what the owner's words say, as far as Kelvo itself reads them. */
  isSaid?: boolean;
  /** What goes for good when this is done. */
  replaces?: ReplacedText;
  /** What the brain couldn't read of that stands there again. */
  putsBack?: boolean;
  /** Its page has many such things, and would learn which of them is taken. */
  isSign?: boolean;
  /** The addresses of other sites than the page's that hear what is typed or pressed. */
  alsoTold?: string[];
  typedInto?: TypedInto;
  /** Others may read what it holds, whatever its effect. */
  tellsOthers?: boolean;
  /**
   * By what name the things are called that fields of the input point to, such as the button behind "target". Others may have
   * given it, so its reviewer reads the first word, and what the owner said.
   */
  touches?: Record<string, string>;
  /** The sites that an app opens itself. Nothing keeps it from the devices at home, where a page could send it on to. */
  opens?: string[];
  /** What an app is given to look for, but for days and the like, and whether it told that itself. */
  looksFor?: { text: string; isTold: boolean }[];
  /** All that its project has looked for there with its helpers, this time included: one text for each field. */
  looks?: string[];
  /** What servers of somebody else's may be asked for by an app that didn't tell it itself. */
  asksFor?: string[];
  /** The sites where something of the owner's may change, since the vorl is signed in there. */
  accounts?: string[];
  recipients?: string[];
  /** Whom a reply goes to. */
  answering?: Addressee[];
  /** When the owner had written to all of them, as far as their mailbox tells. */
  knownSince?: string | undefined;
  /** When they last wrote to the one whom they have left alone for longest. */
  lastWritten?: string | undefined;
  /** The account from which it goes, if they never got a mail from there. */
  newFrom?: string | undefined;
  /** The owner has never written to them but in answer. */
  isStranger?: boolean;
  /** The chat that a message goes to. */
  chat?: string;
  /** The offer to always allow these recipients. */
  always?: { to: string[]; label: string };
}

/** What a tool's own `describe` may answer; `roomy` allows a long summary. */
export type PartialDescription = Partial<Omit<ToolDescription, 'problem'>> & { roomy?: boolean };

export interface Tool<Input = JsonObject, Services = ToolServices> {
  name: string;
  description: string;
  input: ZodType<Input>;
  /** Sent to the brain in place of the converted `input`. */
  inputJsonSchema?: JsonObject;
  app: string;
  effect: Effect | ((input: Input) => Effect);
  sessions: SessionKind[];
  /** Never offered to a background project. */
  activeOnly?: boolean;
  /** The input with what the brain didn't write out, such as signs that it can't write. This is judged, shown and done. */
  inFull?(input: Input, context: DescribeContext<Services>): Input;
  summarize?(input: Input): string;
  describe?(
    input: Input,
    context: DescribeContext<Services>,
  ): PartialDescription | Promise<PartialDescription>;
  /** Extra words for the brain after the owner did a handed-over step themselves. */
  afterHandoff?(input: Input): string;
  run(input: Input, context: ToolContext<Services>): Promise<ToolResult>;
}

export function failed(content: string): ToolResult {
  return { content, isError: true };
}

export function undone(content: string): ToolResult {
  return { ...failed(content), isUndone: true };
}

/** For a tool whose failures are answers like any other. */
export async function answered(
  work: () => Promise<ToolResult | string>,
  whenItFails = '',
): Promise<ToolResult> {
  try {
    const answer = await work();
    return typeof answer === 'string' ? { content: answer } : answer;
  } catch (error) {
    return failed(whenItFails + errorMessage(error));
  }
}

export interface ToolProvider {
  sessions?: SessionKind[];
  toolsFor(vorlId: string): Promise<Tool[]>;
}

type ToolDefinition<Schema extends ZodType, Services> = Omit<
  Tool<z.output<Schema>, Services>,
  'name' | 'input'
> & { name: ToolName; input: Schema };

/** `defineTool` for the tools of a room that needs more of the runtime. */
export type ToolMaker<Services> = <Schema extends ZodType>(tool: ToolDefinition<Schema, Services>) => Tool;

/** Keeps the input's type inside the record while the registry holds tools of every kind. */
export function defineTool<Schema extends ZodType, Services = ToolServices>(
  tool: ToolDefinition<Schema, Services>,
): Tool {
  return tool as unknown as Tool;
}

/** An effect that depends on the input passes here; the policy judges it call by call. */
export function isOffered(tool: Tool, session: SessionKind, mode: SessionMode): boolean {
  if (!tool.sessions.includes(session)) return false;
  if (mode === 'active') return true;
  return !tool.activeOnly && (typeof tool.effect === 'function' || BACKGROUND_EFFECTS.has(tool.effect));
}

/** Kept, since every message to a brain names all its tools. */
const jsonSchemas = new WeakMap<ZodType, JsonObject>();

/** What the brain sees of an input schema; a field with a default is not required of it. */
export function toJsonSchema(schema: ZodType): JsonObject {
  const known = jsonSchemas.get(schema);
  if (known) return known;
  const { $schema, ...converted } = z.toJSONSchema(schema, {
    target: 'draft-2020-12',
    unrepresentable: 'any',
    io: 'input',
  });
  const jsonSchema =
    converted.type === 'object' ? converted : { type: 'object', properties: {}, additionalProperties: false };
  jsonSchemas.set(schema, jsonSchema);
  return jsonSchema;
}
