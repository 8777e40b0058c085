/*
 * Keeps one group current by giving `useLiveChat` a source that loads it, pages its messages and
 * folds its events. Changes to the group itself are folded here and other events go on to
 * `foldChatEvent`.
 */
import type { EventView } from '../../../api/views.ts';
import type { Group } from '../../../core/foundation/vocabulary/records.ts';
import { isNotFound } from '../request.ts';
import { groupsApi } from '../requests/groups.ts';
import { type ChatState, foldChatEvent, UNKNOWN_CHAT } from './chat-state.ts';
import { type ChatSource, useLiveChat } from './use-live-chat.ts';

interface GroupState extends ChatState {
  group: Group | null;
  isDeleted: boolean;
}

/**
 * Stands outside the hook to stay the same object between renders: `useLiveChat` lists its source
 * among the effect's dependencies, so a fresh one would close and reopen the stream each time.
 */
const GROUP_CHAT: ChatSource<GroupState> = {
  events: ['message.created', 'message.updated', 'vorl.typing', 'group.updated', 'group.deleted'],
  messages: groupsApi.messages,
  load: async (groupId) => ({ group: (await groupsApi.get(groupId)).group }),
  fold: foldGroupEvent,
};

export type LiveGroup = ReturnType<typeof useGroup>;

/** Everything about one group that its screens show, always up to date. Whoever uses it has the group's id as its key. */
export function useGroup(groupId: string, known: Group | undefined) {
  const unknown = { ...UNKNOWN_CHAT, group: known ?? null, isDeleted: false };
  const { state, problem, ...live } = useLiveChat(groupId, GROUP_CHAT, unknown);
  return {
    ...state,
    ...live,
    problem,
    isGone: state.isDeleted || isNotFound(problem),
  };
}

function foldGroupEvent(state: GroupState, event: EventView): GroupState {
  if (event.type === 'group.updated') return { ...state, group: event.group };
  // The group stays in the state, so screens can still name it while `isGone` turns true.
  if (event.type === 'group.deleted') return { ...state, isDeleted: true };
  return foldChatEvent(state, event);
}
