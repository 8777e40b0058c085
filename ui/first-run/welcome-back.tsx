import { useState } from 'react';
import type { AccountAnswer } from '../../api/answers.ts';
import { RecoveryKeySheet } from '../settings/account/account-dialogs.tsx';
import { AccountForm } from '../settings/account/account-form.tsx';

/** For an owner whose vorls live on another computer. The page begins anew with them. */
export function WelcomeBackCard({ onBack }: { onBack(): void }) {
  const [recoveryKey, setRecoveryKey] = useState<string>();

  function onSignedIn(answer: AccountAnswer): void {
    if (answer.recoveryKey) setRecoveryKey(answer.recoveryKey);
    else location.reload();
  }

  return (
    <div className="step">
      <div className="step-content">
        <h1 ref={takeFocus} tabIndex={-1}>
          Welcome back
        </h1>
        <p className="step-lead">Sign in to bring your vorls and chats here.</p>
        <div className="group step-account">
          <AccountForm onSignedIn={onSignedIn} />
        </div>
        <button type="button" className="button" onClick={onBack}>
          Back
        </button>
      </div>
      {recoveryKey && <RecoveryKeySheet recoveryKey={recoveryKey} onDone={() => location.reload()} />}
    </div>
  );
}

/** As on every step, the keyboard and a screen reader begin with the title. */
const takeFocus = (title: HTMLElement | null): void => title?.focus();
