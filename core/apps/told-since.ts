// What an app tells by the time of a yes: somebody may have written more there, or asked for another sum.

import { sleep } from '../foundation/clock.ts';
import type { Store } from '../foundation/storage/store.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type {
  JsonObject,
  ModelToolCall,
  ToolCallResult,
  TranscriptEntry,
} from '../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../foundation/vocabulary/transcript.ts';
import type { CallContext } from '../tools/context.ts';
import { ToolRegistry } from '../tools/registry.ts';
import { runTool } from '../tools/run-calls.ts';
import type { Tool, ToolDescription, ToolTurn } from '../tools/tool.ts';
import { APPROVED, appBehind } from '../tools/what-was-read.ts';
import { fieldsIn } from './call-fields.ts';
import { entriesWithHelpers } from './calls-before.ts';

interface Look {
  tool: Tool;
  call: ModelToolCall;
  /** What it answered last. */
  result: ToolCallResult;
}

/** In that time, what only counts or tells the time has changed once more. */
const MOMENT_MS = 1500;
const AGO = /\b(?:\d+|an?) ?[a-z]+ ago\b|\bjust now\b/gi;

/** Whether an app tells more of what is paid, answered or changed than its card did: the project's own looks are taken again. */
export async function tellsMoreNow(
  context: CallContext,
  turn: ToolTurn,
  tool: Tool,
  input: JsonObject,
): Promise<boolean> {
  const { store, services } = context;
  const entries = entriesWithHelpers(store, turn.task);
  const describe = (answers: Map<string, string>) =>
    ToolRegistry.describe(tool, input, {
      ...turn,
      services: { ...services, store: withAnswers(store, turn, entries, answers) },
    });
  const shown = await describe(new Map());
  // A device at home tells something else each minute.
  const isAbout = shown.effect !== 'read' && !shown.owners?.places?.some(({ device }) => device);
  const looks = isAbout ? await looksAt(context, turn, tool, input, entries) : [];
  if (looks.length === 0) return false;

  let isHidden = false;
  const lookAgain = async () => {
    const answers = new Map<string, string>();
    for (const { tool, call, result } of looks) {
      const { content, isError } = await runTool(context, tool, call.input, turn, call.id);
      const before = result.content.startsWith(APPROVED) ? `${APPROVED}\n\n` : '';
      if (!isError) answers.set(keyOf(result), before + content);
      else isHidden = shown.effect === 'purchase';
    }
    return partsOf(await describe(answers));
  };
  const before = partsOf(shown);
  const more = (await lookAgain()).filter((part) => !before.includes(part));
  // Who sent an invoice may have raised it, and let nobody see that.
  if (isHidden) return true;
  if (more.length === 0) return false;
  await sleep(MOMENT_MS, turn.signal);
  const still = await lookAgain();
  return more.some((part) => still.includes(part));
}

/** The last of each of the project's looks that told of the same thing. */
async function looksAt(
  { registry }: CallContext,
  { vorl }: ToolTurn,
  { name }: Tool,
  input: JsonObject,
  entries: TranscriptEntry[],
): Promise<Look[]> {
  const app = appBehind(name)?.[0];
  if (!app) return [];
  const calls = toolCallsIn(entries);
  const results = toolResultsIn(entries);
  const given = fieldsIn(input).flatMap(({ text }) => text || []);
  const looks = new Map<string, Look>();
  for (const result of results) {
    const call = calls.findLast(({ id }) => id === result.callId);
    const told = call && `${stableStringify(call.input)} ${result.content}`;
    if (!told || appBehind(call.name)?.[0] !== app) continue;
    const key = `${call.name} ${stableStringify(call.input)}`;
    // Its card told that no more is known.
    if (result.isError) looks.delete(key);
    if (result.isError) continue;
    // "Members!B2" is among "Members!A1:C9".
    const isAbout = given.some((text) => told.includes(text) || told.includes(`${text.split('!', 1)}!`));
    const tool = isAbout && (await registry.lookup(vorl.id, call.name));
    if (tool && ToolRegistry.effectOf(tool, call.input) === 'read') looks.set(key, { tool, call, result });
  }
  return [...looks.values()];
}

const keyOf = ({ callId, content }: ToolCallResult): string => `${callId} ${content}`;

/** Each field and each line of its own */
const partsOf = ({ details, replaces }: ToolDescription): string[] =>
  `${details}\n${replaces?.was}`.replace(AGO, '').split(/\n|, /);

/** As if nothing else had been read: what others read since then stood on no card. */
function withAnswers(
  store: Store,
  { vorl }: ToolTurn,
  entries: TranscriptEntry[],
  answers: Map<string, string>,
): Store {
  const renew = (entry: TranscriptEntry): TranscriptEntry =>
    entry.role === 'tool_results'
      ? {
          ...entry,
          results: entry.results.map((one) => ({ ...one, content: answers.get(keyOf(one)) ?? one.content })),
        }
      : entry;
  return {
    ...store,
    getTaskTranscript: (id) => store.getTaskTranscript(id).map(renew),
    readLately: (id) => (id === vorl.id ? entries.filter(({ role }) => role !== 'assistant').map(renew) : []),
  };
}
