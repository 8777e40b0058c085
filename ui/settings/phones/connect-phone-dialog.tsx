/*
 * Pairs a phone with this computer by showing a code, both as a picture and as text to copy.
 * `newPairing` notes the phones that are already paired and then asks for a code. From then on the
 * dialog looks at the paired phones again and again, and takes one that isn't in that note for the
 * newcomer, tells its parent and closes. A code that runs out stays in its frame with a button
 * that fetches the next one.
 */
import type { PairedPhone } from '../../../core/devices/sync/host.ts';
import { syncApi } from '../../client/requests/sync.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { ErrorLine } from '../../kit/actions/error-line.tsx';
import { errorText } from '../../kit/actions/refusal.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { copyAndTell } from '../../kit/device/clipboard.ts';
import { Icon } from '../../kit/icon.tsx';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import { useEvery, useNow } from '../../kit/timers.ts';
import { runningClock } from '../../kit/words/times.ts';
import { QrCode } from '../qr/qr-code.tsx';
import './connect-phone-dialog.css';

const LOOK_EVERY_MS = 1500;

/** Shows a code that pairs one phone, and closes by itself when one has used it. */
export function ConnectPhoneDialog({ onClose, onConnected }: { onClose(): void; onConnected(): void }) {
  const { answer: pairing, setAnswer, problem, refresh } = useAnswer(newPairing, null);
  const secondsLeft = useSecondsUntil(pairing?.expiresAt);
  // The seconds are 0 without a pairing too, so the null check keeps a code that is still on its
  // way from counting as expired.
  const hasExpired = pairing !== null && secondsLeft === 0;

  // There is no interval until there is a code. Expiry doesn't end the looking, so a phone that
  // used the code in its last second is still noticed.
  useEvery(pairing && LOOK_EVERY_MS, async () => {
    // A look that fails counts as one that found no phones: the dialog stays open and a later look
    // can succeed.
    const phones = await pairedPhones().catch(() => []);
    const newcomer = phones.find(({ id }) => pairing && !pairing.before.has(id));
    if (!newcomer) return;
    toast(`${newcomer.name} is connected`);
    onConnected();
    onClose();
  });

  function renew(): void {
    // Takes the old code and its copy button away at once, so nobody scans it while the new one is
    // being fetched.
    setAnswer(null);
    refresh();
  }

  return (
    <Sheet title="Connect your phone" onClose={onClose}>
      <div className="connect-phone">
        <p>
          Open Vorls on your phone, tap <strong>Bring my vorls from my computer</strong>, and scan this code.
          Your phone and this computer need to be on the same Wi-Fi.
        </p>
        <p>
          <strong>Show this code to nobody else.</strong> Whoever scans it reads all your chats from then on,
          and can tell your vorls what to do.
        </p>
        {problem ? (
          <>
            <ErrorLine>{errorText(problem)}</ErrorLine>
            <button type="button" className="button" onClick={renew}>
              Try again
            </button>
          </>
        ) : (
          <div className="connect-phone-frame" data-expired={hasExpired || undefined}>
            {pairing ? (
              <QrCode value={pairing.code} label="Code to scan with Vorls on your phone" />
            ) : (
              <Spinner />
            )}
            {hasExpired && (
              <button type="button" className="button is-main" onClick={renew}>
                Show a new code
              </button>
            )}
          </div>
        )}
        {secondsLeft > 0 && <p role="timer">The code works once, for another {runningClock(secondsLeft)}.</p>}
        {pairing && (
          <>
            <button type="button" className="button" onClick={() => copyAndTell(pairing.code, 'Code copied')}>
              <Icon name="copy" size={18} /> Copy code
            </button>
            <small>Can't scan? Paste the code into the phone instead.</small>
          </>
        )}
        <small>
          If your computer asks whether Kelvo Vorls may accept connections, choose Allow. Everything between
          your phone and computer is encrypted.
        </small>
      </div>
    </Sheet>
  );
}

/** A code, and the phones that were paired before it. */
async function newPairing() {
  // Must come before the request for a code. If the phones were read afterwards, one that paired
  // in between would be in this set and would never be seen as new.
  const before = new Set((await pairedPhones()).map(({ id }) => id));
  return { ...(await syncApi.pairing()), before };
}

async function pairedPhones(): Promise<PairedPhone[]> {
  const view = await syncApi.status();
  // A device in another role has no list of phones, which here is the same as having none.
  return view.role === 'computer' ? view.phones : [];
}

function useSecondsUntil(end: string | undefined): number {
  const now = useNow(1000).getTime();
  // Rounded to the nearest second and held at 0: with 1400 ms left this gives 1, with 400 ms it
  // gives 0, and a time that has passed stays at 0. Without an end it is 0 as well.
  return end ? Math.max(0, Math.round((Date.parse(end) - now) / 1000)) : 0;
}
