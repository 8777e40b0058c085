// A guardian makes a code for a child's device.

import { useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import type { AgeBand } from '../../../core/devices/family/policy.ts';
import { firstChars } from '../../../core/foundation/text/text.ts';
import { FAMILY_NAME_LENGTH } from '../../../core/foundation/vocabulary/family.ts';
import { api } from '../../client/requests/api.ts';
import { familyApi } from '../../client/requests/family.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { ErrorLine } from '../../kit/actions/error-line.tsx';
import { toast } from '../../kit/actions/toast.tsx';
import { useAction } from '../../kit/actions/use-action.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { copyToClipboard } from '../../kit/device/clipboard.ts';
import { Icon } from '../../kit/icon.tsx';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import { QrCode } from '../qr/qr-code.tsx';
import { AGE_BAND_CHOICES, inviteExpiryText } from './texts.ts';

/**
 * Collects the names and the age, has a code made, and hands the new link to `onLinked`. The code
 * itself isn't shown here: that is for InviteSheet, which takes a link.
 */
export function AddChildSheet({ onClose, onLinked }: { onClose(): void; onLinked(link: FamilyLink): void }) {
  const [childName, setChildName] = useState('');
  const [ageBand, setAgeBand] = useState<AgeBand>('10-12');
  // Null until the guardian types. The owner's name can therefore arrive late and still fill the
  // field, but it never replaces typed text. Clearing the field gives an empty string, which `??`
  // keeps, so the default doesn't jump back in.
  const [typedName, setTypedName] = useState<string | null>(null);
  const { answer: state } = useAnswer(api.state, '');
  // Cut here because `maxLength` restrains typing, not a value set from code.
  const guardianName = typedName ?? firstChars(state?.owner?.displayName ?? '', FAMILY_NAME_LENGTH);

  // A failed request rejects this promise before `onLinked` is called, so FormSheet gets the error
  // and no link is passed on.
  async function makeCode(): Promise<void> {
    // A guardian's name of nothing but spaces is sent as undefined, not as an empty name. The
    // child's name needs no such care, as `ready` asks for at least one character that isn't a
    // space.
    const names = { childName: childName.trim(), guardianName: guardianName.trim() || undefined };
    onLinked(await familyApi.invite({ ...names, ageBand }));
  }

  return (
    <FormSheet
      title="Add a child"
      lead="You'll be able to set how many vorls they have, what those vorls can do, and send reminders through them. What your child says to their vorls stays on their device."
      submit="Make a code"
      ready={childName.trim() !== ''}
      onSubmit={makeCode}
      onClose={onClose}
    >
      <label className="field">
        Your child's name
        <input
          // biome-ignore lint/a11y/noAutofocus: the sheet begins with it
          autoFocus
          required
          maxLength={FAMILY_NAME_LENGTH}
          value={childName}
          onChange={({ target }) => setChildName(target.value)}
        />
      </label>
      <div className="field family-field">
        Age
        <Segmented<AgeBand> label="Age" value={ageBand} options={AGE_BAND_CHOICES} onChange={setAgeBand} />
        <small>
          Their age picks sensible starting limits and how their vorl talks. You can change any of it.
        </small>
      </div>
      <label className="field">
        Your name, as they'll see it
        <input
          maxLength={FAMILY_NAME_LENGTH}
          placeholder="Mum, Dad or your first name"
          value={guardianName}
          onChange={({ target }) => setTypedName(target.value)}
        />
      </label>
    </FormSheet>
  );
}

interface InviteProps {
  link: FamilyLink;
  /** Given the link with its new code. */
  onChange(link: FamilyLink): void;
}

/** Shows the code that was just made, until the child's device has used it. */
export function InviteSheet({
  link,
  problem,
  onChange,
  onClose,
}: InviteProps & { problem: string | null; onClose(): void }) {
  // Depends on the parent passing down the current link: as soon as its state is no longer
  // 'waiting', the code gives way to the line that the device has joined. A `problem` stands above
  // either of them.
  return (
    <Sheet title={`Link ${link.peerName}'s device`} onClose={onClose}>
      <div className="form">
        <ErrorLine role="status">{problem}</ErrorLine>
        {link.state === 'waiting' ? (
          <FamilyInvitePanel link={link} onChange={onChange} />
        ) : (
          <p role="status">{link.peerName}'s device has joined.</p>
        )}
        <div className="actions">
          <button type="button" className="button is-main" onClick={onClose}>
            Done
          </button>
        </div>
      </div>
    </Sheet>
  );
}

/**
 * Shows a code to scan or copy, or the way to a new one if the link has no invitation left. The
 * child's page uses it as well as InviteSheet, so it brings no sheet of its own. Renewing returns
 * the whole link, and the new code appears once the parent has taken that through `onChange`.
 */
export function FamilyInvitePanel({ link: { id, invite, peerName: child }, onChange }: InviteProps) {
  const { busy, run } = useAction();
  // Made once for both branches below. It is the main button when it is the one thing left to do,
  // and a plain one beside "Copy code".
  const newCode = (
    <button
      type="button"
      className={invite ? 'button' : 'button is-main'}
      disabled={busy}
      onClick={() => run(() => familyApi.renew(id).then(onChange))}
    >
      New code
    </button>
  );
  // This return must stay ahead of the steps, which read `invite.code` and `invite.expiresAt`.
  if (!invite) {
    return (
      <div className="family-invite">
        <p>That invitation ran out. Make a new one for {child}.</p>
        {newCode}
      </div>
    );
  }
  return (
    <div className="family-invite">
      <ol className="family-steps">
        <li>
          On {child}'s device, open <strong>Vorls</strong> and go to <strong>Settings → Family</strong>.
        </li>
        <li>
          Choose <strong>Join a family</strong>, then scan this code or paste it.
        </li>
      </ol>
      <QrCode value={invite.code} size={220} label={`Family code for ${child}`} />
      <input
        className="qr-text"
        readOnly
        aria-label="The code, as text"
        value={invite.code}
        onFocus={({ target }) => target.select()}
      />
      <div className="actions">
        <button type="button" className="button" onClick={() => copyCode(invite.code)}>
          <Icon name="copy" size={18} /> Copy code
        </button>
        {newCode}
      </div>
      <small>
        {inviteExpiryText(invite.expiresAt)}. It can be used once. Only share it with {child}.
      </small>
    </div>
  );
}

/**
 * Copying can be refused, so the toast then points to the text field, which selects the whole code
 * when it gets the focus.
 */
async function copyCode(code: string): Promise<void> {
  toast((await copyToClipboard(code)) ? 'Code copied' : "Couldn't copy. Select the code and copy it.");
}
