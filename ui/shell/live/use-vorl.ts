import { type Dispatch, type SetStateAction, useEffect, useRef, useState } from 'react';
import type { EventView } from '../../../api/views.ts';
import type { Message, Vorl } from '../../../core/foundation/records.ts';
import { useDeliveryPhase } from '../../chat/messages/delivery.ts';
import { setOwnerTimeZone } from '../../chat/times.ts';
import { api, MESSAGE_PAGE } from '../client/api.ts';
import { transport } from '../client/transport.ts';
import { useJustChanged } from './use-just-changed.ts';
import {
  demeanour,
  foldVorlEvent,
  joinPages,
  UNKNOWN_VORL,
  type VorlState,
  withLoaded,
} from './vorl-state.ts';

const EVENTS: EventView['type'][] = [
  'message.created',
  'message.updated',
  'task.updated',
  'approval.created',
  'approval.updated',
  'vorl.updated',
  'vorl.typing',
  'routine.updated',
  'routine.deleted',
  'activity.created',
];

/** How long a completed project cheers a vorl up. */
const HAPPY_MS = 3500;

export type VorlView = ReturnType<typeof useVorl>;

/** Everything about one vorl that its screens show, always up to date. Whoever uses it has the vorl's id as its key. */
export function useVorl(vorlId: string) {
  const [state, setState] = useState(UNKNOWN_VORL);
  const [connected, setConnected] = useState(false);
  const [problem, setProblem] = useState<Error | null>(null);
  const live = useRef<ReturnType<typeof followVorl>>(null);

  useEffect(() => {
    const following = followVorl(vorlId, { setState, setConnected, setProblem });
    live.current = following;
    return following.close;
  }, [vorlId]);

  const waiting = state.messages.findLast(({ role, data }) => role === 'owner' && data.pending === true);
  const phase = useDeliveryPhase(waiting ?? null);
  const happy = useJustChanged(state.successes, HAPPY_MS);
  const thinking = waiting !== undefined;

  return {
    ...state,
    ...demeanour(state, { thinking: phase === 'read' || phase === 'typing', happy }),
    /** Whether a message of the owner waits for its answer, and how far it came. */
    thinking,
    phase,
    pondering: thinking && state.pondering,
    doing: thinking ? state.doing : null,
    connected,
    /** Why nothing could be loaded. */
    problem,
    refresh: () => live.current?.refresh(),
    /** Adds the page before the first message. */
    loadEarlier: () => live.current?.loadEarlier(state.messages[0]),
    setVorl: (vorl: Vorl) => setState((known) => ({ ...known, vorl })),
  };
}

interface VorlSetters {
  setState: Dispatch<SetStateAction<VorlState>>;
  setConnected(connected: boolean): void;
  setProblem(problem: Error | null): void;
}

function followVorl(vorlId: string, { setState, setConnected, setProblem }: VorlSetters) {
  /** For each load on its way, the events since it began. */
  const loads = new Set<EventView[]>();

  async function refresh(): Promise<void> {
    const missed: EventView[] = [];
    loads.add(missed);
    try {
      const [{ vorl, owner }, messages, tasks, approvals] = await Promise.all([
        api.vorl(vorlId),
        api.messages(vorlId),
        api.tasks(vorlId),
        api.pendingApprovals(vorlId),
      ]);
      setOwnerTimeZone(owner?.timezone);
      const loaded = { vorl, owner, messages, hasEarlier: isFullPage(messages), tasks, approvals };
      setState((state) => withLoaded(state, loaded, missed));
      setProblem(null);
    } catch (error) {
      setProblem(error as Error);
    } finally {
      loads.delete(missed);
    }
  }

  async function loadEarlier(first: Message | undefined): Promise<void> {
    // The "~" makes the time a little later, so that nothing else of the same millisecond is left out.
    const page = await api.messages(vorlId, first && `${first.createdAt}~`);
    setState((state) => ({
      ...state,
      messages: joinPages(page, state.messages),
      hasEarlier: isFullPage(page),
    }));
  }

  const stream = transport().events(api.eventsUrl(vorlId));
  for (const type of EVENTS) {
    stream.addEventListener(type, ({ data }) => {
      const event: EventView = JSON.parse(data);
      for (const missed of loads) missed.push(event);
      setState((state) => foldVorlEvent(state, event));
    });
  }

  let greetings = 0;
  stream.addEventListener('ready', () => {
    setConnected(true);
    greetings += 1;
    if (greetings > 1) void refresh();
  });
  stream.onerror = () => setConnected(false);

  void refresh();
  return { refresh, loadEarlier, close: () => stream.close() };
}

const isFullPage = (messages: Message[]) => messages.length === MESSAGE_PAGE;
