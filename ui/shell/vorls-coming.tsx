/*
 * Shows the waiting screen with two buttons that both run through `attempt`: one asks for the
 * vorls again, the other cuts the link they would come over. Which pair of requests is used
 * depends on the device: a phone deals with its computer, anything else with the account. Success
 * of either is passed to the parent through `onChange`, while a failure stays here as an error
 * line.
 */
import { useState } from 'react';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { accountApi } from '../client/requests/account.ts';
import { syncApi } from '../client/requests/sync.ts';
import { ErrorLine } from '../kit/actions/error-line.tsx';
import { useBusy } from '../kit/actions/use-busy.ts';
import { isPhone } from '../kit/device/platform.ts';
import { Splash } from './splash.tsx';

const FROM_COMPUTER = {
  words: 'They come from your computer. Keep Kelvo Vorls open there, with both devices on the same Wi-Fi.',
  bring: syncApi.now,
  leave: syncApi.disconnect,
};
const FROM_ACCOUNT = {
  words: 'They come from your account, as soon as it can be reached.',
  bring: accountApi.sync,
  leave: accountApi.signOut,
};

/** Stands in place of the first run while the vorls of another device are on their way. */
export function VorlsComing({ onChange }: { onChange(): void }) {
  const { words, bring, leave } = isPhone() ? FROM_COMPUTER : FROM_ACCOUNT;
  const [busy, setBusy] = useBusy();
  const [problem, setProblem] = useState<string | null>(null);

  async function attempt(work: () => Promise<unknown>): Promise<void> {
    setBusy(true);
    setProblem(null);
    // A failed request becomes the problem text instead of a rejection, so the next line still
    // runs and frees the buttons.
    await work().then(onChange, (error) => setProblem(errorMessage(error)));
    setBusy(false);
  }

  return (
    <Splash title="Your vorls are still coming">
      <p role="status">{busy ? 'Asking for them…' : words}</p>
      <ErrorLine>{problem}</ErrorLine>
      <button type="button" className="button is-main" disabled={busy} onClick={() => attempt(bring)}>
        Try again
      </button>
      <button type="button" className="button is-quiet" disabled={busy} onClick={() => attempt(leave)}>
        Start without them
      </button>
    </Splash>
  );
}
