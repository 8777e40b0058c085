// What a chat-completions request says, for local servers and for the hosted services with their rules per model.

import { isRecord } from '../../foundation/text/json.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { REASONING_LEVELS, type ReasoningLevel, type TurnRequest } from '../model.ts';
import type { ChatMessage } from './openai-messages.ts';

const DEFAULT_OUTPUT_TOKENS = 8192;
const LONGEST_REMARK = 200;

export interface ChatParams {
  model: string;
  messages: ChatMessage[];
  stream: boolean;
  stream_options?: { include_usage: true };
  max_tokens?: number;
  max_completion_tokens?: number;
  temperature?: number;
  tools?: { type: 'function'; function: { name: string; description: string; parameters: JsonObject } }[];
  tool_choice?: 'auto';
  response_format?:
    | { type: 'json_object' }
    | { type: 'json_schema'; json_schema: { name: string; schema: unknown; strict: boolean } };
  reasoning_effort?: string;
  chat_template_kwargs?: Record<string, string>;
  logit_bias?: Record<string, number>;
  keep_alive?: string | number;
  store?: boolean;
}

/** What a model was found not to accept. */
export interface ModelQuirks {
  noStream?: boolean;
  cantThink?: boolean;
  /** Its template takes no tools or no system message, so these are put in words. */
  talk?: 'words' | 'words-without-system';
  /** The most tokens that it writes in one answer. */
  longestAnswer?: number;
  /** How that limit is to be sent; left out, it depends on the server. */
  wantsMaxTokens?: boolean;
  schemas?: 'loose' | 'json_object';

  // Hosted services tell of these.
  noEffort?: boolean;
  /** Sent in place of `none`. */
  lowEffort?: ReasoningLevel;
  toolsNeedNoEffort?: boolean;
}

export interface ServerTraits {
  /** The device's own server or brain, which takes a reasoning level for any model. */
  local: boolean;
  hosted: boolean;
  /** The service picks the model itself, so its name says nothing. */
  picksModel: boolean;
  keepAlive?: string | number | null;
  reasoningParam?: string | null;
  noThinkToken: number | null;
  quirks: ModelQuirks;
}

export function buildParams(
  model: string,
  messages: ChatMessage[],
  request: TurnRequest,
  server: ServerTraits,
): ChatParams {
  const { wantsMaxTokens = !server.hosted, longestAnswer = Infinity } = server.quirks;
  const limit = Math.min(request.maxOutputTokens ?? DEFAULT_OUTPUT_TOKENS, longestAnswer);
  const params: ChatParams = {
    model,
    messages,
    ...(wantsMaxTokens ? { max_tokens: limit } : { max_completion_tokens: limit }),
    stream: false,
  };
  if (request.jsonSchema) {
    const isBrief = server.local && request.isVerdict;
    const schema = isBrief ? withShortTexts(request.jsonSchema) : request.jsonSchema;
    params.response_format = responseFormat(schema, server);
    // Left out, Ollama takes 1, whatever the model's own settings say, and a small model then throws dice.
    if (isBrief) params.temperature = 0;
  } else if (request.tools.length > 0) {
    params.tools = request.tools.map(({ name, description, inputSchema }) => ({
      type: 'function',
      function: { name, description, parameters: inputSchema },
    }));
    params.tool_choice = 'auto';
  }
  if (server.hosted) return hostedParams(params, request, server);

  if (server.reasoningParam && request.effort) {
    const level = request.quick && request.effort === 'low' ? 'minimal' : request.effort;
    params.chat_template_kwargs = { [server.reasoningParam]: level };
  }
  if (server.local) {
    const effort = request.effort === 'low' ? 'none' : (request.effort ?? 'medium');
    params.reasoning_effort = server.quirks.cantThink ? undefined : effort;
    params.keep_alive = server.keepAlive ?? undefined;
  }
  if (request.noThinking && server.noThinkToken !== null) {
    params.logit_bias = { [server.noThinkToken]: -100 };
  }
  return params;
}

function responseFormat(schema: JsonObject, { hosted, quirks }: ServerTraits): ChatParams['response_format'] {
  if (quirks.schemas === 'json_object') return { type: 'json_object' };
  return {
    type: 'json_schema',
    json_schema: {
      name: 'result',
      schema: hosted ? strictSchema(schema) : schema,
      strict: quirks.schemas !== 'loose',
    },
  };
}

/** A small model may go on and on in a text, until there is no room left to end its JSON. */
function withShortTexts(schema: JsonObject): JsonObject {
  return JSON.parse(JSON.stringify(schema), (_, value) =>
    isRecord(value) && value.type === 'string' && !value.enum
      ? { ...value, maxLength: LONGEST_REMARK }
      : value,
  );
}

function hostedParams(params: ChatParams, request: TurnRequest, server: ServerTraits): ChatParams {
  const { quirks } = server;
  // Whoever owns the key could read there what is stored.
  const hosted: ChatParams = { ...params, store: false };
  const takesEffort = server.picksModel || /^(o\d|gpt-5|gpt-6)/i.test(params.model);
  if (request.effort && takesEffort && !quirks.noEffort) {
    hosted.reasoning_effort = request.effort === 'low' ? (quirks.lowEffort ?? 'none') : request.effort;
  }
  if (hosted.tools && quirks.toolsNeedNoEffort) hosted.reasoning_effort = 'none';
  return hosted;
}

export interface Rejection {
  message: string;
  param?: string | null;
}

type Lesson = (rejection: Rejection, params: ChatParams, quirks: ModelQuirks) => ChatParams | null;

/** Reads from a rejection what the model doesn't accept, remembers it, and gives what to send instead. */
export const learnFromError: Lesson = (rejection, params, quirks) =>
  learnToolsWithoutEffort(rejection, params, quirks) ??
  learnLooserSchema(rejection, params, quirks) ??
  learnEffort(rejection, params, quirks) ??
  learnLongestAnswer(rejection, params, quirks) ??
  learnOutputLimit(rejection, params, quirks);

const learnToolsWithoutEffort: Lesson = ({ message }, params, quirks) => {
  if (!params.tools || params.reasoning_effort === 'none') return null;
  if (![/tool/i, /reasoning_effort/i, /\bnone\b/i].every((word) => word.test(message))) return null;
  quirks.toolsNeedNoEffort = true;
  return { ...params, reasoning_effort: 'none' };
};

const learnLooserSchema: Lesson = ({ message }, params, quirks) => {
  const format = params.response_format;
  if (format?.type !== 'json_schema') return null;
  if (!/invalid schema|json_schema|response_format|structured output/i.test(message)) return null;
  if (format.json_schema.strict) {
    quirks.schemas = 'loose';
    const json_schema = { ...format.json_schema, strict: false };
    return { ...params, response_format: { ...format, json_schema } };
  }
  quirks.schemas = 'json_object';
  return { ...params, response_format: { type: 'json_object' } };
};

const learnEffort: Lesson = ({ message, param }, params, quirks) => {
  const effort = params.reasoning_effort;
  if (!effort) return null;
  const namesEffort = /reasoning_effort/i.test(message);
  const refusesValue = /unsupported value/i.test(message) && message.includes(`'${effort}'`);
  if (namesEffort || refusesValue || param === 'reasoning_effort') {
    const accepted = levelAbove(message, effort);
    if (accepted) {
      quirks.lowEffort = accepted;
      return { ...params, reasoning_effort: accepted };
    }
  }
  if (!namesEffort) return null;
  quirks.noEffort = true;
  return { ...params, reasoning_effort: undefined };
};

/** "max_tokens is too large: 8000. This model supports at most 4096 completion tokens." */
const TOO_LONG_AN_ANSWER =
  /max_(?:completion_)?tokens.*(?:at most|up to|less than|equal to|<=|\[\d+,)\D{0,5}(\d{3,})/is;

const learnLongestAnswer: Lesson = ({ message }, params, quirks) => {
  const limit = params.max_completion_tokens ? 'max_completion_tokens' : 'max_tokens';
  const most = Number(TOO_LONG_AN_ANSWER.exec(message)?.[1]);
  if (!(most < (params[limit] ?? 0))) return null;
  quirks.longestAnswer = most;
  return { ...params, [limit]: most };
};

const learnOutputLimit: Lesson = ({ message }, params, quirks) => {
  if (params.max_completion_tokens && /max_completion_tokens/i.test(message)) {
    quirks.wantsMaxTokens = true;
    return { ...params, max_tokens: params.max_completion_tokens, max_completion_tokens: undefined };
  }
  if (params.max_tokens && /max_tokens/i.test(message)) {
    quirks.wantsMaxTokens = false;
    return { ...params, max_tokens: undefined, max_completion_tokens: params.max_tokens };
  }
  return null;
};

/** The lowest level that the message says is supported, when it is above the one that was refused. */
export function levelAbove(message: string, current: string): ReasoningLevel | null {
  const supported = /supported values (?:are|include):?\s*(.*)/is.exec(message)?.[1] ?? '';
  const lowest = REASONING_LEVELS.find((level) => new RegExp(`\\b${level}\\b`, 'i').test(supported));
  if (!lowest) return null;
  return REASONING_LEVELS.indexOf(lowest) > REASONING_LEVELS.indexOf(current as ReasoningLevel)
    ? lowest
    : null;
}

/** The schema as strict output wants it: every object names all its properties as required and allows no others. */
export function strictSchema(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(strictSchema);
  if (!isRecord(schema)) return schema;

  const strict: JsonObject = {};
  for (const [key, value] of Object.entries(schema)) {
    if (key === 'properties' && isRecord(value)) strict[key] = mapValues(value, strictSchema);
    else if (key === 'required' || key === 'enum' || key === 'const') strict[key] = value;
    else strict[key] = strictSchema(value);
  }
  if (isRecord(strict.properties)) {
    strict.required = Object.keys(strict.properties);
    strict.additionalProperties = false;
  } else if (strict.type === 'object') {
    strict.additionalProperties ??= false;
  }
  return strict;
}

function mapValues(object: JsonObject, change: (value: unknown) => unknown): JsonObject {
  return Object.fromEntries(Object.entries(object).map(([key, value]) => [key, change(value)]));
}
