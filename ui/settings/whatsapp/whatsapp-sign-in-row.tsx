/*
 * Renders one settings row that either opens a sign-in window or, while a handoff exists, waits
 * with a spinner and offers Done. The view from useSignIns decides between the two, and both
 * buttons refresh it after their request, whether that succeeded or failed, so the row follows the
 * server and not the click.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { signInsApi } from '../../client/requests/sign-ins.ts';
import { useAction } from '../../kit/actions/use-action.ts';
import { Row } from '../../kit/rows/rows.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import { WHATSAPP_WEB_URL } from '../sign-ins/site-address.ts';
import { useSignIns } from '../sign-ins/use-sign-ins.ts';
import { signInProblem, signInText } from './whatsapp-texts.ts';

interface WhatsAppSignInRowProps {
  vorlId: string;
  disabled: boolean;
  /** A window has opened or closed. */
  onChanged(): void;
}

/** Opens the window in which the owner links WhatsApp Web with their phone. */
export function WhatsAppSignInRow({ vorlId, disabled, onChanged }: WhatsAppSignInRowProps) {
  const { view, refresh } = useSignIns(vorlId);
  const { busy, run } = useAction();
  const [wasOpen, setWasOpen] = useState(false);
  const handoff = view?.handoff;
  const isOpen = Boolean(handoff);
  // An open window outranks a reported problem: with a handoff this is false, and the text speaks
  // of the open site instead.
  const problem = !isOpen && signInProblem(view?.browser);

  const follow = useEffectEvent((isOpenNow: boolean) => {
    // Nothing sets this back, so once a window has closed the row keeps saying so until the next
    // one opens.
    if (isOpenNow) setWasOpen(true);
    // Mounting without a window leaves both false, and the parent hears nothing. Opening and then
    // closing one gives two calls, the second by way of wasOpen.
    if (isOpenNow || wasOpen) onChanged();
  });
  useEffect(() => follow(isOpen), [isOpen]);

  return (
    <Row
      wraps={!isOpen}
      icon={isOpen ? <Spinner label="Waiting" /> : 'qr'}
      tint="blue"
      title={isOpen ? 'Waiting for you to finish…' : 'Sign in'}
      detail={
        <span role="status" className={problem ? 'error' : undefined}>
          {problem || signInText(handoff?.site, wasOpen)}
        </span>
      }
    >
      {handoff ? (
        <button
          type="button"
          className="button is-main is-small"
          disabled={busy}
          // When it fails the window has mostly closed by itself.
          onClick={() => run(() => signInsApi.done(vorlId, handoff.id).then(refresh, refresh))}
        >
          Done
        </button>
      ) : (
        <button
          type="button"
          className="button is-small"
          disabled={disabled || busy || Boolean(problem)}
          onClick={() => run(() => signInsApi.open(vorlId, WHATSAPP_WEB_URL).finally(refresh))}
        >
          Open sign-in window
        </button>
      )}
    </Row>
  );
}
