import {
  type Dispatch,
  type SetStateAction,
  startTransition,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import type { EventView } from '../../../api/views.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { onChanges } from '../events/event-stream.ts';
import { api, MESSAGE_PAGE } from '../requests/api.ts';
import { transport } from '../transport.ts';
import { atRest, type ChatState, joinPages, type ReadingPlace, withLoaded } from './chat-state.ts';

/** Where a kind of chat comes from, and what its events mean. */
export interface ChatSource<State extends ChatState> {
  events: EventView['type'][];
  /** The newest page of messages, or the newest before a time. */
  messages(chatId: string, before?: string): Promise<Message[]>;
  /** What its screens show beside the messages. */
  load(chatId: string): Promise<Partial<State>>;
  fold(state: State, event: EventView): State;
}

/** The chats that the owner has left, so that they open at once when the owner comes back. */
const left = new Map<string, ChatState>();

/** One chat, always up to date. Whoever uses it has the chat's id as its key. */
export function useLiveChat<State extends ChatState>(
  chatId: string,
  source: ChatSource<State>,
  unknown: State,
) {
  const [state, setState] = useState(() => (left.get(chatId) as State | undefined) ?? unknown);
  const [connected, setConnected] = useState(true);
  const [problem, setProblem] = useState<Error | null>(null);
  const place = useRef<ReadingPlace>(null);
  const live = useRef<ReturnType<typeof follow>>(null);
  const leave = useEffectEvent(() => left.set(chatId, atRest(state)));

  useEffect(() => {
    const following = follow(chatId, source, { setState, setConnected, setProblem });
    live.current = following;
    return () => {
      following.close();
      leave();
    };
  }, [chatId, source]);

  return {
    state,
    setState,
    /** Where the owner reads; null at the end. */
    place,
    connected,
    /** Why nothing could be loaded. */
    problem,
    refresh: () => live.current?.refresh(),
    /** Adds the page before the first message. */
    loadEarlier: () => live.current?.loadEarlier(state.messages[0]),
  };
}

interface Setters<State> {
  setState: Dispatch<SetStateAction<State>>;
  setConnected(connected: boolean): void;
  setProblem(problem: Error | null): void;
}

function follow<State extends ChatState>(
  chatId: string,
  source: ChatSource<State>,
  { setState, setConnected, setProblem }: Setters<State>,
) {
  /** For each load on its way, the events since it began. */
  const loads = new Set<EventView[]>();
  /** A stream greets again after every gap, also one that no error told of. Only its first greeting follows none. */
  let reloadsWhenReady = false;

  async function refresh(): Promise<void> {
    const missed: EventView[] = [];
    loads.add(missed);
    try {
      const [messages, more] = await Promise.all([source.messages(chatId), source.load(chatId)]);
      const loaded = { ...more, messages, hasEarlier: isFullPage(messages) };
      setState((state) => missed.reduce(source.fold, withLoaded(state, loaded)));
      setProblem(null);
    } catch (error) {
      setProblem(error as Error);
      reloadsWhenReady = true;
    } finally {
      loads.delete(missed);
    }
  }

  async function loadEarlier(first: Message | undefined): Promise<void> {
    // The "~" makes the time a little later, so that nothing else of the same millisecond is left out.
    const page = await source.messages(chatId, first && `${first.createdAt}~`);
    const withPage = (state: State) => ({
      ...state,
      messages: joinPages(page, state.messages),
      hasEarlier: isFullPage(page),
    });
    // Drawn in slices, so that the owner can go on scrolling.
    startTransition(() => setState(withPage));
  }

  const stream = transport().events(api.eventsUrl(), chatId);
  onChanges(stream, source.events, (event) => {
    for (const missed of loads) missed.push(event);
    setState((state) => source.fold(state, event));
  });

  stream.addEventListener('ready', () => {
    setConnected(true);
    if (reloadsWhenReady) void refresh();
    reloadsWhenReady = true;
  });
  stream.onerror = () => {
    setConnected(false);
    reloadsWhenReady = true;
  };

  void refresh();
  return { refresh, loadEarlier, close: () => stream.close() };
}

const isFullPage = (messages: Message[]) => messages.length === MESSAGE_PAGE;
