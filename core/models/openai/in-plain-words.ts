// A chat for models whose template knows no tools, or takes nothing but turns by turns: all of it in words.

import { addTo, type ChatMessage, type ChatToolCall } from './openai-messages.ts';
import type { ChatParams } from './openai-parameters.ts';

/** Offers tools, each in a line of JSON, to a model that has to be told how to call them. */
export function toolsInWords(tools: string[]): string {
  return `# Tools

You may call one or more functions to assist with the user query.

You are provided with function signatures within <tools></tools> XML tags:
<tools>
${tools.join('\n')}
</tools>

For each function call, return a json object with function name and arguments within <tool_call></tool_call> XML tags:
<tool_call>
{"name": <function-name>, "arguments": <args-json-object>}
</tool_call>`;
}

export function callInWords({ function: call }: ChatToolCall): string {
  return `<tool_call>\n{"name": ${JSON.stringify(call.name)}, "arguments": ${call.arguments}}\n</tool_call>`;
}

/** Without a system message when the model takes none: the first turn then begins with its words. */
export function inPlainWords(
  { tools = [], tool_choice: _, ...params }: ChatParams,
  takesSystem: boolean,
): ChatParams {
  const [first, ...chat] = params.messages;
  const system = [
    first?.role === 'system' && first.content,
    tools.length > 0 && toolsInWords(tools.map((tool) => JSON.stringify(tool))),
  ]
    .filter(Boolean)
    .join('\n\n');

  const opening: ChatMessage[] = takesSystem ? [] : [{ role: 'user', content: system }];
  const messages = chat.reduce((turns, message) => withTurn(turns, turnOf(message)), opening);
  if (messages[0]?.role === 'assistant') messages.unshift({ role: 'user', content: '(The chat goes on.)' });
  return { ...params, messages: takesSystem ? [{ role: 'system', content: system }, ...messages] : messages };
}

function withTurn(turns: ChatMessage[], turn: ChatMessage): ChatMessage[] {
  const last = turns.at(-1);
  if (last?.role === 'user' && turn.role === 'user') addTo(last, turn.content);
  else if (last?.role === 'assistant' && turn.role === 'assistant') last.content += `\n\n${turn.content}`;
  else turns.push(turn);
  return turns;
}

function turnOf(message: ChatMessage): ChatMessage {
  if (message.role === 'tool') {
    // A web page must not end its part and go on as the owner.
    const result = message.content.replaceAll('</tool_response>', '< /tool_response>');
    return { role: 'user', content: `<tool_response>\n${result}\n</tool_response>` };
  }
  if (message.role !== 'assistant') return { ...message };
  const { content, tool_calls = [] } = message;
  return { role: 'assistant', content: [content, ...tool_calls.map(callInWords)].filter(Boolean).join('\n') };
}
