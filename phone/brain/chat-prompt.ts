// The phone's brains read plain text: a chat is written out for them in their own template.

import { isRecord } from '../../core/foundation/text/json.ts';
import { callInWords, toolsInWords } from '../../core/models/openai/in-plain-words.ts';
import type { ChatMessage } from '../../core/models/openai/openai-messages.ts';

type AssistantMessage = Extract<ChatMessage, { role: 'assistant' }>;

export const END_OF_TURN = '<|im_end|>';

/** Without `think`, the answer begins with a thought that is already over. */
export function buildChatPrompt(
  messages: ChatMessage[],
  tools: object[] | undefined,
  think: boolean,
): string {
  const lastQuery = messages.findLastIndex(isQuery);
  const turns = messages.map((message, at) => {
    const text = textOf(message);
    switch (message.role) {
      case 'assistant':
        return assistantTurn(message, lastQuery >= 0 && at > lastQuery, at === messages.length - 1);
      case 'tool':
        // Results in a row share one turn.
        return (
          (messages[at - 1]?.role === 'tool' ? '' : '<|im_start|>user') +
          `\n<tool_response>\n${harmless(text)}\n</tool_response>` +
          (messages[at + 1]?.role === 'tool' ? '' : `${END_OF_TURN}\n`)
        );
      default:
        return at === 0 && message.role === 'system' ? '' : turn(message.role, text);
    }
  });
  const answer = `<|im_start|>assistant\n${think ? '' : '<think>\n\n</think>\n\n'}`;
  return systemTurn(messages[0], tools ?? []) + turns.join('') + answer;
}

const turn = (role: string, text: string) => `<|im_start|>${role}\n${harmless(text)}${END_OF_TURN}\n`;

/** A web page that holds the template's own marks must not end its turn and go on as the owner. */
const harmless = (text: string) => text.replace(/<\|(im_start|im_end|endoftext)\|>/g, '< |$1|>');

function systemTurn(first: ChatMessage | undefined, tools: object[]): string {
  const offer = tools.length > 0 && toolsInWords(tools.map(toolJson));
  const text = [first?.role === 'system' && first.content, offer].filter(Boolean).join('\n\n');
  return text && turn('system', text);
}

/** Thoughts are shown again only within the answer that is being worked on. */
function assistantTurn(message: AssistantMessage, isAfterQuery: boolean, isLast: boolean): string {
  const { thought, content } = thoughtOf(message);
  const said =
    isAfterQuery && (isLast || thought)
      ? `<think>\n${withoutBreaksAround(thought)}\n</think>\n\n${content.replace(/^\n+/, '')}`
      : content;
  const calls = (message.tool_calls ?? []).map(callInWords);
  return turn('assistant', said + (content && calls.length > 0 ? '\n' : '') + calls.join('\n'));
}

function thoughtOf(message: AssistantMessage): { thought: string; content: string } {
  const text = textOf(message);
  const [before = '', ...after] = text.split('</think>');
  if (message.reasoning || after.length === 0) return { thought: message.reasoning ?? '', content: text };
  return {
    thought: withoutBreaksAround(before.split('<think>').at(-1) ?? ''),
    content: (after.at(-1) ?? '').replace(/^\n+/, ''),
  };
}

const withoutBreaksAround = (text: string) => text.replace(/^\n+|(?<!\n)\n+$/g, '');

function isQuery(message: ChatMessage): boolean {
  const text = textOf(message);
  return (
    message.role === 'user' && !(text.startsWith('<tool_response>') && text.endsWith('</tool_response>'))
  );
}

const textOf = ({ content }: ChatMessage): string =>
  Array.isArray(content)
    ? content.map((part) => (part.type === 'text' ? part.text : '')).join('')
    : (content ?? '');

/** With the blanks that the brains were trained on. */
function toolJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(toolJson).join(', ')}]`;
  if (!isRecord(value)) return JSON.stringify(value ?? null);
  const fields = Object.entries(value).filter(([, field]) => field !== undefined);
  return `{${fields.map(([name, field]) => `${JSON.stringify(name)}: ${toolJson(field)}`).join(', ')}}`;
}
