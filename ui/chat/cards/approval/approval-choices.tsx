/*
 * Puts the answers under an open approval: deny or allow for a permission, skip or done for
 * something the owner does by hand. Where a standing yes is on offer, a checkbox goes with it, and
 * its state counts at the moment of the decision. All controls that send a decision share one
 * `busy`, so a second one can't follow while the first is on its way.
 */
import { useState } from 'react';
import type { Decision } from '../../../../api/views.ts';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import type { ToolName } from '../../../../core/tools/tool-names.ts';
import { api } from '../../../client/requests/api.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { isPhone } from '../../../kit/device/platform.ts';
import { useCardRequest } from '../use-card-request.ts';
import { type Asked, standingCover } from './asked.ts';
import { OpenWindowButton } from './open-window-button.tsx';

interface ApprovalChoicesProps {
  asked: Asked;
  vorl: Vorl;
  onDecided?: () => void;
}

export function ApprovalChoices({ asked, vorl, onDecided }: ApprovalChoicesProps) {
  const { approvalId, isHandoff, standing } = asked;
  const { busy, send } = useCardRequest();
  // Starts unticked, so that allowing one thing doesn't allow more unless the owner says so.
  const [isStanding, setIsStanding] = useState(false);

  async function decide(decision: Decision): Promise<void> {
    // Ticking the box and then pressing "Don't allow" remembers nothing: the tick counts only
    // together with an approval.
    const remember = standing && isStanding && decision === 'approve' ? 'always' : undefined;
    // When sending fails, neither the toast nor `onDecided` may follow, as both tell of a decision
    // that was taken.
    if (!(await send(api.decide(approvalId, decision, remember)))) return;
    if (remember) toast(`${vorl.name} won't ask before such things again`);
    onDecided?.();
  }

  // The refusing choice comes first in both pairs and is taken by position. The cover text below
  // appears only when no people are named, since then the yes holds for everybody.
  const [no, yes] = isHandoff ? HANDOFF : PERMISSION;
  return (
    <>
      {standing && (
        <label className="asked-standing">
          <input
            type="checkbox"
            checked={isStanding}
            disabled={busy}
            onChange={(event) => setIsStanding(event.target.checked)}
          />
          <span>
            {standing.label}
            {standing.people.length === 0 && <small>{standingCover(asked)}</small>}
          </span>
        </label>
      )}
      <div className="card-choices">
        <button type="button" className="button" disabled={busy} onClick={() => decide(no.decision)}>
          {no.label}
        </button>
        {isHandoff && asked.tool === ('browser_handoff' satisfies ToolName) && !isPhone() && (
          <OpenWindowButton approvalId={approvalId} vorlId={vorl.id} />
        )}
        <button type="button" className="button is-main" disabled={busy} onClick={() => decide(yes.decision)}>
          {yes.label}
        </button>
      </div>
    </>
  );
}

/**
 * Swapping the entries here or in `HANDOFF` would swap the buttons, the main one included. `as
 * const` keeps the decisions as literals, which `decide` needs.
 */
const PERMISSION = [
  { decision: 'deny', label: "Don't allow" },
  { decision: 'approve', label: 'Allow' },
] as const;

const HANDOFF = [
  { decision: 'skip', label: 'Skip' },
  { decision: 'done', label: 'I did it' },
] as const;
