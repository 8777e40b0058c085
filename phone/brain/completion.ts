// Tells apart, in what a brain wrote, its words, its thoughts and its tool calls.

import { recordIn } from '../../core/foundation/text/json.ts';
import type { BrainRunResult, BrainToolCall } from '../messages.ts';

const THINK = '<think>';
const THINK_END = '</think>';
const CALL = '<tool_call>';
const END_MARKS = /<\|(im_end|endoftext)\|>/g;

export function parseCompletion(raw: string): Pick<BrainRunResult, 'content' | 'reasoning' | 'toolCalls'> {
  // Thoughts come out first, so a tool call that was merely thought about isn't carried out as
  // one.
  const { text, thoughts } = takeThoughts(raw.replace(END_MARKS, ''));
  const lastCall = text.lastIndexOf(CALL);
  // An opening tag after the last closing one means that the answer stopped inside a call. With
  // 'Hi<tool_call>{"name":"x"' that is 2 > -1, and 'Hi' remains. Without any tags, -1 > -1 is
  // false and the text stays whole.
  const isCutOff = lastCall > text.lastIndexOf('</tool_call>');
  const whole = isCutOff ? text.slice(0, lastCall) : text;

  const toolCalls: BrainToolCall[] = [];
  // The lazy match keeps two calls apart, and the `s` flag lets one run over several lines.
  const content = whole.replace(/<tool_call>(.*?)<\/tool_call>/gs, (written, json: string) => {
    const call = parseToolCall(json);
    if (!call) return written;
    // Numbered by the calls accepted so far, so an unreadable one uses up no number.
    toolCalls.push({ id: `call_${toolCalls.length}`, ...call });
    return '';
  });
  const reasoning = thoughts
    .map((thought) => thought.trim())
    .filter(Boolean)
    .join('\n\n');
  return { content: content.trim(), reasoning, toolCalls };
}

function takeThoughts(written: string): { text: string; thoughts: string[] } {
  const thoughts: string[] = [];
  let text = written;
  for (let end = text.indexOf(THINK_END); end >= 0; end = text.indexOf(THINK_END)) {
    // Pairs each closing tag with the nearest opening one before it. For 'a</think>Hi<think>b'
    // there is none, so 'a' is the thought and 'Hi<think>b' is left; the split after the loop then
    // gives 'Hi' and the unfinished 'b'.
    const start = text.lastIndexOf(THINK, end);
    thoughts.push(text.slice(start < 0 ? 0 : start + THINK.length, end));
    text = text.slice(0, Math.max(0, start)) + text.slice(end + THINK_END.length);
  }
  const [said, unfinished] = splitAt(text, THINK);
  return { text: said, thoughts: [...thoughts, unfinished] };
}

function parseToolCall(json: string): Omit<BrainToolCall, 'id'> | null {
  const call = recordIn(json);
  if (typeof call.name !== 'string' || !call.name) return null;
  // Arguments that are already a string pass unchanged, anything else is turned into JSON, and a
  // call without any gets '{}'.
  const input = call.arguments ?? call.parameters ?? {};
  return { name: call.name, arguments: typeof input === 'string' ? input : JSON.stringify(input) };
}

/** What can be shown of an answer that is still being written. */
export function splitThought(partial: string): { thought: string; content: string } {
  const [before, rest] = splitAt(partial.replace(END_MARKS, ''), THINK);
  const [thought, after] = splitAt(rest, THINK_END);
  // Everything from the first call on is hidden, even words that follow it.
  const [said] = splitAt(before + after, CALL);
  return {
    thought: withoutBegunTag(thought).replace(/^\n+/, ''),
    content: withoutBegunTag(said).trimStart(),
  };
}

/**
 * Ten characters after '<' are enough for '</tool_call', the longest of the tags above without its
 * '>'. An ordinary '<' near the end is held back too, until enough text follows it.
 */
const withoutBegunTag = (text: string) => text.replace(/<[^<>]{0,10}$/, '');

function splitAt(text: string, mark: string): [before: string, after: string] {
  const at = text.indexOf(mark);
  return at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at + mark.length)];
}
