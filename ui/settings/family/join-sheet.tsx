import { type SubmitEvent, useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import { FAMILY_CODE_PREFIX } from '../../../core/foundation/text/key-forms.ts';
import { familyApi } from '../../client/requests/family.ts';
import { ErrorLine } from '../../kit/actions/error-line.tsx';
import { useSubmit } from '../../kit/actions/use-action.ts';
import { AS_TYPED } from '../../kit/device/keyboard.ts';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import { QrScanner } from '../qr/qr-scanner.tsx';

const SHORTEST_CODE = 20;

const CAMERA_NOTES = {
  unavailable: "This device's camera isn't available here. Paste the code instead.",
  refused: "Vorls can't use the camera. You can allow it in Settings, or paste the code.",
};

/** Reads a guardian's code with the camera, or takes it pasted. */
export function JoinFamilySheet({
  onClose,
  onJoined,
}: {
  onClose(): void;
  onJoined(link: FamilyLink): void;
}) {
  const [isScanning, setScanning] = useState(true);
  const [text, setText] = useState('');
  const { busy, refusal, run } = useSubmit();

  async function join(code: string): Promise<void> {
    if (busy) return;
    const hasJoined = await run(() => familyApi.join(code).then(onJoined));
    if (hasJoined) return onClose();
    // Or the camera would read the same code again at once.
    setScanning(false);
  }

  function submit(event: SubmitEvent): void {
    event.preventDefault();
    void join(text);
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
            <QrScanner prefix={FAMILY_CODE_PREFIX} label="Scan the code" notes={CAMERA_NOTES} onCode={join} />
            {busy && <p role="status">Joining…</p>}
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
            <ErrorLine>{refusal}</ErrorLine>
            <div className="actions">
              <button type="button" className="button" onClick={() => setScanning(true)}>
                Scan it
              </button>
              <button
                type="submit"
                className="button is-main"
                disabled={busy || text.trim().length < SHORTEST_CODE}
              >
                Join
              </button>
            </div>
          </>
        )}
      </form>
    </Sheet>
  );
}
