/*
 * Checks how a server's rejection changes the next request. learnFromError gets the error's
 * message and the refused parameters, returns amended ones, and notes in the quirks what it
 * learned. The other tests cover the choice of a reasoning level from an error's words and the
 * rewriting of a JSON schema into its strict form.
 */
import { expect, test } from 'vitest';
import {
  type ChatParams,
  learnFromError,
  levelAbove,
  type ModelQuirks,
  strictSchema,
} from './openai-parameters.ts';

/**
 * What each row starts from; the rows lay their own fields over it.
 */
const params: ChatParams = { model: 'gpt-6', messages: [], stream: false, max_completion_tokens: 9 };
const tools: ChatParams['tools'] = [
  { type: 'function', function: { name: 'a', description: '', parameters: {} } },
];
const schema = (strict: boolean): ChatParams['response_format'] => ({
  type: 'json_schema',
  json_schema: { name: 'result', schema: {}, strict },
});

// The columns are the server's message, the fields sent, the fields expected next, and the quirk
// learned. Schemas step down one stage per rejection: strict, then loose, then json_object. In the
// last row the new limit is the 4096 named in the message, not the refused 8000. A field set to
// undefined counts as absent, because toEqual ignores such keys.
test.each<[string, Partial<ChatParams>, Partial<ChatParams>, ModelQuirks]>([
  [
    "Function tools need reasoning_effort to be 'none' for this model.",
    { tools, reasoning_effort: 'medium' },
    { tools, reasoning_effort: 'none' },
    { toolsNeedNoEffort: true },
  ],
  [
    "Invalid schema for response_format 'result'.",
    { response_format: schema(true) },
    { response_format: schema(false) },
    { schemas: 'loose' },
  ],
  [
    'response_format json_schema is not supported.',
    { response_format: schema(false) },
    { response_format: { type: 'json_object' } },
    { schemas: 'json_object' },
  ],
  [
    "Unsupported value: 'none'. Supported values are: 'low', 'medium', and 'high'.",
    { reasoning_effort: 'none' },
    { reasoning_effort: 'low' },
    { lowEffort: 'low' },
  ],
  ['Unknown parameter: reasoning_effort', { reasoning_effort: 'none' }, {}, { noEffort: true }],
  [
    "'max_tokens' is not supported with this model.",
    { max_tokens: 9, max_completion_tokens: undefined },
    { max_completion_tokens: 9 },
    { wantsMaxTokens: false },
  ],
  [
    'max_tokens is too large: 8000. This model supports at most 4096 completion tokens.',
    { max_tokens: 8000, max_completion_tokens: undefined },
    { max_tokens: 4096, max_completion_tokens: undefined },
    { longestAnswer: 4096 },
  ],
])('"%s" teaches what to send', (message, sent, amended, learned) => {
  // Starts empty for each row, since learnFromError writes into it and the second check must see
  // this rejection's lesson alone.
  const quirks: ModelQuirks = {};
  expect(learnFromError({ message }, { ...params, ...sent }, quirks)).toEqual({ ...params, ...amended });
  expect(quirks).toEqual(learned);
});

test('other rejections teach nothing', () => {
  // Null means that there is nothing to amend, in contrast to a changed set of parameters.
  expect(learnFromError({ message: 'The prompt is too long.' }, params, {})).toBeNull();
});

test('a level is taken only when it is above the refused one', () => {
  // Both listed levels are above "none", and the lower one is taken.
  expect(levelAbove('Supported values include minimal, low', 'none')).toBe('minimal');
  expect(levelAbove('Supported values are: none, low', 'minimal')).toBeNull();
  // Naming a level isn't enough; this message doesn't list any supported values.
  expect(levelAbove('Low effort is better', 'none')).toBeNull();
});

test('a strict schema requires every property and allows no others, at every depth', () => {
  // One property is itself called "required", so the rewriting must tell a property's name from
  // the schema keyword of the same name.
  const person = {
    type: 'object',
    properties: { required: { type: 'string' }, b: { enum: ['x'] } },
    required: ['b'],
  };
  // The list now follows the order of the properties and also names the one that was optional
  // before.
  const strictPerson = { ...person, required: ['required', 'b'], additionalProperties: false };
  // The person sits inside the items of an array, which shows that the rewriting goes down through
  // lists. The outer object had no required list at all and gets one.
  expect(strictSchema({ type: 'object', properties: { people: { type: 'array', items: person } } })).toEqual({
    type: 'object',
    properties: { people: { type: 'array', items: strictPerson } },
    required: ['people'],
    additionalProperties: false,
  });
});
