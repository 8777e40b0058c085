// What a server hands on of a model's own marks is none of the owner's business: signs that end a turn, names of
// channels, thoughts in the middle of a reply, and calls of tools. The calls are meant, so they are read.

import { callsIn, type WrittenCall } from './written-calls.ts';

export interface WrittenReply {
  /** The plain words. */
  text: string;
  calls: WrittenCall[];
  thoughts: string[];
}

export interface Surroundings {
  /** The names of the tools that the model may call. */
  offered: ReadonlySet<string>;
  /** Whether the model has read these very words: then it repeats them, and calls nothing. */
  hasRead(words: string): boolean;
}

const TAGS = 'think|thinking|thought|reasoning';

/** From here on a reply may hold more than plain words. */
const MARKUP = new RegExp(
  [
    '<[|｜]',
    `</?(?:\\w+:)?(?:tool_calls?|function_calls?|function|invoke|${TAGS}|start_of_turn|end_of_turn|s)\\b[^\\n<]{0,80}>`,
    '\\[(?:TOOL_CALLS|/?THINK|/?INST)\\]',
    '\\n[ \\t]*(?:```|\\[?[ \\t]*\\{)',
  ].join('|'),
);

/** The end of a text with which such a mark may have begun. */
const BEGUN_MARKUP =
  /(?:<[^\s<>]{0,30}(?: name=[^\n<>]{0,60})?|\[[/A-Z_]{0,11}|\n[ \t]*(?:`{0,2}|\[[ \t]*))$/;

/** Some models go on to write what the others say next. */
const NEXT_TURN =
  /<\|im_start\|>(?:user|system|tool)|<start_of_turn>user|<\|start_header_id\|>user|<\|user\|>/;

/** One that is never closed goes on to the end, if it stands on a line of its own. */
const THOUGHTS = [
  new RegExp(`(?<!\`)<(${TAGS})>(.*?)</\\1>`, 'gs'),
  new RegExp(`(?<=\\n[ \\t]*)<(${TAGS})>(.*)$`, 'gs'),
  /(<\|channel\|>)analysis[^<]*<\|message\|>(.*?)(?=<\|(?:end|start|channel|call|return)\|>|$)/gs,
];

/** Between these marks stands a call and nothing else. */
const MARKED_CALLS = [
  /(?<!`)<((?:\w+:)?(?:tool_call|function_call))>(.*?)(?:<\/\1>|(?=<\1>)|$)/gs,
  /(?<!`)<(function|(?:\w+:)?invoke)((?:=| name=)[^\n>]+>.*?)(?:<\/\1>|(?=<\1\b)|$)/gs,
  /(\[TOOL_CALLS\])(.*?)(?=\[TOOL_CALLS\]|<\/s>|$)/gs,
  /(<[|｜](?:tool[_▁]call(?:[_▁]begin)?|python_tag)[|｜]>)(.*?)(?:<[|｜]\/?(?:tool[_▁]call(?:[_▁]end)?|eom_id|eot_id)[|｜]>|$)/gs,
  /(to=functions\.)(.*?)(?:<\|(?:call|end|start)\|>|$)/gs,
];

/** A call without any marks. Only its shape tells, and that the tool exists. */
const BARE_CALL =
  /\n[ \t]*(```\w*\s*)?\[?\s{0,40}\{\s{0,40}(?:"(?:id|type)"\s*:\s*"[^"]*"\s*,\s*)*"(?:name|function|tool)"\s*:\s*(?:\{\s*"name"\s*:\s*)?"([\w-]+)"\s*,\s*"(?:arguments|parameters|args|input)"\s*:/;

/** Whoever explains them puts them between backticks. */
const MARKS = new RegExp(
  `(?<!\`)(?:${[
    '<\\|(?:im_start|start|channel|constrain)\\|>\\s*\\w*',
    '<\\|start_header_id\\|>\\w*<\\|end_header_id\\|>',
    '<[|｜][\\w▁/]{1,40}[|｜]>',
    '<(?:start|end)_of_turn>(?:model)?',
    '</s>\\s*$',
    '\\[/?INST\\]',
    `</?(?:\\w+:)?(?:tool_calls?|function_calls?|${TAGS})>`,
  ].join('|')})`,
  'g',
);

/** `before` is the character in front of the text, when it is only the rest of a reply. */
export function readWritten(
  written: string,
  { offered, hasRead }: Surroundings,
  before = '\n',
): WrittenReply {
  const whole = before + written;
  if (!MARKUP.test(whole)) return { text: written, calls: [], thoughts: [] };

  const calls: WrittenCall[] = [];
  const thoughts: string[] = [];
  const takeCalls = (words: string, block: string) => {
    if (hasRead(block.trim())) return words;
    if (offered.size > 0) calls.push(...callsIn(block.trim(), offered));
    return '';
  };

  const next = whole.search(NEXT_TURN);
  let text = next < 0 ? whole : whole.slice(0, next);
  for (const pattern of THOUGHTS) {
    text = text.replace(pattern, (_, _tag, thought) => {
      thoughts.push(thought.trim());
      return '';
    });
  }
  for (const pattern of MARKED_CALLS) {
    text = text.replace(pattern, (words, _tag, block) => takeCalls(words, block));
  }
  text = withoutBareCalls(text, (name, words, block) => {
    const isAll = text.trim() === words.trim();
    return offered.has(name) || (isAll && offered.size > 0) ? takeCalls(words, block) : words;
  });
  text = text.replace(MARKS, '').slice(before.length);
  if (text === written) return { text, calls, thoughts };
  const hasWords = /[\p{L}\p{N}]/u.test(text) || calls.length === 0;
  return { text: hasWords ? (before === '\n' ? text.trim() : text.trimEnd()) : '', calls, thoughts };
}

function withoutBareCalls(
  text: string,
  take: (name: string, words: string, block: string) => string,
): string {
  const found = BARE_CALL.exec(text);
  if (!found) return text;
  const [opening, fence, name = ''] = found;
  const start = found.index + opening.search(/[[{]/);
  const end = jsonEnd(text, start);
  const closing = fence ? (/^\s*```/.exec(text.slice(end))?.[0] ?? '') : '';
  const after = end + closing.length;
  return (
    text.slice(0, found.index) +
    take(name, text.slice(found.index, after), text.slice(start, end)) +
    withoutBareCalls(text.slice(after), take)
  );
}

/** Where the list or object that begins there ends; the text's end when it is never closed. */
function jsonEnd(text: string, start: number): number {
  let depth = 0;
  for (const { 0: sign, index } of text.slice(start).matchAll(/"(?:[^"\\]|\\.)*"?|[[\]{}]/gs)) {
    if (sign === '{' || sign === '[') depth++;
    else if (sign === '}' || sign === ']') depth--;
    if (depth === 0) return start + index + 1;
  }
  return text.length;
}

/** Passes on the words of a reply as they come, and holds back what may turn out to be more than words. */
export class PlainWords {
  readonly #surroundings: Surroundings;
  #before = '\n';
  #buffer = '';
  #isHolding = false;

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings;
  }

  push(piece: string): string {
    this.#buffer += piece;
    if (this.#isHolding) return '';
    const whole = this.#before + this.#buffer;
    const start = whole.search(MARKUP);
    this.#isHolding = start >= 0;
    const end = start >= 0 ? start : whole.search(BEGUN_MARKUP);
    return this.#take(end < 0 ? this.#buffer.length : Math.max(0, end - this.#before.length));
  }

  end(): string {
    const before = this.#before;
    return readWritten(this.#take(this.#buffer.length), this.#surroundings, before).text;
  }

  #take(length: number): string {
    const taken = this.#buffer.slice(0, length);
    this.#buffer = this.#buffer.slice(length);
    this.#before = taken.at(-1) ?? this.#before;
    return taken;
  }
}
