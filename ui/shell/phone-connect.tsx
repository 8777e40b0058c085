/*
 * Takes a pairing code from the camera or from pasted text, asks for consent, then connects and
 * waits until the vorls have arrived. Both ways in end in the same code state, which opens the
 * confirming sheet; only its submit starts connect. From there bringOver polls the engine and
 * reports a running count, and beginAnew reloads the app at the end. A failure puts the page back
 * to where the owner can try again, with the problem shown.
 */
import { useEffect, useState } from 'react';
import { PAIRING_CODE_PREFIX } from '../../core/foundation/text/key-forms.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { api } from '../client/requests/api.ts';
import { syncApi } from '../client/requests/sync.ts';
import { ErrorLine } from '../kit/actions/error-line.tsx';
import { AS_TYPED } from '../kit/device/keyboard.ts';
import { Icon } from '../kit/icon.tsx';
import { goBackOr, replaceAddress } from '../kit/pages/way-back.tsx';
import { FormSheet } from '../kit/sheets/form-sheet.tsx';
import { Spinner } from '../kit/states/loading.tsx';
import { pause } from '../kit/timers.ts';
import { QrScanner } from '../settings/qr/qr-scanner.tsx';
import './phone-connect.css';

/**
 * The wait before each look at the connection's status, the first one included.
 */
const CONNECT_POLL_MS = 700;
/**
 * Counted after trimming: nine characters and a line break still leave the button disabled.
 */
const SHORTEST_CODE = 10;

const CAMERA_NOTES = {
  unavailable: "This phone's camera isn't available here.",
  refused: "Vorls can't use the camera. You can allow it in Settings, or paste the code instead.",
};

/** Brings the vorls over from a computer, by the code that it shows. */
export function PhoneConnectScreen() {
  const [hasVorls, setHasVorls] = useState(false);
  const [isPasting, setIsPasting] = useState(false);
  // Set by the scanner or the paste form. While it isn't null the sheet is open and the scanner is
  // gone; closing the sheet sets it back to null, which brings the scanner back.
  const [code, setCode] = useState<string | null>(null);
  /** How many things have arrived; null while no connection is being made. */
  const [received, setReceived] = useState<number | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  // Compared with null because 0 already means connecting: the status line says so at 0 and gives
  // a number from 1 on.
  const isConnecting = received !== null;
  useEffect(() => {
    // Where the engine doesn't answer this, connecting fails too, and says why.
    api.state().then(
      ({ vorls }) => setHasVorls(vorls.length > 0),
      () => undefined,
    );
  }, []);

  async function connect(code: string): Promise<void> {
    // Set before the first request, so the scanner and the switch to pasting disappear at once.
    setReceived(0);
    setProblem(null);
    try {
      await bringOver(code, setReceived);
      beginAnew();
    } catch (error) {
      // The computer has said yes, and the rest of its vorls follows.
      const state = await api.state().catch(() => null);
      // State is null when the engine doesn't answer this either, and then the first error is the
      // one shown. On the early return received stays set, so the page looks busy until it
      // reloads.
      if (state?.awaitsVorls) return beginAnew();
      setProblem(errorMessage(error));
      setReceived(null);
    }
  }

  // Pasting is checked before connecting, so the form stays mounted during the attempt and the
  // pasted text is still there if it fails. The sheet's submit doesn't wait for connect; progress
  // and problems appear on the page instead.
  return (
    <main className="phone-connect">
      <button type="button" className="button is-quiet phone-connect-back" onClick={() => goBackOr('#/')}>
        <Icon name="back" /> Back
      </button>
      <h1>Bring your vorls over</h1>
      <ol>
        <li>
          On your computer, open <b>Kelvo Vorls</b> and go to <b>Settings → Connect a phone</b>
        </li>
        <li>Point this phone at the code. Both need to be on the same Wi-Fi.</li>
      </ol>
      {hasVorls && (
        <p className="phone-connect-warning">
          The vorls on this phone will be replaced by the ones on your computer.
        </p>
      )}
      {isPasting ? (
        <PasteForm isConnecting={isConnecting} onCode={setCode} />
      ) : isConnecting ? (
        <div className="qr-scanner">
          <Spinner label="Connecting" />
        </div>
      ) : (
        code === null && (
          <QrScanner
            prefix={PAIRING_CODE_PREFIX}
            pauseMs={120}
            label="Camera"
            notes={CAMERA_NOTES}
            onCode={setCode}
          />
        )
      )}
      <p role="status">
        {isConnecting &&
          (received > 0
            ? `Bringing your vorls over… ${received} things so far`
            : 'Connecting to your computer…')}
      </p>
      <ErrorLine>{problem}</ErrorLine>
      {code !== null && (
        <FormSheet
          title="Is this your own computer?"
          lead="Whoever has it will read all that you tell your vorls on this phone, and can write to you in their name."
          submit="Yes, connect"
          onSubmit={async () => void connect(code)}
          onClose={() => setCode(null)}
        />
      )}
      {!isConnecting && (
        <button type="button" className="button is-quiet" onClick={() => setIsPasting(!isPasting)}>
          {isPasting ? 'Use the camera' : 'Paste the code instead'}
        </button>
      )}
    </main>
  );
}

/** All that the page knows is of the vorls that were here before. */
function beginAnew(): void {
  // The address is changed first, because a reload opens whichever address stands at that moment.
  replaceAddress('#/chats');
  window.location.reload();
}

async function bringOver(code: string, onProgress: (received: number) => void): Promise<void> {
  await syncApi.connect(code);
  // Ends by returning at 'done' or by throwing. A status request that fails throws as well, and
  // connect handles them all in one place.
  for (;;) {
    await pause(CONNECT_POLL_MS);
    const view = await syncApi.status();
    if (view.role !== 'phone') throw new Error("This device can't connect to a computer.");
    const { phase, received, error } = view.connecting;
    if (phase === 'done') return;
    // Any phase other than 'done' and 'connecting' counts as failed, with the engine's own message
    // if it gave one.
    if (phase !== 'connecting') throw new Error(error ?? "Couldn't connect to your computer.");
    onProgress(received);
  }
}

function PasteForm({ isConnecting, onCode }: { isConnecting: boolean; onCode(code: string): void }) {
  const [text, setText] = useState('');
  const code = text.trim();
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        onCode(code);
      }}
    >
      <textarea
        className="qr-text"
        rows={4}
        aria-label="Code from your computer"
        placeholder="Paste the code from your computer"
        {...AS_TYPED}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <button type="submit" className="button is-main" disabled={isConnecting || code.length < SHORTEST_CODE}>
        {isConnecting ? 'Connecting…' : 'Connect'}
      </button>
    </form>
  );
}
