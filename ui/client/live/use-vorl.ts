import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { useJustChanged } from '../../kit/use-just-changed.ts';
import { setOwnerTimeZone } from '../../kit/words/times.ts';
import { api } from '../requests/api.ts';
import { useDeliveryPhase } from './delivery.ts';
import { type ChatSource, useLiveChat } from './use-live-chat.ts';
import { demeanour, foldVorlEvent, unknownVorl, type VorlState } from './vorl-state.ts';

const VORL_CHAT: ChatSource<VorlState> = {
  events: [
    'message.created',
    'message.updated',
    'task.updated',
    'approval.created',
    'approval.updated',
    'vorl.updated',
    'vorl.typing',
    'routine.updated',
    'routine.deleted',
    'lists.changed',
    'activity.created',
  ],
  messages: api.messages,
  async load(vorlId) {
    const [{ vorl, owner }, tasks, approvals] = await Promise.all([
      api.vorl(vorlId),
      api.tasks(vorlId),
      api.pendingApprovals(vorlId),
    ]);
    setOwnerTimeZone(owner?.timezone);
    return { vorl, owner, tasks, approvals };
  },
  fold: foldVorlEvent,
};

/** How long a completed project cheers a vorl up. */
const HAPPY_MS = 3500;

export type LiveVorl = ReturnType<typeof useVorl>;

/** Everything about one vorl that its screens show, always up to date. Whoever uses it has the vorl's id as its key. */
export function useVorl(vorl: Vorl) {
  const { state, setState, ...live } = useLiveChat(vorl.id, VORL_CHAT, unknownVorl(vorl));
  const waiting = state.messages.findLast(({ role, data }) => role === 'owner' && data.pending === true);
  const phase = useDeliveryPhase(waiting ?? null);
  const happy = useJustChanged(state.successes, HAPPY_MS);
  const thinking = waiting !== undefined;

  return {
    ...state,
    ...live,
    ...demeanour(state, { thinking: phase === 'read' || phase === 'typing', happy }),
    /** Whether a message of the owner waits for its answer, and how far it came. */
    thinking,
    phase,
    pondering: thinking && state.pondering,
    doing: thinking ? state.doing : null,
    setVorl: (vorl: Vorl) => setState((known) => ({ ...known, vorl })),
  };
}
