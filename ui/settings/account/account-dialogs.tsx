// The two moments with an account that can't be taken back.

import { useState } from 'react';
import { copyToClipboard } from '../../kit/device/clipboard.ts';
import { AlertSheet } from '../../kit/sheets/sheet.tsx';
import './account.css';

export function ChoiceDialog({
  busy,
  onReplace,
  onKeep,
}: {
  busy: boolean;
  onReplace(): void;
  onKeep(): void;
}) {
  return (
    <AlertSheet
      name="Which vorls to keep"
      title="This account already has vorls, and so does this computer."
      lead="Use the account's vorls on this computer? The vorls that are here now will be replaced, and can't be brought back. Your account isn't changed."
      onClose={() => busy || onKeep()}
    >
      <div className="account-buttons">
        <button type="button" className="button is-main" disabled={busy} onClick={onReplace}>
          {busy ? 'Working…' : "Use the account's vorls"}
        </button>
        <button type="button" className="button" disabled={busy} onClick={onKeep}>
          Keep this computer's
        </button>
      </div>
    </AlertSheet>
  );
}

/** Only "Done" closes it: the key is never shown again. */
export function RecoveryKeySheet({ recoveryKey, onDone }: { recoveryKey: string; onDone(): void }) {
  const [isCopied, setIsCopied] = useState(false);
  const [isSaved, setIsSaved] = useState(false);
  return (
    <AlertSheet
      name="Your recovery key"
      title="Keep your recovery key"
      lead="If you forget your password, this is the only way back into your account and your vorls: Vorls can't reset it for you. Write it down or save it in a password manager. It's shown once."
      onClose={() => undefined}
    >
      <div className="recovery-key">
        <code>{recoveryKey}</code>
        <button
          type="button"
          className="button is-small"
          onClick={() => copyToClipboard(recoveryKey).then(setIsCopied)}
        >
          {isCopied ? 'Copied' : 'Copy'}
        </button>
      </div>
      <label className="recovery-saved">
        <input type="checkbox" checked={isSaved} onChange={({ target }) => setIsSaved(target.checked)} />
        I've saved my recovery key
      </label>
      <div className="actions">
        <button type="button" className="button is-main" disabled={!isSaved} onClick={onDone}>
          Done
        </button>
      </div>
    </AlertSheet>
  );
}
