/*
 * Takes a family code on the child's device and asks for consent before using it. Scanning and
 * pasting both end in `code`, and once that is set the question replaces the first sheet. The code
 * is sent when the question is answered with yes, and the resulting link goes to `onJoined`.
 */
import { type SubmitEvent, useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import { FAMILY_CODE_PREFIX } from '../../../core/foundation/text/key-forms.ts';
import { familyApi } from '../../client/requests/family.ts';
import { AS_TYPED } from '../../kit/device/keyboard.ts';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import { QrScanner } from '../qr/qr-scanner.tsx';

/**
 * Keeps the Join button off for text that is plainly too short: 19 characters after trimming leave
 * it disabled, 20 enable it. It says nothing about whether the code is valid, which is left to the
 * request.
 */
const SHORTEST_CODE = 20;

const CAMERA_NOTES = {
  unavailable: "This device's camera isn't available here. Paste the code instead.",
  refused: "Vorls can't use the camera. You can allow it in Settings, or paste the code.",
};

interface JoinFamilyProps {
  onClose(): void;
  onJoined(link: FamilyLink): void;
}

/** Reads a guardian's code with the camera, or takes it pasted. */
export function JoinFamilySheet({ onClose, onJoined }: JoinFamilyProps) {
  const [isScanning, setScanning] = useState(true);
  const [text, setText] = useState('');
  // Null until a code is scanned or submitted. Nothing sets it back, so the question leads on to
  // joining or to closing, not back to the camera.
  const [code, setCode] = useState<string | null>(null);
  // Stands after the hooks, because React needs the same ones called in the same order on each
  // render.
  if (code !== null) return <JoinQuestion code={code} onClose={onClose} onJoined={onJoined} />;

  function submit(event: SubmitEvent): void {
    // Without this the browser would submit the form itself and load the page anew, losing the
    // pasted text.
    event.preventDefault();
    setCode(text);
  }

  return (
    <Sheet title="Join a family" onClose={onClose}>
      <form className="form" onSubmit={submit}>
        <p className="form-lead">
          Ask your parent to open <strong>Settings → Family</strong> on their Vorls and add you. They'll show
          a code.
        </p>
        {isScanning ? (
          <>
            <QrScanner
              prefix={FAMILY_CODE_PREFIX}
              label="Scan the code"
              notes={CAMERA_NOTES}
              onCode={setCode}
            />
            <button type="button" className="button" onClick={() => setScanning(false)}>
              Paste the code instead
            </button>
          </>
        ) : (
          <>
            <textarea
              // biome-ignore lint/a11y/noAutofocus: the owner has chosen to paste
              autoFocus
              rows={4}
              className="qr-text"
              {...AS_TYPED}
              aria-label="The code your parent showed you"
              placeholder="Paste the code your parent showed you"
              value={text}
              onChange={({ target }) => setText(target.value)}
            />
            <div className="actions">
              <button type="button" className="button" onClick={() => setScanning(true)}>
                Scan it
              </button>
              <button type="submit" className="button is-main" disabled={text.trim().length < SHORTEST_CODE}>
                Join
              </button>
            </div>
          </>
        )}
      </form>
    </Sheet>
  );
}

/** A code can come from anybody, and once its limits are here, only whoever made it can take them away. */
function JoinQuestion({ code, onClose, onJoined }: JoinFamilyProps & { code: string }) {
  // The one place that sends the code. Keep the request behind this button: sent straight from the
  // scanner, it would hand over control before the child has read what that means. If joining
  // fails, `onJoined` isn't called.
  return (
    <FormSheet
      title="Is this code from your parent?"
      lead="Anyone can make one and call themselves “Mum”. Join only if your parent gave it to you themselves. Whoever made it will look after your Vorls:"
      submit="Yes, join"
      submitting="Joining…"
      cancel="Don't join"
      onSubmit={() => familyApi.join(code).then(onJoined)}
      onClose={onClose}
    >
      <ul className="family-steps">
        <li>They decide how many vorls you have, what those may do, and when.</li>
        <li>They can send you reminders through your vorls.</li>
        <li>They see your vorls' names and looks, and when you last chatted, but never what you say.</li>
        <li>
          <strong>You can't leave by yourself</strong> until they've been out of touch for three weeks.
        </li>
      </ul>
    </FormSheet>
  );
}
