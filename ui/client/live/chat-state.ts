// What the page knows of one chat, be it a vorl's or a group's, and how each event changes it.

import type { EventView, TypingView } from '../../../api/views.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { MESSAGE_PAGE } from '../requests/api.ts';

export interface ChatState {
  /** Oldest first, from the newest page back to the earliest that was asked for. */
  messages: Message[];
  hasEarlier: boolean;
  /** False until it was loaded for the first time. */
  isLoaded: boolean;
  /** The reply so far. */
  typing: string | null;
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
}

/** A message in view, and how far below the list's top edge it stands. */
export interface ReadingPlace {
  rowId: string;
  offset: number;
  /** The newest message that was seen. */
  seenId: string | undefined;
}

const SILENT = { typing: null, pondering: false, doing: null };

export const UNKNOWN_CHAT: ChatState = { messages: [], hasEarlier: false, isLoaded: false, ...SILENT };

/** Takes what was loaded; events that came while it was on its way are to be folded in again. */
export function withLoaded<State extends ChatState>(state: State, loaded: Partial<State> & Page): State {
  const continues = state.messages.some(({ id }) => id === loaded.messages[0]?.id);
  const next = continues
    ? { ...loaded, messages: joinPages(state.messages, loaded.messages), hasEarlier: state.hasEarlier }
    : loaded;
  return { ...state, ...next, ...SILENT, isLoaded: true };
}

/** A chat as it is kept while the owner is elsewhere: as much of it as is loaded at first. */
export function atRest<State extends ChatState>(state: State): State {
  const messages = state.messages.slice(-MESSAGE_PAGE);
  const hasEarlier = state.hasEarlier || messages.length < state.messages.length;
  return { ...state, ...SILENT, messages, hasEarlier };
}

type Page = Pick<ChatState, 'messages' | 'hasEarlier'>;

/** Both pages without what stands in both. */
export function joinPages(earlier: Message[], later: Message[]): Message[] {
  const overlap = earlier.findIndex(({ id }) => id === later[0]?.id);
  return [...(overlap < 0 ? earlier : earlier.slice(0, overlap)), ...later];
}

export function foldChatEvent<State extends ChatState>(state: State, event: EventView): State {
  switch (event.type) {
    case 'message.created':
    case 'message.updated':
      return withMessage(state, event.message, event.type === 'message.created');
    case 'vorl.typing':
      return event.taskId === null ? { ...state, ...typingAfter(state, event) } : state;
    default:
      return state;
  }
}

function withMessage<State extends ChatState>(state: State, message: Message, isNew: boolean): State {
  const isBeforeFirstPage = state.hasEarlier && message.createdAt < (state.messages[0]?.createdAt ?? '');
  if (isBeforeFirstPage) return state;
  const isReply = isNew && message.role === 'vorl' && message.taskId === null;
  return { ...state, messages: put(state.messages, message).sort(byTime), ...(isReply && SILENT) };
}

function typingAfter({ typing }: ChatState, event: TypingView): Partial<ChatState> {
  if (event.tool !== undefined) return { doing: event.tool };
  if (event.reset) return { typing: null };
  if (event.thinking) return { pondering: true };
  return { pondering: false, typing: event.replace ? event.delta : (typing ?? '') + event.delta };
}

/** The list with the record in place of its older self, or at the end. */
export function put<Kept extends { id: string }>(list: Kept[], record: Kept): Kept[] {
  const isKnown = list.some(({ id }) => id === record.id);
  return isKnown ? list.map((each) => (each.id === record.id ? record : each)) : [...list, record];
}

export function byTime(a: { createdAt: string; id: string }, b: { createdAt: string; id: string }): number {
  if (a.createdAt !== b.createdAt) return a.createdAt < b.createdAt ? -1 : 1;
  return a.id < b.id ? -1 : 1;
}
