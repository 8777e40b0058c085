// A tool of an app, as a vorl's projects use it.

import { z } from 'zod';
import type { McpTool } from '#platform/mcp-client';
import { COULD_RUN } from '../files/plain-files.ts';
import type { Store } from '../foundation/storage/store.ts';
import { changedLines } from '../foundation/text/changed-lines.ts';
import { writtenJson } from '../foundation/text/json.ts';
import { collapseSpaces, stableStringify, truncate } from '../foundation/text/text.ts';
import type { JsonObject, Plugin, Task } from '../foundation/vocabulary/records.ts';
import { lookFirst } from '../tools/agreeing.ts';
import { serversIn, textsIn } from '../tools/private-words.ts';
import { tellQuietly } from '../tools/quiet-lines.ts';
import { listAround } from '../tools/seen-on-cards.ts';
import type { AppPlace, Tool, ToolResult } from '../tools/tool.ts';
import { linksIn } from '../tools/web-links.ts';
import { readLately } from '../tools/what-was-read.ts';
import { looksAtPrivate, savesProgram, sitesIn } from './app-places.ts';
import { type Field, fieldsIn, givesText, withoutName } from './call-fields.ts';
import { answersAbout, outdatedIn, rowsAt, stepsBefore } from './calls-before.ts';
import { letsIn } from './entrances.ts';
import { mcpInputSchema, ownersPart, titleOfMcpTool } from './mcp-tools.ts';
import { replacedText } from './replaced-text.ts';
import { allToldOf, isMark, isPerson, tellsOf } from './things-told.ts';
import { effectOfMcpCall, effectOfMcpTool } from './tool-effects.ts';

/** The server checks the arguments itself. */
const ANY_INPUT = z.record(z.string(), z.unknown());

/** Not every app marks a failure as one: `{"success": false}`, "Error: no such list" */
const TELLS_FAILURE =
  /^\W*(?:error|exception|failed|failure|traceback)\b|"(?:success|ok)": ?false|"errors?": *(?! |null|false|0|""|\[\]|\{\})|"status": ?"(?:error|fail)/i;

const LONGEST_LINE = 300;
const LONGEST_VALUE = 60;

type Call = (input: JsonObject, signal: AbortSignal) => Promise<ToolResult>;

export function appTool(name: string, app: Plugin, tool: McpTool, call: Call): Tool {
  const title = titleOfMcpTool(tool);
  const toldBefore = (store: Store, task?: Task | null, isElsewhere = false) => {
    const outdated = task ? outdatedIn(store.getTaskTranscript(task.id)) : [];
    return readLately(store, task).flatMap(({ author, hosts: [from, by = ''], text }) =>
      author === 'app' && (from !== app.name) === isElsewhere && !outdated.includes(text)
        ? givesText(by)
          ? `Text:\n${text}`
          : text
        : [],
    );
  };
  return {
    name,
    description: truncate(collapseSpaces(`${app.title} app: ${tool.description?.trim() || title}`), 1000),
    input: ANY_INPUT,
    inputJsonSchema: mcpInputSchema(tool.inputSchema),
    app: app.title,
    effect: effectOfMcpTool(tool, app.effects),
    sessions: ['task'],
    summarize(input) {
      const written = stableStringify(input);
      return `${app.title}: ${title}${written === '{}' ? '' : ` ${truncate(written, 160)}`}`;
    },
    async describe(input, { services: { store, mail }, vorl, task }) {
      const told = toldBefore(store, task);
      const owners = ownersPart(tool, input, told);
      const effect = effectOfMcpCall(tool, app.effects, input);
      const replaces =
        effect === 'modify' && task
          ? replacedText(tool, name, input, () => store.getTaskTranscript(task.id))
          : undefined;
      // A calendar's id can look like an address.
      const texts = fieldsIn(input).flatMap((field) =>
        field.text.includes('@') && !/id$/i.test(field.name) ? field.text : [],
      );
      const isSeen = effect !== 'read' && texts.length > 0;
      const strangers = isSeen ? await mail.notesOnStrangers(vorl.id, texts) : [];
      const changed = replaces?.was ? [changedLines(replaces.was, replaces.now)] : [];
      const entries = task ? store.getTaskTranscript(task.id) : [];
      const saves = savesProgram(tool.name, input);
      const isAnswer = effect === 'purchase' || effect === 'communicate';
      const isMeant = ({ name, path: [first] }: Field) =>
        isPerson(name) || owners.places?.some(({ field }) => field === first);
      const fields = fieldsIn(input);
      const ids = fields.flatMap((field) => [
        isMeant(field) || isMark(field.text) ? field.text : '',
        ...linksIn(field.text),
      ]);
      const before = stepsBefore(ids.filter(Boolean), entries, effect === 'purchase' ? app.name : undefined);
      const meant = [...ids, ...before.flatMap(({ ids }) => ids)].filter(Boolean);
      const answered = isAnswer || saves ? answersAbout(meant, app.name, entries) : [];
      const elsewhere = lists(toldBefore(store, task, true));
      const toldThere =
        effect === 'read' && !saves
          ? []
          : [
              ...allToldOf(meant, told, answered),
              ...allToldOf(meant.filter(isRare), elsewhere, []).map((line) => `In another app: ${line}`),
              ...rowsAt(input, app.name, entries),
              ...before.map(({ text }) => `I did before: ${text}`),
            ];
      const given = fieldsOf(
        input,
        mcpInputSchema(tool.inputSchema),
        owners.places ?? [],
        tellsOf(told, toldThere),
      );
      const isTold = namesIn(told);
      const looksFor = fields.flatMap(({ text }) =>
        IS_PLAIN.test(text) || isChoice(tool, text) ? [] : { text, isTold: isTold(text) },
      );
      return {
        effect,
        owners,
        replaces,
        // Guests of an event get an invitation.
        tellsOthers: isSeen,
        opens: sitesIn(input),
        looksFor,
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
            ...strangers,
            ...(effect === 'communicate' ? lookFirst(store, { vorl, task }) : []).map(
              (look) => `If you agree: ${look}`,
            ),
            ...toldThere.map((line) => `> ${line.replace(LINE_END, ' ')}`),
            ...(effect === 'delete' && toldThere.length === 0 && !given.includes(' (') ? [NOT_TOLD] : []),
            ...(isAnswer ? [GOES_OUT] : []),
            given,
            ...changed,
            ...(owners.isNew ? listAround(store, task, owners.says ?? '') : []),
          ].join('\n') || null,
      };
    },
    async run(input, context) {
      const { services, task, signal } = context;
      const result = await call(input, signal);
      if (result.isError || effectOfMcpCall(tool, app.effects, input) === 'read') return result;
      if (TELLS_FAILURE.test(result.content)) return { ...result, isError: true };

      const told = toldBefore(services.store, task);
      const { places = [] } = ownersPart(tool, input, told);
      const done = title.replaceAll('_', ' ');
      const what = inShort(input, places).join(', ');
      tellQuietly(
        context,
        `Changed in ${app.title}: `,
        truncate(what ? `${done} (${what})` : done, LONGEST_LINE),
      );
      return result;
    },
  };
}

/** "true", "10", "2026-10-01T18:00" */
const IS_PLAIN = /^(?:true|false|null|\d{0,3}|20\d\d-\d\d[\dT:.Z+-]{0,24})$/;
const isChoice = ({ inputSchema }: McpTool, text: string): boolean =>
  JSON.stringify(inputSchema ?? {}).includes(JSON.stringify(text));

/** Whether an app told such a name or id. In a text there, others may have written any. */
function namesIn(told: string[]): (name: string) => boolean {
  const lists = told.map(writtenJson);
  const names = new Set(
    lists.flatMap((list) => fieldsIn(list, [], false)).map(({ text }) => withoutName(text)),
  );
  const lines = told.filter((answer, at) => !lists[at] && !answer.startsWith('Text:'));
  return (name) => names.has(name) || lines.some((line) => line.includes(name));
}

/** "2" is something else in each app. */
const isRare = (id: string): boolean => /^(?=.*\d).{5}/.test(id);

/** Any other text can go on for long behind an id, and its lines stand beside that. */
const lists = (told: string[]): string[] => told.filter(writtenJson);

/** Others may have named what it saves, so that lies where no program looks for its parts. */
const IN_OWN_FOLDER = "Without a whole path, this is saved among the vorl's files in Kelvo's data folder.";
const isProgram = ({ servers }: Plugin): boolean =>
  Object.values(servers ?? {}).some((server) => server.type === 'stdio' && !server.cwd);

/** Whatever sum stands in a call, it may be one that a stranger made up, and the app passes over. */
const NO_SUM = "I can't tell how much this costs in the end, so look before you say yes.";

/** "index: 1" */
const NOT_TOLD = 'Nothing told me what that is, so look there before you say yes.';

/** No text that goes out can look like what the app told. */
const GOES_OUT = 'What the app gets, down to the last line:';

/** What a line in the chat shows of a change: "Oat milk", or what the app calls the thing with that id */
const inShort = (input: JsonObject, places: AppPlace[]): string[] =>
  fieldsIn(input)
    .map(({ text, path: [first] }) => places.find(({ field }) => field === first)?.name || text)
    // No long text hides a number.
    .sort((a, b) => a.length - b.length)
    .map((text) => truncate(collapseSpaces(text), LONGEST_VALUE));

/** Also those that a page shows as one: what follows would look like a field. Below empty ones, it would be out of sight. */
const LINE_END = /\s*[\n\v\f\r\u0085\u2028\u2029]\s*/g;

/**
 * All that the app is given, for its card. What is cut there is the middle of a long text, never whom it is for, however many
 * fields a brain adds of its own.
 */
function fieldsOf(
  input: JsonObject,
  { properties }: JsonObject,
  places: AppPlace[],
  tells: (place: string) => string[],
): string {
  const lines = Object.entries(input).map(([name, value]) => {
    const written = typeof value === 'string' ? value : stableStringify(value);
    const isOwn = !Object.hasOwn(Object(properties), name);
    const people = fieldsIn(value, [name]).filter((field) => isPerson(field.name) || isMark(field.text));
    const meant = [
      ...places.flatMap(({ field, key }) => (field === name ? key : [])),
      ...people.map(({ path, text }) => `${path.join('.')}: ${text}`),
    ];
    const known = [...new Set([...new Set(meant)].flatMap(tells))].join(', ');
    const about = isOwn && Object.keys(Object(properties)).length > 0 ? 'No field of this app: ' : '';
    return { isOwn, line: `${about}${name}: ${written}${known && ` (${known})`}`.replace(LINE_END, '\n  ') };
  });
  const sorted = lines.toSorted((a, b) => +a.isOwn - +b.isOwn || a.line.length - b.line.length);
  return sorted.map(({ line }) => line).join('\n');
}
