import type { Approval } from '../records.ts';

/** What a card carries that asks for the owner's word; its text is the approval's summary. */
export type ApprovalCardData = Pick<
  Approval,
  'kind' | 'tool' | 'app' | 'effect' | 'reason' | 'source' | 'status'
> & {
  approvalId: string;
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
