// A chat's transcript as the messages of the chat-completions API.

import { END_OF_NOTE, RUNTIME_NOTE_PREFIX } from '../../foundation/vocabulary/frames.ts';
import type {
  AssistantEntry,
  TranscriptEntry,
  TranscriptImage,
} from '../../foundation/vocabulary/records.ts';

/**
 * The arguments are JSON text, not an object, so whoever builds a call has to stringify them
 * first. The id is what the `tool_call_id` of a tool message refers to.
 */
export interface ChatToolCall {
  id?: string;
  type: 'function';
  function: { name: string; arguments: string };
}

type ContentPart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

export type ChatMessage =
  | { role: 'system'; content: string }
  | { role: 'user'; content: string | ContentPart[] }
  | { role: 'assistant'; content: string | null; tool_calls?: ChatToolCall[]; reasoning?: string }
  | { role: 'tool'; tool_call_id: string; content: string };

/**
 * Only user messages can hold a list of parts, so addTo takes no others.
 */
type UserMessage = Extract<ChatMessage, { role: 'user' }>;

export interface MessageOptions {
  /** Whose own thoughts may go back. */
  providerId: string;
  /**
   * When false, pictures are left out without a word and only the text is sent.
   */
  vision: boolean;
}

/** What is said to the model in a row is one message: many chat templates refuse two. */
export function toChatMessages(
  system: string,
  transcript: TranscriptEntry[],
  options: MessageOptions,
): ChatMessage[] {
  // Tool results don't start a turn. In user, assistant, tool_results, assistant the index is 0,
  // so both assistant entries belong to the current turn. With no user or note entry it is -1, and
  // every entry counts as current.
  const turnStart = transcript.findLastIndex(({ role }) => role === 'user' || role === 'note');
  const messages: ChatMessage[] = [{ role: 'system', content: system }];
  for (const [at, entry] of transcript.entries()) {
    const last = messages.at(-1);
    for (const message of messagesOf(entry, at > turnStart, options)) {
      // Only neighbouring user messages are joined, and notes are sent as user messages too. When
      // the owner's words follow a note, END_OF_NOTE goes between them, so that they don't read as
      // part of the note. A note after a note needs no such mark.
      if (last?.role !== 'user' || message.role !== 'user') messages.push(message);
      else if (transcript[at - 1]?.role !== 'note' || entry.role === 'note') addTo(last, message.content);
      else addTo(last, END_OF_NOTE, message.content);
    }
  }
  return messages;
}

/** Only at the end, so that a server goes on from what it has read of the message before. */
export function addTo(message: UserMessage, ...contents: UserMessage['content'][]): void {
  // Two strings stay one string with a blank line between them. As soon as either side has parts,
  // both become parts: "a" joined with a text and a picture gives three. The message is changed in
  // place, which is why the caller doesn't push it again.
  for (const content of contents) {
    message.content =
      typeof message.content === 'string' && typeof content === 'string'
        ? `${message.content}\n\n${content}`
        : [...partsOf(message.content), ...partsOf(content)];
  }
}

const partsOf = (content: UserMessage['content']): ContentPart[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : content;

/**
 * Gives one message per entry, except for tool results, which give one for each result and none
 * for an empty list.
 */
function messagesOf(
  entry: TranscriptEntry,
  ofThisTurn: boolean,
  { providerId, vision }: MessageOptions,
): ChatMessage[] {
  switch (entry.role) {
    case 'user':
      return [{ role: 'user', content: withPictures(entry.text, vision ? entry.images : []) }];
    case 'note':
      return [{ role: 'user', content: `${RUNTIME_NOTE_PREFIX}\n${entry.text}` }];
    case 'assistant':
      return [assistantMessage(entry, ofThisTurn ? thoughtsOf(entry, providerId) : undefined)];
    case 'tool_results':
      // A tool message has no field for failure, so the prefix is how the model learns of it.
      return entry.results.map(({ callId, content, isError }) => ({
        role: 'tool',
        tool_call_id: callId,
        content: isError ? `Error: ${content}` : content,
      }));
  }
}

function withPictures(text: string, images: TranscriptImage[] = []): string | ContentPart[] {
  // A picture without data is skipped. If none is left, the content stays a plain string, which
  // addTo can join as text.
  const pictures = images.flatMap(({ mime, data }): ContentPart[] =>
    data ? [{ type: 'image_url', image_url: { url: `data:${mime};base64,${data}` } }] : [],
  );
  return pictures.length > 0 ? [{ type: 'text', text }, ...pictures] : text;
}

function assistantMessage({ text, toolCalls }: AssistantEntry, reasoning: string | undefined): ChatMessage {
  // Without the fallback, JSON.stringify(undefined) would give undefined where a string is needed.
  const calls = toolCalls.map(
    ({ id, name, input }): ChatToolCall => ({
      id,
      type: 'function',
      function: { name, arguments: JSON.stringify(input ?? {}) },
    }),
  );
  // Empty text becomes null beside calls and "(no output)" without them, so a message never has
  // neither words nor calls. The two spreads leave their keys out entirely when there is nothing
  // to send.
  return {
    role: 'assistant',
    content: text || (calls.length > 0 ? null : '(no output)'),
    ...(calls.length > 0 && { tool_calls: calls }),
    ...(reasoning && { reasoning }),
  };
}

/** A reasoning model keeps its thoughts through the tool calls of the current turn. */
function thoughtsOf({ native }: AssistantEntry, providerId: string): string | undefined {
  // The shape of the native data depends on the provider that wrote it, so the cast below relies
  // on this check.
  if (native?.provider !== providerId) return undefined;
  return (native.data as { reasoning?: string } | null)?.reasoning;
}
