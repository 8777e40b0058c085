/*
 * Lets a signed-in user sync, see and sign out devices, change the password, sign out here or
 * delete the account. One `sheet` state decides which dialog is open, so there is at most one at a
 * time. Each dialog makes its own request, and closing it asks for the status again, by which the
 * parent section decides whether this panel stays. Syncing needs no dialog and keeps its own busy
 * flag and error.
 */
import { useState } from 'react';
import type { AccountStatus } from '../../../core/devices/account/account-service.ts';
import type { AccountDevices } from '../../../core/devices/account/client.ts';
import { passwordProblem } from '../../../core/foundation/text/passwords.ts';
import { accountApi } from '../../client/requests/account.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { ButtonRow, ErrorRow, Row } from '../../kit/rows/rows.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import { accountErrorText, syncedText } from './account-texts.ts';
import './account.css';

/** The rows of an account that this device is signed in to. `refresh` asks for its status again. */
export function SignedInPanel({ status, refresh }: { status: AccountStatus; refresh(): void }) {
  // Null until the devices are known, and the list stays hidden till then; the other rows don't
  // wait for it.
  const { answer: known } = useAnswer(accountApi.devices, status);
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  // A string names one of the fixed sheets, and an object is the device to be signed out. Since
  // `typeof null` is also 'object', the device sheet below tests for a value first.
  const [sheet, setSheet] = useState<
    'password' | 'out' | 'delete' | AccountDevices['devices'][number] | null
  >(null);
  const email = status.email ?? '';

  // A failure is caught and turned into text, so the two steps after it run either way: the button
  // is freed, and the status is asked again to show the new sync time or problem.
  async function syncNow(): Promise<void> {
    setBusy(true);
    setProblem(null);
    await accountApi.sync().catch((error) => setProblem(accountErrorText(error)));
    setBusy(false);
    refresh();
  }

  // Every sheet closes through here, cancelled or not. After signing out or deleting, the
  // refreshed status is what makes the section swap this panel for the form.
  function closeSheet(): void {
    setSheet(null);
    refresh();
  }

  // The error row leaves out a problem equal to `status.problem`, because the top row already
  // shows that one through `SyncState`. This device has no sign-out button in the list; it has its
  // own row, with a different request and warning.
  return (
    <>
      <Row icon="person" tint="blue" title={<Email address={email} />} detail={<SyncState status={status} />}>
        <button type="button" className="button is-small" disabled={busy || status.syncing} onClick={syncNow}>
          {busy ? 'Syncing…' : 'Sync now'}
        </button>
      </Row>
      {known && known.devices.length > 0 && (
        <div className="account-devices">
          <h3>Devices signed in</h3>
          {known.devices.map((each) => (
            <Row
              key={each.device}
              icon="laptop"
              title={each.device === known.thisDevice ? `${each.name} (this one)` : each.name}
            >
              {each.device !== known.thisDevice && (
                <button
                  type="button"
                  className="button is-small"
                  aria-label={`Sign out ${each.name}`}
                  onClick={() => setSheet(each)}
                >
                  Sign out
                </button>
              )}
            </Row>
          ))}
        </div>
      )}
      <ErrorRow>{problem !== status.problem && problem}</ErrorRow>
      <ButtonRow title="Change password" onClick={() => setSheet('password')} />
      <ButtonRow title="Sign out of this device" onClick={() => setSheet('out')} />
      <ButtonRow kind="danger" title="Delete account" onClick={() => setSheet('delete')} />
      {sheet === 'password' && <PasswordSheet email={email} onClose={closeSheet} />}
      {sheet === 'out' && (
        <ConfirmSheet
          title="Sign out of this device?"
          lead="Your vorls and chats stay on it, and whoever uses it can read them. To take them off, delete the vorls here after you have signed out."
          confirm="Sign out"
          onConfirm={() => accountApi.signOut().then(() => toast('Signed out of this device'))}
          onClose={closeSheet}
        />
      )}
      {sheet === 'delete' && <DeleteSheet onClose={closeSheet} />}
      {sheet && typeof sheet === 'object' && (
        <ConfirmSheet
          title={`Sign out ${sheet.name}?`}
          lead="It keeps the vorls and chats that are on it, where whoever has it can read them. Your routines go on only where you are signed in."
          confirm="Sign out"
          explain={accountErrorText}
          onConfirm={() => accountApi.signOutDevice(sheet.device).then(() => toast('Signed that device out'))}
          onClose={closeSheet}
        />
      )}
    </>
  );
}

/** One that is too long for its line breaks before the @. */
function Email({ address }: { address: string }) {
  const at = address.lastIndexOf('@');
  return (
    <>
      {address.slice(0, at)}
      <wbr />
      {address.slice(at)}
    </>
  );
}

/**
 * A running sync wins over an old problem, in text and in tone, and a problem wins over the time
 * of the last sync. `aria-live` has screen readers announce the change.
 */
function SyncState({ status: { syncing, problem, lastSyncAt } }: { status: AccountStatus }) {
  return (
    <span className="toned" data-tone={problem && !syncing ? 'orange' : 'muted'} aria-live="polite">
      {syncing ? 'Syncing…' : (problem ?? syncedText(lastSyncAt))}
    </span>
  );
}

/**
 * The button waits for a current password and for a new one that `passwordProblem` accepts for
 * this email. Whether the current one is right shows only when the request is answered, and a
 * refusal is worded by `accountErrorText`.
 */
function PasswordSheet({ email, onClose }: { email: string; onClose(): void }) {
  const [current, setCurrent] = useState('');
  const [wanted, setWanted] = useState('');
  return (
    <FormSheet
      title="Change your password"
      lead="Your other devices are signed out, but keep their vorls: sign in there again with the new password. Until then, your routines run only here. Connected phones go on reading your chats: remove those that aren't yours under “Phone”. Your recovery key stays good, so nobody else should have it."
      submit="Change password"
      submitting="Working…"
      ready={current !== '' && !passwordProblem(email, wanted)}
      explain={accountErrorText}
      onSubmit={() => accountApi.changePassword(current, wanted).then(() => toast('Password changed'))}
      onClose={onClose}
    >
      <PasswordField label="Current password" fill="current-password" onChange={setCurrent} />
      <PasswordField
        label="New password"
        fill="new-password"
        hint={wanted && passwordProblem(email, wanted)}
        onChange={setWanted}
      />
    </FormSheet>
  );
}

/**
 * Deleting takes the password again, so being signed in on an open computer isn't enough. Here it
 * need only be non-empty; the request decides whether it is right.
 */
function DeleteSheet({ onClose }: { onClose(): void }) {
  const [password, setPassword] = useState('');
  return (
    <ConfirmSheet
      title="Delete your account"
      lead="This deletes your account and everything it keeps for your other devices. The vorls on this computer stay on it. It can't be undone."
      confirm="Delete my account"
      submitting="Working…"
      ready={password !== ''}
      explain={accountErrorText}
      onConfirm={() => accountApi.remove(password).then(() => toast('Account deleted'))}
      onClose={onClose}
    >
      <PasswordField label="Your password" fill="current-password" onChange={setPassword} />
    </ConfirmSheet>
  );
}

/**
 * `fill` tells password managers which kind of password belongs here, so that the stored one isn't
 * put in as the new one.
 */
interface PasswordFieldProps {
  label: string;
  fill: 'current-password' | 'new-password';
  hint?: string | null;
  onChange(typed: string): void;
}

/**
 * The input is uncontrolled: it reports each change but is given no value back, so the caller's
 * state has to start as the empty string that the field shows.
 */
function PasswordField({ label, fill, hint, onChange }: PasswordFieldProps) {
  return (
    <label className="field">
      {label}
      <input type="password" autoComplete={fill} onChange={({ target }) => onChange(target.value)} />
      {hint && <small>{hint}</small>}
    </label>
  );
}
