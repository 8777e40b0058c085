// A tool of an app, as a vorl's projects use it.

import { z } from 'zod';
import type { McpTool } from '#platform/mcp-client';
import { asItStood } from '../files/making/own-lines.ts';
import { COULD_RUN } from '../files/plain-files.ts';
import type { Store } from '../foundation/storage/store.ts';
import { changedLines } from '../foundation/text/changed-lines.ts';
import { isRecord, writtenJson } from '../foundation/text/json.ts';
import { withReadableTimes } from '../foundation/text/local-time.ts';
import { collapseSpaces, stableStringify, truncate } from '../foundation/text/text.ts';
import type { Effect } from '../foundation/vocabulary/effects.ts';
import type { JsonObject, Plugin, Task, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { toolCallsIn } from '../foundation/vocabulary/transcript.ts';
import { lookFirst } from '../tools/agreeing.ts';
import { serversIn, textsIn } from '../tools/private-words.ts';
import { tellQuietly } from '../tools/quiet-lines.ts';
import { listAround } from '../tools/seen-on-cards.ts';
import { hearsNobody, isSaid, isTypedWhole } from '../tools/spoken-of.ts';
import type { AppPlace, Tool, ToolResult } from '../tools/tool.ts';
import { readLately } from '../tools/what-was-read.ts';
import { linesOf } from './app-card.ts';
import { TEXTS } from './app-places.ts';
import { looksAtPrivate, savesProgram, sitesIn } from './app-reach.ts';
import { type Field, fieldsIn, givesText, heardBy, isCalled, withoutName } from './call-fields.ts';
import { entriesWithHelpers, isLook, outdatedIn } from './calls-before.ts';
import { isInHouse, letsIn } from './entrances.ts';
import { mcpInputSchema, ownersPart, titleOfMcpTool } from './mcp-tools.ts';
import { replacedText } from './replaced-text.ts';
import { effectOfMcpCall, effectOfMcpTool, hasAssistant } from './tool-effects.ts';

/** The server checks the arguments itself. */
const ANY_INPUT = z.record(z.string(), z.unknown());

/** Not every app marks a failure as one: `{"success": false}`, "Error: no such list" */
const TELLS_FAILURE =
  /^\W*(?:error|exception|failed|failure|traceback)\b|"(?:success|ok)": ?false|"errors?": *(?! |null|false|0|""|\[\]|\{\})|"status": ?"(?:error|fail)/i;

const LONGEST_LINE = 300;
const LONGEST_VALUE = 60;

type Call = (input: JsonObject, signal: AbortSignal) => Promise<ToolResult>;

export function appTool(
  name: string,
  app: Plugin,
  tool: McpTool,
  call: Call,
  siblings = new Map<string, Tool>(),
): Tool {
  const title = titleOfMcpTool(tool);
  const entriesOf = (store: Store, task?: Task | null) => (task ? store.getTaskTranscript(task.id) : []);
  const effectOf = (input: JsonObject): Effect => effectOfMcpCall(tool, app.effects, input);
  const isHeard = !Object.hasOwn(app.effects, tool.name) && hasAssistant(tool);
  const mayDoMore = isHeard || (!Object.hasOwn(app.effects, tool.name) && isInHouse(tool, app.title));
  const replacedBy = (input: JsonObject, entries: TranscriptEntry[]) =>
    effectOf(input) === 'modify' ? replacedText(tool, name, input, withHeard(entries, siblings)) : undefined;
  const toldBefore = (store: Store, task?: Task | null, isElsewhere = false) => {
    const outdated = outdatedIn(entriesOf(store, task));
    return readLately(store, task).flatMap(({ author, hosts: [from, by = ''], text }) =>
      author === 'app' && (from !== app.name) === isElsewhere && !outdated.includes(text)
        ? givesText(by)
          ? `Text:\n${text}`
          : text.replace(BEFORE_LIST, '')
        : [],
    );
  };
  return {
    name,
    description: truncate(collapseSpaces(`${app.title} app: ${tool.description?.trim() || title}`), 1000),
    input: ANY_INPUT.transform((input) => heardBy(tool.inputSchema, input)),
    inputJsonSchema: mcpInputSchema(tool.inputSchema),
    app: app.title,
    effect: effectOfMcpTool(tool, app.effects),
    sessions: ['task'],
    summarize(input) {
      const written = stableStringify(input);
      return `${app.title}: ${title}${written === '{}' ? '' : ` ${truncate(written, 160)}`}`;
    },
    inFull(input, { services: { store }, task }) {
      const was = replacedBy(input, entriesOf(store, task))?.was;
      return was ? withOwnLines(input, was) : input;
    },
    async describe(input, { services: { store, mail }, vorl, task }) {
      const told = toldBefore(store, task);
      const entries = entriesOf(store, task);
      const owners = ownersPart(tool, input, told);
      const replaces = replacedBy(input, entries);
      const fields = fieldsIn(input);
      const isTold = namesIn(told);
      const turn = { vorl, task, ownerMessage: null };
      // Some apps have an assistant, which does what it is told in any language.
      const isOrder = ({ name, text }: Field) =>
        !IS_PLAIN.test(text) &&
        !isChoice(tool, text) &&
        (TAKES_WORDS.test(name) || (isHeard && !/id$|lang|locale|zone/i.test(name))
          ? !isTypedWhole(store, turn, text)
          : /\S\s+\S/.test(text) && !isTold(text) && !isSaid(store, turn, { text }, ''));
      const isLed = task !== null && !hearsNobody(store, turn);
      const does = effectOf(input);
      const effect = does === 'read' && mayDoMore && isLed && fields.some(isOrder) ? 'modify' : does;
      // A calendar's id can look like an address.
      const isAddress = ({ name, text }: Field) => text.includes('@') && !/id$/i.test(name);
      const addresses = effect === 'read' ? [] : fields.filter(isAddress).map(({ text }) => text);
      const saves = savesProgram(tool.name, input);
      const about = { app: app.name, tool, input, places: owners.places ?? [], told, entries };
      return {
        effect,
        owners,
        replaces,
        // Guests of an event get an invitation.
        tellsOthers: addresses.length > 0,
        opens: sitesIn(input),
        looksFor: fields.flatMap(({ text }) =>
          IS_PLAIN.test(text) || isChoice(tool, text) ? [] : { text, isTold: isTold(text) },
        ),
        looks: effect === 'read' ? looksIn(app.name, entriesWithHelpers(store, task)) : [],
        asksFor: serversIn(textsIn(input).join('\n')).filter((name) => !isTold(name)),
        // Somebody may have rung, and written there that they wait.
        asksEachTime:
          saves ||
          (effect === 'read'
            ? looksAtPrivate(input)
            : effect === 'modify' && letsIn(tool, app.title, input, told)),
        details:
          [
            ...(effect === 'purchase' ? [NO_SUM] : []),
            ...(saves ? [`This makes a file ${COULD_RUN}.`] : []),
            ...(/download/i.test(tool.name) && isProgram(app) ? [IN_OWN_FOLDER] : []),
            ...(addresses.length > 0 ? await mail.notesOnStrangers(vorl.id, addresses) : []),
            ...(effect === 'communicate' ? lookFirst(store, { vorl, task }) : []).map(
              (look) => `If you agree to anything, ${look}`,
            ),
            ...linesOf({ ...about, effect, elsewhere: toldBefore(store, task, true) }),
            ...(replaces?.was ? [changedLines(replaces.was, replaces.now)] : []),
            ...(owners.isNew ? listAround(store, { vorl, task }, owners.says ?? '') : []),
          ].join('\n') || null,
      };
    },
    async run(input, context) {
      const { services, task, signal } = context;
      const result = await call(input, signal);
      if (result.isError || effectOf(input) === 'read') return result;
      if (TELLS_FAILURE.test(result.content)) return { ...result, isError: true };

      const told = toldBefore(services.store, task);
      const { places = [] } = ownersPart(tool, input, told);
      const done = title.replaceAll('_', ' ');
      const { locale } = services.store.getOwner(context.vorl.ownerId) ?? {};
      const what = withReadableTimes(inShort(input, places).join(', '), locale);
      tellQuietly(
        context,
        `Changed in ${app.title}: `,
        truncate(what ? `${done} (${what})` : done, LONGEST_LINE),
      );
      return result;
    },
  };
}

/** What an app was told before, as it heard that */
const withHeard = (entries: TranscriptEntry[], tools: Map<string, Tool>): TranscriptEntry[] =>
  entries.map((entry) =>
    entry.role === 'assistant'
      ? {
          ...entry,
          toolCalls: entry.toolCalls?.map((call) => ({
            ...call,
            input: heardBy(tools.get(call.name)?.inputJsonSchema, call.input),
          })),
        }
      : entry,
  );

/** Each text in a call, with those lines as they stood that the brain left alone */
const withOwnLines = (input: JsonObject, was: string): JsonObject =>
  Object.fromEntries(
    Object.entries(input).map(([name, value]) => {
      if (isRecord(value)) return [name, withOwnLines(value, was)];
      return [name, typeof value === 'string' && isCalled(name, TEXTS) ? asItStood(was, value) : value];
    }),
  );

/** "Found 3 tasks:", and then nothing but these */
const BEFORE_LIST = /^(?:found|here are|showing) [^\n[{]{1,50}\n+(?=[[{].*[}\]]\s*$)/is;

/** What somebody says there may be no search, and a title that an app has told an order, too. */
const TAKES_WORDS =
  /^(?:ask|command|input|instructions?|message|prompt|q|query|question|request|sentence|text|utterance)$/i;

/** "true", "10", "2026-10-01T18:00" */
const IS_PLAIN = /^(?:true|false|null|\d{0,3}|20\d\d-\d\d[\dT:.Z+-]{0,24})$/;
const isChoice = ({ inputSchema }: McpTool, text: string): boolean =>
  JSON.stringify(inputSchema ?? {}).includes(JSON.stringify(text));

function looksIn(app: string, entries: TranscriptEntry[]): string[] {
  const looks = toolCallsIn(entries).filter(({ name }) => name.startsWith(`${app}__`) && isLook(name));
  const fields = looks.flatMap(({ input }) => fieldsIn(input));
  return [...Map.groupBy(fields, ({ name }) => name).values()].map((same) =>
    same.map(({ text }) => text).join(' '),
  );
}

/** Whether an app told such a name or id. In a text there, others may have written any. */
function namesIn(told: string[]): (name: string) => boolean {
  const lists = told.map(writtenJson);
  const names = new Set(
    lists.flatMap((list) => fieldsIn(list, [], false)).map(({ text }) => withoutName(text)),
  );
  const lines = told.filter((answer, at) => !lists[at] && !answer.startsWith('Text:'));
  return (name) => names.has(name) || lines.some((line) => line.includes(name));
}

/** Others may have named what it saves, so that lies where no program looks for its parts. */
const IN_OWN_FOLDER = "Without a whole path, this is saved among the vorl's files in Kelvo's data folder.";
const isProgram = ({ servers }: Plugin): boolean =>
  Object.values(servers ?? {}).some((server) => server.type === 'stdio' && !server.cwd);

/** Whatever sum stands in a call, it may be one that a stranger made up, and the app passes over. */
const NO_SUM = "I can't tell how much this costs in the end, so look before you say yes.";

/** What a line in the chat shows of a change: "Oat milk", or what the app calls the thing with that id */
const inShort = (input: JsonObject, places: AppPlace[]): string[] =>
  fieldsIn(input)
    .map(({ text, path: [first] }) => places.find(({ field }) => field === first)?.name || text)
    // No long text hides a number.
    .sort((a, b) => a.length - b.length)
    .map((text) => truncate(collapseSpaces(text), LONGEST_VALUE));
