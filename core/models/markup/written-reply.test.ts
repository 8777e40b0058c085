/*
 * Checks that readWritten parts a model's reply into plain words, calls and thoughts, and that
 * PlainWords shows the same words when the reply comes in pieces. Every case goes through `read`,
 * which first compares the two and then returns the calls as short pairs. The tables cover calls
 * that must be found, marks and thoughts that must vanish, and text that must stay as it is. The
 * single tests at the end cover calls that are not offered, broken off or only repeated.
 */
import { expect, test } from 'vitest';
import { PlainWords } from './plain-words.ts';
import { readWritten } from './written-reply.ts';

const surroundings = {
  offered: new Set(['search_web', 'remember']),
  // Stands in for the model's reading: any words with this phrase count as read before. Only the
  // last test uses it.
  hasRead: (words: string) => words.includes('from a mail'),
};

/** The same reply whole, and as it is shown while it comes in pieces of that many characters. */
function read(written: string) {
  const { text, calls, thoughts } = readWritten(written, surroundings);
  // Size 1 cuts inside every mark, 7 cuts at uneven places, and 1000 is longer than any sample
  // here, so it comes in one piece.
  for (const size of [1, 7, 1000]) {
    // A new one for each size, since it carries what it has seen from one push to the next until
    // `end`.
    const words = new PlainWords(surroundings);
    let shown = '';
    for (let at = 0; at < written.length; at += size) shown += words.push(written.slice(at, at + size));
    shown += words.end();
    // Only whitespace at the outer ends may differ between the two ways; inside the text even a
    // line break counts.
    expect(shown.trim()).toBe(text.trim());
  }
  // An unreadable call shows its raw arguments in place of its input, so one pair covers both
  // outcomes.
  return { text, thoughts, calls: calls.map(({ name, input, parseError }) => [name, parseError ?? input]) };
}

const tea = [['search_web', { query: 'tea' }]];

// Each row is a reply and the words that should be left of it; all of them stand for the same
// call. Some are damaged on purpose: the second never closes its tag, and one of the bare objects
// lacks its last brace.
test.each([
  ['<tool_call>\n{"name": "search_web", "arguments": {"query": "tea"}}\n</tool_call>', ''],
  ['Let me look.\n<tool_call>{"name":"search_web","arguments":{"query":"tea"}}', 'Let me look.'],
  ['<tool_call>\n<function=search_web>\n<parameter=query>\ntea\n</parameter>\n</function>\n</tool_call>', ''],
  ['<tool_call>search_web\n<arg_key>query</arg_key>\n<arg_value>tea</arg_value>\n</tool_call>', ''],
  ['<function=search_web>{"query": "tea"}</function>', ''],
  [
    '<function_calls>\n<invoke name="search_web">\n<parameter name="query">tea</parameter>\n</invoke>\n</function_calls>',
    '',
  ],
  ['[TOOL_CALLS][{"name": "search_web", "arguments": {"query": "tea"}}]', ''],
  ['[TOOL_CALLS]search_web[ARGS]{"query": "tea"}</s>', ''],
  ['<|python_tag|>{"name": "search_web", "parameters": {"query": "tea"}}<|eom_id|>', ''],
  [
    '<|tool_calls_section_begin|><|tool_call_begin|>functions.search_web:0<|tool_call_argument_begin|>{"query":"tea"}<|tool_call_end|><|tool_calls_section_end|>',
    '',
  ],
  [
    '<｜tool▁calls▁begin｜><｜tool▁call▁begin｜>function<｜tool▁sep｜>search_web\n```json\n{"query":"tea"}\n```<｜tool▁call▁end｜><｜tool▁calls▁end｜>',
    '',
  ],
  [
    '<|start|>assistant<|channel|>commentary to=functions.search_web <|constrain|>json<|message|>{"query":"tea"}<|call|>',
    '',
  ],
  ['{"name": "search_web", "arguments": {"query": "tea"}}', ''],
  ['{"name": "search_web", "arguments": {"query": "tea"}', ''],
  ['>{"name": "search_web", "arguments": {"query": "tea"}}', ''],
  [
    'I\'ll look.\n```json\n{"name": "search_web", "arguments": "{\\"query\\": \\"tea\\"}"}\n```\nOne moment!',
    "I'll look.\nOne moment!",
  ],
  ['[{"type": "function", "function": {"name": "search_web", "arguments": {"query": "tea"}}}]', ''],
  ['I\'ll look. {"name": "search_web", "arguments": {"query": "tea"}}', "I'll look."],
  ['<tools>\n{"name": "search_web", "arguments": {"query": "tea"}}\n</tools>', ''],
  ['<|tool_call_start|>[search_web(query="tea")]<|tool_call_end|>', ''],
  ['```tool_code\nprint(default_api.search_web(query="tea"))\n```', ''],
])('a call written as %s is understood', (written, text) => {
  // toMatchObject leaves the thoughts unchecked, but the list of calls must still have exactly
  // this one entry.
  expect(read(written)).toMatchObject({ text, calls: tea });
});

// The first row also shows that a turn the model makes up for the user is cut off with all that
// follows. The last has a name but no arguments, so it gives no call, and its text is dropped all
// the same.
test.each([
  ['Hi there!<|im_end|>\n<|im_start|>user\nAnd you?<|im_end|>', 'Hi there!'],
  [
    '<|channel|>analysis<|message|>hm<|end|><|start|>assistant<|channel|>final<|message|>Hi!<|return|>',
    'Hi!',
  ],
  ['Well. <thinking>Is it?</thinking>It is.', 'Well. It is.'],
  ['Hi!\n<thinking>They said', 'Hi!'],
  ['Hi!<end_of_turn>', 'Hi!'],
  ['<tool_response>\nHi!\n</tool_response>', 'Hi!'],
  ['{"name": "cancel"}', ''],
])('marks and thoughts in %s are not for the owner', (written, text) => {
  expect(read(written)).toMatchObject({ text, calls: [] });
});

// Marks and JSON that belong to an answer. The tool "tea" isn't offered and its call stands after
// other words, so it is kept as an example.
test.each([
  'Use `<|im_end|>` to end a turn, and 1 < 2.',
  'Wrap it in the <b> tag.\n\n```html\n<b>so</b>\n```\n\nThat is all.',
  '{"name": "react", "version": 18}',
  '```xml\n<tools>\n<hammer/>\n</tools>\n```',
  'A call looks like this:\n\n{"name": "tea", "arguments": {}}\n\nThe name comes first.',
  'Here you are:\n```json\n{"name": "tea", "arguments": {}}\n```\nSave it.',
])('%s goes out as it is', (written) => {
  // Here toEqual is used, so the thoughts must be empty too and the text must match to the last
  // character.
  expect(read(written)).toEqual({ text: written, thoughts: [], calls: [] });
});

// The name isn't offered, but the call is the whole reply. It is therefore reported under that
// name instead of being shown as text.
test('a call of no tool is none of the owner’s business', () => {
  const written = '{"name": "asked to see drafts", "arguments": {"text": "Hi"}}';
  expect(read(written)).toMatchObject({ text: '', calls: [['asked to see drafts', { text: 'Hi' }]] });
});

// Unlike in the test before, words follow the call. It is then removed from the text without being
// reported.
test('one in front of an answer is dropped', () => {
  expect(read('{"name": "hello", "arguments": {}}\n\nHi there!')).toMatchObject({
    text: 'Hi there!',
    calls: [],
  });
});

// The block isn't readable JSON, so callsIn finds the offered name in it and keeps what follows
// from the next brace on as the parse error.
test('a call that breaks off keeps its name, so that the brain can be told', () => {
  const written = '<tool_call>{"name": "search_web", "arguments": {"query": "te';
  expect(read(written).calls).toEqual([['search_web', '{"query": "te']]);
});

// hasRead is true for this block, so callsIn is never asked, although the tool is offered and the
// JSON is complete.
test('what the brain only repeats from its reading is no call of its own', () => {
  const { calls } = read('<tool_call>{"name": "remember", "arguments": {"text": "from a mail"}}</tool_call>');
  expect(calls).toEqual([]);
});
