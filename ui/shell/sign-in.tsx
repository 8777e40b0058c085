/*
 * Asks for an access token, has it checked, and calls onSignedIn once it is accepted. Each other
 * result of the check is a key into TOKEN_PROBLEMS, whose text appears under the form.
 */
import { type SubmitEvent, useState } from 'react';
import { ErrorLine } from '../kit/actions/error-line.tsx';
import { useBusy } from '../kit/actions/use-busy.ts';
import { checkToken, TOKEN_PROBLEMS } from './check-token.ts';
import { Splash } from './splash.tsx';

/** For servers that ask for an access token. */
export function SignIn({ onSignedIn }: { onSignedIn(): void }) {
  const [token, setToken] = useState('');
  const [busy, setBusy] = useBusy();
  const [problem, setProblem] = useState<string | null>(null);
  // A token of spaces alone counts as empty, and what is checked is the trimmed text.
  const canSignIn = token.trim() !== '' && !busy;

  async function signIn(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    // The disabled button shows the same rule; this keeps a second check from starting during the
    // first.
    if (!canSignIn) return;
    setBusy(true);
    setProblem(null);
    const result = await checkToken(token.trim());
    // Busy stays on here, so the form can't be sent again before the parent takes it away.
    if (result === 'ok') return onSignedIn();
    setProblem(TOKEN_PROBLEMS[result]);
    setBusy(false);
  }

  return (
    <Splash title="Sign in to your Kelvo server">
      <p>This server asks for an access token. Enter it once; this browser keeps it.</p>
      <form onSubmit={signIn}>
        <input
          type="password"
          value={token}
          placeholder="Access token"
          aria-label="Access token"
          autoComplete="off"
          aria-invalid={problem !== null}
          onChange={(event) => setToken(event.target.value)}
        />
        <button type="submit" className="button is-main" disabled={!canSignIn}>
          {busy ? 'Checking…' : 'Sign in'}
        </button>
        <ErrorLine>{problem}</ErrorLine>
      </form>
    </Splash>
  );
}
