import type { Effect } from '../effects.ts';

export type ApprovalStatus =
  'pending' | 'approved' | 'denied' | 'done_by_owner' | 'skipped' | 'expired' | 'cancelled';

/** What a card carries that asks for the owner's word; its text is the approval's summary. */
export type ApprovalCardData = {
  approvalId: string;
  kind: 'ask' | 'handoff';
  tool: string;
  app: string;
  effect: Effect;
  /** Why it isn't done unasked, and what says so. */
  reason: string;
  source: string;
  status: ApprovalStatus;
  /** What the owner said to it. */
  note?: string | null;
  taskTitle: string;
  /** The mail or message that would go out, or else what is to be known of the call. */
  preview?: string;
  detail?: string;
  /** The owner can allow just this one thing. */
  canRemember?: false;
  recipients?: string[];
  /** The offer to always allow these recipients. */
  always?: { to: string[]; label: string };
};

/** What a card says of why it asks. That things of a kind are always asked for is no news there. */
export const tellingReason = ({ reason, source }: { reason?: unknown; source?: unknown }): string | null =>
  source === 'default' || source === 'safety' || typeof reason !== 'string' ? null : reason.trim() || null;
