// What vorls say and pass to one another, as both their chats show it.

import type { TaskStatus } from '../project-statuses.ts';

export const RELAY_KINDS = ['message', 'pass_on', 'done'] as const;

export type RelayCardData = {
  relay: {
    kind: (typeof RELAY_KINDS)[number];
    direction: 'sent' | 'got';
    from: RelayedVorl;
    to: RelayedVorl;
    /** The project that was passed on, and how it ended. */
    taskId?: string;
    title?: string;
    status?: TaskStatus;
  };
};

interface RelayedVorl {
  id: string;
  name: string;
}
