/*
 * Shows the engine's phase as a screen: a waiting screen while it starts, an explanation when it
 * failed, and the whole app once it is ready. The phase comes from the engine host's store, so a
 * restart from either of the first two screens changes what is shown by way of that store. Notices
 * from the journal and the engine are laid above whichever screen is there. While the engine is
 * ready and the phone can notify, the schedule of notifications is kept up to date too.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { copyToClipboard } from '../../ui/kit/device/clipboard.ts';
import { Spinner } from '../../ui/kit/states/loading.tsx';
import { AppRoot } from '../../ui/shell/app-root.tsx';
import { Splash } from '../../ui/shell/splash.tsx';
import { type BrainJournal, STRIKE_NOTICES } from '../brain/journal.ts';
import type { NotificationSchedule } from '../bridge/bridge.ts';
import type { EngineHost } from '../host/engine-host.ts';
import type { PhoneHost } from '../host/phone-host.ts';
import { OPEN_ELSEWHERE } from '../messages.ts';
import { phoneDetails, startDetails } from './details.ts';
import { watchNotifications } from './notifications.ts';
import './phone-root.css';

interface PhoneRootProps {
  engine: EngineHost;
  host: PhoneHost;
  journal: BrainJournal;
  /** Null in the preview. */
  notifications: NotificationSchedule | null;
}

const SLOW_MS = 6000;
const STUCK_MS = 12_000;

/** The start screen until the engine is ready, then all of Kelvo; above either, what the phone has to say. */
export function PhoneRoot({ engine, host, journal, notifications }: PhoneRootProps) {
  // The engine lives outside React; this draws the page again when its state changes.
  const state = useSyncExternalStore(engine.subscribe, engine.state);
  const isReady = state.phase === 'ready';
  // Holds the texts that were dismissed, so the same words stay away until the page is loaded
  // again, while a new text still appears.
  const [seen, setSeen] = useState<string[]>([]);
  useEffect(() => {
    // The function returned is the effect's cleanup, so watching stops when the engine leaves
    // "ready" and starts afresh when it is back.
    if (isReady && notifications) return watchNotifications(notifications);
  }, [isReady, notifications]);

  // Empty when there is no strike. The filter below drops empty texts, so
  // `notices.includes(strike)` is true only for a real strike that is still showing.
  const strike = journal.strike ? STRIKE_NOTICES[journal.strike.action] : '';
  // The engine's notice waits until the app is ready, while a strike is shown in every phase.
  const notices = [strike, isReady ? state.notice : ''].filter((notice) => notice && !seen.includes(notice));
  const restart = () => engine.restart();
  return (
    <>
      {notices.length > 0 && (
        <div className="phone-notice" role="status">
          <p>{notices.join(' ')}</p>
          {notices.includes(strike) && (
            <CopyDetails details={async () => phoneDetails(await host.memory(), journal)} />
          )}
          <button type="button" className="button is-main" onClick={() => setSeen([...seen, ...notices])}>
            OK
          </button>
        </div>
      )}
      {isReady && <AppRoot />}
      {state.phase === 'starting' && <Starting {...state} onRestart={restart} />}
      {state.phase === 'failed' && (
        <Failed
          error={state.error}
          details={startDetails(engine, journal, state.error)}
          onRestart={restart}
        />
      )}
    </>
  );
}

function Starting({ stage, since, onRestart }: { stage: string; since: number; onRestart(): void }) {
  // Begins at `since`, so the first draw counts zero time. If a restart moves `since` ahead of the
  // last tick, the difference is negative and the slow texts hide again.
  const [now, setNow] = useState(since);
  useEffect(() => {
    // The thresholds are checked once a second. With `since` at 10,000, the text comes at the
    // first tick from 16,000 on and the button from 22,000 on.
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return (
    <main className="splash">
      <h1 className="for-screen-readers">Vorls</h1>
      <Spinner />
      {now - since >= SLOW_MS && (
        <p>
          Still getting your vorls ready… <small className="start-stage">{stage}</small>
        </p>
      )}
      {now - since >= STUCK_MS && (
        <button type="button" className="button" onClick={onRestart}>
          Start again
        </button>
      )}
    </main>
  );
}

function Failed({ error, details, onRestart }: { error: string; details: string; onRestart(): void }) {
  // Told apart by the exact message. The app being open in another place is no fault to report, so
  // the details and their button are left out.
  const isOpenElsewhere = error === OPEN_ELSEWHERE;
  return (
    <Splash title="Vorls couldn't start">
      <p>
        {isOpenElsewhere
          ? error
          : 'Something on this phone stopped the app from getting ready. Nothing has happened to your vorls. Try again, and if it keeps happening, send us the details.'}
      </p>
      <div className="start-actions">
        <button type="button" className="button is-main" onClick={onRestart}>
          Try again
        </button>
        {!isOpenElsewhere && <CopyDetails details={async () => details} />}
      </div>
      {!isOpenElsewhere && <pre className="start-details">{details}</pre>}
    </Splash>
  );
}

/**
 * `details` is called at the click, so the phone's memory is read then and not at each draw. The
 * label changes only if `copyToClipboard` answers that it worked.
 */
function CopyDetails({ details }: { details(): Promise<string> }) {
  const [isCopied, setIsCopied] = useState(false);
  return (
    <button
      type="button"
      className="button"
      onClick={() => details().then(copyToClipboard).then(setIsCopied)}
    >
      {isCopied ? 'Copied' : 'Copy details'}
    </button>
  );
}
