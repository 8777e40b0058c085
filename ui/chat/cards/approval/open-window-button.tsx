import { useEffect, useState } from 'react';
import { errorText } from '../../../client/request.ts';
import { accountsApi } from '../../../client/sign-ins.ts';
import { toast } from '../../../kit/toast.tsx';

const POLL_MS = 2000;

/** Opens the sign-in window that a project asked for, on the screen of Kelvo's computer. */
export function OpenWindowButton({ approvalId, vorlId }: { approvalId: string; vorlId: string }) {
  const [state, setState] = useState<'idle' | 'opening' | 'open'>('idle');

  useEffect(() => {
    if (state !== 'open') return;
    const timer = setInterval(async () => {
      const view = await accountsApi.view(vorlId).catch(() => null);
      if (view && !view.handoff) setState('idle');
    }, POLL_MS);
    return () => clearInterval(timer);
  }, [state, vorlId]);

  async function open(): Promise<void> {
    setState('opening');
    try {
      await accountsApi.openForApproval(approvalId);
      setState('open');
    } catch (error) {
      toast(errorText(error));
      setState('idle');
    }
  }

  return (
    <button type="button" className="button" disabled={state !== 'idle'} onClick={open}>
      {state === 'open' ? 'Window open…' : 'Open window'}
    </button>
  );
}
