/*
 * Draws an approval from a chat message, first turned into an `Asked` that the parts below share.
 * While it is pending the card is open and carries the choices; once settled it gets a gist and an
 * outcome, and the choices are gone.
 */
import type { ApprovalStatus } from '../../../../core/foundation/vocabulary/cards/approval-card.ts';
import { type MessageProps, useChat } from '../../chat.ts';
import { Card, Outcome } from '../card.tsx';
import { ApprovalChoices } from './approval-choices.tsx';
import { type Asked, askedOnCard, commandOf } from './asked.ts';
import { AskedFor } from './asked-for.tsx';

/** What a vorl may only do with the owner's word. */
export function ApprovalCard({ message }: MessageProps<'approval'>) {
  const { vorl } = useChat();
  const asked = askedOnCard(message);
  // A card without a status was read as pending, so it counts as open too.
  const isOpen = asked.status === 'pending';
  return (
    <Card
      icon={asked.isHandoff ? 'hand' : 'shield'}
      tone={isOpen ? 'orange' : 'muted'}
      title="Needs your OK"
      settled={
        isOpen ? undefined : { gist: gistOf(asked), outcome: <ApprovalOutcome status={asked.status} /> }
      }
    >
      <p className="asked-lead">
        {asked.isHandoff ? `${vorl.name} needs you to do this` : `${vorl.name} wants to`}
      </p>
      <AskedFor asked={asked} />
      {isOpen && <ApprovalChoices asked={asked} vorl={vorl} />}
    </Card>
  );
}

/**
 * For a command the gist names just the command, as in "Run ls", and leaves out why it was asked
 * for.
 */
function gistOf(asked: Asked): string {
  const run = commandOf(asked);
  return run ? `Run ${run.command}` : asked.summary;
}

/**
 * The second half of the type makes the compiler demand words for each settled status; the first
 * half allows a lookup by any string.
 */
const OUTCOMES: Record<string, string> & Record<Exclude<ApprovalStatus, 'pending'>, string> = {
  approved: 'Approved',
  denied: 'Declined',
  done_by_owner: 'You did this',
  skipped: 'Skipped',
  expired: 'Expired',
  cancelled: 'No longer needed',
};

/**
 * A status without an entry is shown as it came, rather than as an empty outcome.
 */
function ApprovalOutcome({ status }: { status: string }) {
  const isGood = status === 'approved' || status === 'done_by_owner';
  return <Outcome isGood={isGood}>{OUTCOMES[status] ?? status}</Outcome>;
}
