// A tiny brain answers "hello" with a call, or with JSON that no tool asked for. It does better when it is only talked to.

import { isRecord, writtenJson } from '../../foundation/text/json.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import type { ToolSpec, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import { MADE_NO_SENSE } from '../../tools/check-call.ts';
import { QUESTION } from '../../tools/policy/requests.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { requests } from '../replies/requests.ts';
import { withText } from './chat-frame.ts';

/** After so many rounds of calls that made no sense, the next won't either. */
const MOST_SENSELESS_ROUNDS = 2;

/** When these fail, there was nothing to hang up or to pass on, and nothing to tell the owner of. */
const NOTHING_TO_TELL: ReadonlySet<string> = new Set<ToolName>(['end_call', 'answer_question']);

/** As tiny brains call the field that holds their answer, and a tool that would say it. */
const ANSWER = /^(?:(?:final|latest)_)?(?:answer|reply|response)(?:_question)?$/i;
const MESSAGE = /^(?:latest_)?message$/i;

/** The reply as the words that it wraps: `{"answer": "Yes!"}`, or a call of no tool but "final_answer" with the same. */
export function unwrapped(reply: TurnResult, tools: ToolSpec[], transcript: TranscriptEntry[]): TurnResult {
  const { text, toolCalls } = reply;
  const [call, ...others] = toolCalls;
  const asked = askedIn(transcript);
  // Shown beside its calls, the brain would write it in every answer from then on.
  if (call && text && isMachineTalk(text, asked, tools))
    return unwrapped(withText(reply, ''), tools, transcript);
  const isOffered = tools.some(({ name }) => name === call?.name);
  const isTool = isOffered && (call?.name !== 'answer_question' || 'question_id' in call.input);
  const isAnswer = call
    ? !isTool && !text && others.length === 0 && ANSWER.test(call.name)
    : !/\bjson\b/i.test(asked);
  const words = isAnswer && wrappedWords(call ? call.input : jsonIn(text));
  return words ? saying(reply, words) : reply;
}

export function saying(reply: TurnResult, text: string): TurnResult {
  const said = { text, toolCalls: [] };
  return { ...reply, ...said, stopReason: 'end', message: { role: 'assistant', ...said } };
}

function wrappedWords(value: unknown): string | null {
  // A single word in a list, or as a "message", may be the data that was asked for.
  const isSpeech = (words: unknown) => typeof words === 'string' && /\s/.test(words.trim());
  if (Array.isArray(value)) return value.length === 1 && isSpeech(value[0]) ? value[0] : null;
  if (!isRecord(value)) return null;
  if (isRecord(value.arguments)) return wrappedWords(value.arguments);
  const [[field = '', words] = [], ...others] = Object.entries(value);
  if (others.length > 0 || typeof words !== 'string') return null;
  return ANSWER.test(field) || (MESSAGE.test(field) && isSpeech(words)) ? words : null;
}

function jsonIn(text: string): unknown {
  return writtenJson(/^```\w*\n(.*)\n```$/s.exec(text.trim())?.[1] ?? text);
}

/** Whether the reply holds nothing that could be said or done, nor an attempt that could be put right. */
export function isFumble(
  { text, toolCalls, stopReason }: TurnResult,
  tools: ToolSpec[],
  transcript: TranscriptEntry[],
): boolean {
  if (stopReason === 'refusal' || stopReason === 'max_tokens') return false;
  if (toolCalls.length === 0) return isMachineTalk(text, askedIn(transcript), tools);
  // Words in place of arguments were meant as the answer.
  const isWords = (written?: string) => written !== undefined && /^[^{[]/.test(written);
  return toolCalls.every(({ parseError }) => tools.length === 0 || isWords(parseError));
}

function askedIn(transcript: TranscriptEntry[]): string {
  const asked = transcript.findLast(({ role }) => role === 'user');
  return asked?.role === 'user' ? asked.text : '';
}

/** The chat without the rounds at its end in which no call made sense, or only did and brought the same once more. */
export function beforeSenselessCalls(transcript: TranscriptEntry[]): TranscriptEntry[] {
  const last = transcript.at(-1);
  if (last?.role !== 'tool_results') return transcript;
  const before = transcript.slice(0, -2);
  const isSenseless = madeNoSense(last) || roundIn(transcript.slice(-2)) === roundIn(before.slice(-2));
  return isSenseless ? beforeSenselessCalls(before) : transcript;
}

/**
 * The chat without the calls of earlier turns that made no sense, or that only Kelvo can make where the brain is offered
 * few tools: a brain does as it did before.
 */
export function withoutOldFumbles(transcript: TranscriptEntry[], fewTools?: ToolSpec[]): TranscriptEntry[] {
  const lastTurn = transcript.findLastIndex(({ role }) => role === 'user');
  const isOffered = ({ name }: { name: string }) => !fewTools || fewTools.some((tool) => tool.name === name);
  const isFumble = (call?: TranscriptEntry, results?: TranscriptEntry) =>
    call?.role === 'assistant' &&
    !call.text &&
    results?.role === 'tool_results' &&
    (madeNoSense(results) || !call.toolCalls.some(isOffered));
  return transcript.filter(
    (entry, at) =>
      at > lastTurn || !(isFumble(entry, transcript[at + 1]) || isFumble(transcript[at - 1], entry)),
  );
}

function madeNoSense(entry: TranscriptEntry | undefined): boolean {
  return (
    entry?.role === 'tool_results' &&
    entry.results.every(
      ({ name, content, isError }) => isError && (MADE_NO_SENSE.test(content) || NOTHING_TO_TELL.has(name)),
    )
  );
}

function roundIn(entries: TranscriptEntry[]): string {
  return JSON.stringify(
    entries.map((entry) => {
      if (entry.role === 'assistant') return entry.toolCalls.map(({ name, input }) => [name, input]);
      return entry.role === 'tool_results' ? entry.results.map(({ content }) => content) : entry.text;
    }),
  );
}

export function isLostInCalls(transcript: TranscriptEntry[], rounds = MOST_SENSELESS_ROUNDS): boolean {
  return transcript.length - beforeSenselessCalls(transcript).length >= 2 * rounds;
}

/** Of the words in an answer; the time in it may be another. */
const SAME_AGAIN = 2 / 3;

/**
 * Finds what a reply repeats of its chat: the same words or, where the owner asks something, nearly the same answer as
 * before. What they want changed in a text leaves most of it.
 */
export function saysAgain(reply: string, transcript: TranscriptEntry[]): (entry: TranscriptEntry) => boolean {
  const isQuestion = requests(askedIn(transcript)).some((request) => QUESTION.test(request));
  return (entry) => {
    if (entry.role !== 'assistant' && entry.role !== 'user') return false;
    if (entry.text === reply) return true;
    return entry.role === 'assistant' && isQuestion && isMostlyFrom(entry.text, reply);
  };
}

export function isMostlyFrom(source: string, reply: string): boolean {
  const known = new Set(wordsOf(source));
  const words = wordsOf(reply);
  return words.filter((word) => known.has(word)).length > SAME_AGAIN * words.length;
}

/** How a call begins, also where the rest can't be read: `({name: "Add it up", arguments: [` */
const CALL = /^(?:json|\W)*\{\s*"?name"?\s*:\s*"[^"]*"\s*,\s*"?(?:arg\w*|function|parameters)"?\s*:/i;

/**
 * Whether the text is nothing but what tiny brains write in place of a call or an answer: a call, or JSON objects of which
 * one has only fields that the tools have too. Any other JSON is data.
 */
export function isMachineTalk(text: string, asked: string, tools: ToolSpec[]): boolean {
  if (/\bjson\b/i.test(asked)) return false;
  if (CALL.test(text.trim()) || tools.some(({ name }) => name === text.trim())) return true;
  const objects = text.split(/(?<=\})\s*(?=\{)/).map(jsonIn);
  if (!objects.every(isRecord)) return false;
  const known = new Set(tools.flatMap(({ inputSchema }) => Object.keys(inputSchema.properties ?? {})));
  const isKnown = (field: string) => known.has(field) || ANSWER.test(field);
  return objects.some(
    (object) =>
      Object.values(object).some((field) => MADE_NO_SENSE.test(String(field))) ||
      // What is written again without tools is what the brain has to say.
      (tools.length > 0 && Object.keys(object).every(isKnown)),
  );
}
