// What is noted of a vorl's doings, for its owner and for itself.

import type { ApprovalStatus } from './cards/approval-card.ts';
import type { Effect } from './effects.ts';
import type { TaskOrigin, TaskStatus } from './project-statuses.ts';

export type ActivityType =
  | 'vorl_created'
  | 'paused'
  | 'resumed'
  | 'task_created'
  | 'task_finished'
  | 'progress'
  | 'waiting'
  | 'compacted'
  | 'tool'
  | 'review'
  | 'blocked'
  | 'approval_requested'
  | Exclude<ApprovalStatus, 'pending'>
  | 'rule_added'
  | 'feedback'
  | 'routine_created'
  | 'routine_paused'
  | 'folder_shared'
  | 'folder_changed'
  | 'folder_unshared';

/** What it can tell beside its summary. */
export interface ActivityData {
  /** A tool's call, and what came of it. */
  tool?: string;
  app?: string;
  effect?: Effect;
  isError?: boolean;
  output?: string;
  approved?: true;
  /** Why it was held back, or let through. */
  reason?: string;
  source?: string;
  verdict?: string;
  risk?: string;
  authorization?: string;
  approvalId?: string;
  /** How a project began or ended. */
  origin?: TaskOrigin;
  mode?: string;
  parentId?: string | null;
  status?: TaskStatus;
}
