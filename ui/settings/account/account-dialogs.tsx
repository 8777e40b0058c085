// The two moments with an account that can't be taken back.

import { useState } from 'react';
import type { Choice } from '../../../core/devices/account/account-service.ts';
import type { ApiError } from '../../client/request.ts';
import { copyToClipboard } from '../../kit/device/clipboard.ts';
import { AlertSheet } from '../../kit/sheets/sheet.tsx';
import './account.css';

/**
 * `question` is the refusal an account request came back with; the form opens this dialog only for
 * an error whose kind starts with `has-`. `onChoose` sends that request again with the answer,
 * while `onKeep` sends nothing.
 */
interface ChoiceDialogProps {
  busy: boolean;
  question: ApiError;
  onChoose(choice: Choice): void;
  onKeep(): void;
}

/**
 * Asks which vorls win when both the account and this computer have some. For `has-changes` the
 * title is the error's own message and taking over is offered too; for another kind the text is
 * fixed and the choice is to replace or to keep. Choosing doesn't close the dialog: the form drops
 * it once the repeated request has succeeded or failed for some other reason.
 */
export function ChoiceDialog({ busy, question, onChoose, onKeep }: ChoiceDialogProps) {
  const isBack = question.kind === 'has-changes';
  const [title, lead] = isBack
    ? [
        question.message,
        "Was all of that you? Then take it over, and it is done on your other devices too. If not, use the account's vorls: they replace those that are here now, which can't be brought back, nor can the files, mailboxes and apps that only this computer has.",
      ]
    : [
        'This account already has vorls, and so does this computer.',
        "Use the account's vorls on this computer? The vorls that are here now will be replaced, and can't be brought back. Your account isn't changed.",
      ];
  // While `busy`, closing does nothing: `busy || onKeep()` stops at `true`, so the dialog can't
  // vanish during a request that may be replacing the vorls.
  return (
    <AlertSheet name="Which vorls to keep" title={title} lead={lead} onClose={() => busy || onKeep()}>
      <div className="account-buttons">
        <button
          type="button"
          className={isBack ? 'button' : 'button is-main'}
          disabled={busy}
          onClick={() => onChoose({ replace: true })}
        >
          {busy ? 'Working…' : "Use the account's vorls"}
        </button>
        {isBack && (
          <button
            type="button"
            className="button"
            disabled={busy}
            onClick={() => onChoose({ takeOver: true })}
          >
            Take it over
          </button>
        )}
        <button type="button" className="button" disabled={busy} onClick={onKeep}>
          {isBack ? 'Not now' : "Keep this computer's"}
        </button>
      </div>
    </AlertSheet>
  );
}

/** Only "Done" closes it: the key is never shown again. */
export function RecoveryKeySheet({ recoveryKey, onDone }: { recoveryKey: string; onDone(): void }) {
  // Holds what `copyToClipboard` resolves to, so a false result leaves the button at “Copy”.
  const [isCopied, setIsCopied] = useState(false);
  // Unlocks “Done”; clearing the box again locks it. Since `onClose` does nothing, the box has to
  // be ticked before the sheet can go.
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
