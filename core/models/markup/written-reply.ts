// What a server hands on of a model's own marks is none of the owner's business: signs that end a turn, names of
// channels, thoughts in the middle of a reply, and calls of tools. The calls are meant, so they are read.

import { BARE_CALL, MARKED_CALLS, MARKS, MARKUP, NEXT_TURN, THOUGHTS } from './marks.ts';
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
  const takeCalls = (words: string, block: string, tag = '') => {
    if (hasRead(block.trim())) return words;
    const found = offered.size > 0 ? callsIn(block.trim(), offered) : [];
    calls.push(...found);
    // "<tools>" may also stand in a file that the owner asked for.
    return /^(?:tools|function)$/.test(tag) && offered.size > 0 && found.length === 0 ? words : '';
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
    text = text.replace(pattern, (words, tag, block) => takeCalls(words, block, tag));
  }
  text = withoutBareCalls(text, (name, words, block) => {
    if (offered.has(name)) return takeCalls(words, block);
    if (offered.size === 0) return words;
    if (text.trim() === words.trim()) return takeCalls(words, block);
    // Nobody begins an answer with an example.
    return text.trimStart().startsWith(block) ? '' : words;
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
