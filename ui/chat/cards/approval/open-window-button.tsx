/*
 * Opens a window for a handoff and follows it until the handoff is over. The button goes from idle
 * to opening to open, disabled in the last two so that a second press can't open another.
 */
import { useState } from 'react';
import { signInsApi } from '../../../client/requests/sign-ins.ts';
import { attempt } from '../../../kit/actions/use-action.ts';
import { useEvery } from '../../../kit/timers.ts';

const POLL_MS = 2000;

/** Opens the sign-in window that a project asked for, on the screen of Kelvo's computer. */
export function OpenWindowButton({ approvalId, vorlId }: { approvalId: string; vorlId: string }) {
  const [state, setState] = useState<'idle' | 'opening' | 'open'>('idle');

  // A failed look gives null and changes nothing; only a view that arrives without a handoff frees
  // the button again.
  useEvery(state === 'open' ? POLL_MS : null, async () => {
    const view = await signInsApi.view(vorlId).catch(() => null);
    if (view && !view.handoff) setState('idle');
  });

  async function open(): Promise<void> {
    setState('opening');
    // If opening fails, the state goes back to idle, so the owner can try again.
    const hasOpened = await attempt(() => signInsApi.openForApproval(approvalId));
    setState(hasOpened ? 'open' : 'idle');
  }

  return (
    <button type="button" className="button" disabled={state !== 'idle'} onClick={open}>
      {state === 'open' ? 'Window open…' : 'Open window'}
    </button>
  );
}
