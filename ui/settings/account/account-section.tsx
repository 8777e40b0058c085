/*
 * Shows the account form or the signed-in panel, whichever the polled status calls for. A sign-in
 * answer replaces the status at once, then either opens the recovery key sheet or reloads the
 * page. The sheet stands outside that switch, so it stays up when the form gives way to the panel.
 */
import { useState } from 'react';
import type { AccountAnswer } from '../../../api/answers.ts';
import { accountApi } from '../../client/requests/account.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { useEvery } from '../../kit/timers.ts';
import { RecoveryKeySheet } from './account-dialogs.tsx';
import { AccountForm } from './account-form.tsx';
import { SignedInPanel } from './signed-in-panel.tsx';

const ACCOUNT_POLL_MS = 15_000;

export function AccountSection() {
  const { answer: status, setAnswer, refresh } = useAnswer(accountApi.status, null);
  const [recoveryKey, setRecoveryKey] = useState<string>();
  useEvery(ACCOUNT_POLL_MS, refresh);

  function onSignedIn(answer: AccountAnswer): void {
    setAnswer(answer);
    setRecoveryKey(answer.recoveryKey);
    // The key lives only in this component's state, so a reload now would lose it before it was
    // written down.
    if (answer.recoveryKey) return;
    toast("You're signed in");
    // The vorls may be others now.
    setTimeout(() => location.reload(), 600);
  }

  // Drops the key from memory, which also closes the sheet.
  function onKeySaved(): void {
    setRecoveryKey(undefined);
    toast("You're signed in");
  }

  if (!status) return null;
  return (
    <Section title="Account">
      {status.needsSignIn && (
        <Row
          icon="warning"
          tint="orange"
          title="Sign in again"
          detail={`This device was signed out of ${status.email}. Your vorls are still here: sign in to keep them in step again.`}
        />
      )}
      {status.signedIn ? (
        <SignedInPanel status={status} refresh={refresh} />
      ) : (
        <AccountForm initialEmail={status.email ?? ''} onSignedIn={onSignedIn} />
      )}
      {recoveryKey && <RecoveryKeySheet recoveryKey={recoveryKey} onDone={onKeySaved} />}
    </Section>
  );
}
