// A brain holds so many tokens and no more. Its prompt, the tools, the chat and the answer share them.

import { truncateMiddle } from '../foundation/text/text.ts';
import { clamp } from '../foundation/vocabulary/clamp.ts';
import type { JsonObject, ToolSpec, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import type { TurnRequest } from './model.ts';

const USUAL_ANSWER = 8192;
/** What a chat template adds. */
const TEMPLATE_TOKENS = 100;
const PICTURE_TOKENS = 1000;
/** A text isn't shortened below this many characters while others are longer. */
const SHORTEST_TEXT = 500;
/** What a runtime note of that length takes. */
const SHORT_NOTE = 200;

/** A careful estimate: English has four letters to a token, other alphabets two, and Chinese hardly more than one. */
export function tokensIn(text: string): number {
  let tokens = 0;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    tokens += code < 0x80 ? 0.28 : code < 0x2e80 ? 0.5 : 1;
  }
  return Math.ceil(tokens);
}

/** What a request takes together with its answer, as far as can be told without the model. */
export function tokensOfRequest({ system, tools, transcript, maxOutputTokens = 0 }: TurnRequest): number {
  return frameTokens(system, tools) + sumOf(transcript) + maxOutputTokens;
}

type RequestFrame = Pick<TurnRequest, 'system' | 'tools' | 'maxOutputTokens'>;

/** The tokens that a chat may take beside its frame and the room for an answer, or those that it has to. */
export function tokensForChat(contextTokens: number, frame: RequestFrame, needed = 0): number {
  const { system, tools } = fittingFrame(frame, contextTokens, needed);
  const left = contextTokens - frameTokens(system, tools);
  const { maxOutputTokens = USUAL_ANSWER } = frame;
  return Math.max(
    left - Math.min(maxOutputTokens, Math.floor(contextTokens / 4)),
    Math.min(needed, left - shortAnswer(contextTokens)),
  );
}

/** When the owner wrote a lot, the answer gets no more than that. */
const shortAnswer = (contextTokens: number) => Math.floor(contextTokens / 12);

/** The request as the brain can take it: unchanged while all of it fits. */
export function fittingRequest(request: TurnRequest, contextTokens: number | null | undefined): TurnRequest {
  if (!contextTokens) return request;
  const frame = request.jsonSchema ? { ...request, tools: [] } : request;
  const asked = request.transcript.slice(startOfTurn(request.transcript));
  const needed = sumOf(asked.filter(({ role }) => role === 'user')) + SHORT_NOTE;
  const { system, tools } = fittingFrame(frame, contextTokens, needed);
  const transcript = fittingTranscript(request.transcript, tokensForChat(contextTokens, frame, needed));
  const left = contextTokens - frameTokens(system, tools) - sumOf(transcript);
  const wanted = request.maxOutputTokens ?? USUAL_ANSWER;
  const limit = left < wanted && { maxOutputTokens: Math.max(Math.floor(left), 64) };
  return { ...request, system, tools: request.jsonSchema ? request.tools : tools, transcript, ...limit };
}

/** Where the owner's newest messages begin: several may be answered together. */
function startOfTurn(transcript: TranscriptEntry[]): number {
  const last = transcript.findLastIndex(({ role }) => role === 'user');
  return transcript.slice(0, last).findLastIndex(({ role }) => role !== 'user') + 1;
}

const frameTokens = (system: string, tools: ToolSpec[]) =>
  TEMPLATE_TOKENS + tokensIn(system) + (tools.length > 0 ? tokensIn(JSON.stringify(tools)) : 0);

/**
 * The frame leaves the chat a third of the context at least, and more when the owner wrote more: tools lose their
 * explanations first, then the longest go.
 */
function fittingFrame({ system, tools }: RequestFrame, contextTokens: number, needed: number) {
  const spare = contextTokens - shortAnswer(contextTokens) - needed;
  const room = clamp(spare, contextTokens / 4, (contextTokens * 5) / 12);
  if (frameTokens(system, tools) <= room) return { system, tools };

  const slim = tools.map((tool) => ({ ...tool, inputSchema: withoutDescriptions(tool.inputSchema) }));
  const longestFirst = slim.toSorted((a, b) => JSON.stringify(b).length - JSON.stringify(a).length);
  const left = new Set(slim);
  for (const tool of longestFirst) {
    if (frameTokens(system, [...left]) <= room) break;
    left.delete(tool);
  }
  return { system: shortened(system, room - TEMPLATE_TOKENS), tools: slim.filter((tool) => left.has(tool)) };
}

/** A schema without its explanations. A field that is itself called "description" stays. */
export function withoutDescriptions(schema: JsonObject): JsonObject {
  return JSON.parse(JSON.stringify(schema), (key, value) =>
    key === 'description' && typeof value === 'string' ? undefined : value,
  );
}

/**
 * First what tools answered is shortened, and the oldest before the newest; then older turns go, but for the first entry,
 * which says what came before. What was said last is cut only when it is too long by itself.
 */
function fittingTranscript(transcript: TranscriptEntry[], room: number): TranscriptEntry[] {
  if (sumOf(transcript) <= room) return transcript;
  const lastTurn = startOfTurn(transcript);
  const isEarlier = (at: number) => at > 0 && at < lastTurn;
  let entries = shortenedInTurn(transcript, room, ({ role }) => role === 'tool_results');
  entries = shortenedInTurn(entries, room, ({ role }, at) => role === 'user' && isEarlier(at));

  let start = 1;
  while (start < lastTurn && sumOf(entries) - sumOf(entries.slice(1, start)) > room) start++;
  // Results can't stand without their call.
  while (start < lastTurn && entries[start]?.role === 'tool_results') start++;
  entries = start > 1 ? [...entries.slice(0, 1), ...entries.slice(start)] : entries;
  entries = shortenedInTurn(entries, room, ({ role }) => role === 'note' || role === 'tool_results');
  return shortenedInTurn(entries, room, ({ role }) => role === 'user');
}

function shortenedInTurn(
  entries: TranscriptEntry[],
  room: number,
  mayBeShorter: (entry: TranscriptEntry, at: number) => boolean,
): TranscriptEntry[] {
  let excess = sumOf(entries) - room;
  const shorten = (text: string) => {
    if (excess <= 0) return text;
    const tokens = tokensIn(text);
    const short = shortened(text, tokens - excess);
    excess -= tokens - tokensIn(short);
    return short;
  };
  return entries.map((entry, at) => {
    if (excess <= 0 || !mayBeShorter(entry, at)) return entry;
    if (entry.role !== 'tool_results') return { ...entry, text: shorten(entry.text) };
    return {
      ...entry,
      results: entry.results.map((result) => ({ ...result, content: shorten(result.content) })),
    };
  });
}

function shortened(text: string, tokens: number): string {
  const share = tokens / tokensIn(text);
  return share >= 1 ? text : truncateMiddle(text, Math.max(SHORTEST_TEXT, Math.floor(text.length * share)));
}

function sumOf(entries: TranscriptEntry[]): number {
  return entries.reduce((sum, entry) => sum + tokensOf(entry), 0);
}

function tokensOf(entry: TranscriptEntry): number {
  switch (entry.role) {
    case 'tool_results':
      return entry.results.reduce((sum, { content }) => sum + 10 + tokensIn(content), 0);
    case 'assistant':
      return (
        10 +
        tokensIn(entry.text) +
        (entry.toolCalls.length > 0 ? tokensIn(JSON.stringify(entry.toolCalls)) : 0)
      );
    case 'user':
      return (
        10 + tokensIn(entry.text) + PICTURE_TOKENS * (entry.images ?? []).filter(({ data }) => data).length
      );
    case 'note':
      return 30 + tokensIn(entry.text);
  }
}
