/*
 * Collects what is needed to sign in, make an account or recover one, and sends it. Submitting
 * runs `mistakeIn` first, and only input without a mistake reaches `send`, which lets `ask` pick
 * the request for the mode. A refusal that is really a question opens `ChoiceDialog`, whose answer
 * goes through `send` again with the same typed fields. Success is handed to `onSignedIn`; other
 * failures end as text in the error line.
 */
import { type SubmitEvent, useId, useState } from 'react';
import type { AccountAnswer } from '../../../api/answers.ts';
import type { Choice } from '../../../core/devices/account/account-service.ts';
import { passwordProblem } from '../../../core/foundation/text/passwords.ts';
import { ApiError } from '../../client/request.ts';
import { accountApi } from '../../client/requests/account.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { ErrorLine } from '../../kit/actions/error-line.tsx';
import { useBusy } from '../../kit/actions/use-busy.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { ChoiceDialog } from './account-dialogs.tsx';
import { accountErrorText, looksLikeEmail } from './account-texts.ts';
import './account.css';

/**
 * `recover` has no tab of its own: the button “Forgot your password?” leads to it and “Back to
 * sign in” out of it.
 */
type Mode = 'in' | 'up' | 'recover';

/**
 * One object serves all three modes, so an email or password already typed survives a change of
 * mode. Fields the current mode doesn't show may still be filled, and `mistakeIn` and `ask` pass
 * over them.
 */
interface Typed {
  email: string;
  password: string;
  again: string;
  recoveryKey: string;
}

const TABS: { value: Mode; label: string }[] = [
  { value: 'in', label: 'Sign in' },
  { value: 'up', label: 'Create account' },
];

const WORDS: Record<Mode, { heading: string; submit: string; note: string }> = {
  in: {
    heading: 'Sign in',
    submit: 'Sign in',
    note: 'Signing in keeps your vorls and chats in step with your other devices. Whoever else knows this password can read them all, so use only an account of your own.',
  },
  up: {
    heading: 'Create your account',
    submit: 'Create account',
    note: "Your password never leaves this computer, and your vorls are locked with a key made from it, so Vorls can't read them. You'll be shown a recovery key: keep it somewhere safe, because it's the only way back in if you forget your password.",
  },
  recover: {
    heading: 'Use your recovery key',
    submit: 'Set new password',
    note: 'The recovery key is the one shown when you made your account.',
  },
};

interface AccountFormProps {
  initialEmail?: string;
  onSignedIn(answer: AccountAnswer): void;
}

/** Signs in, makes an account, or sets a new password by the recovery key. */
export function AccountForm({ initialEmail = '', onSignedIn }: AccountFormProps) {
  // Until the status or a failure arrives, nothing is rendered. A failed status request still
  // shows the form, whereas a status with `missing` shows that text in its place.
  const { answer: status, problem: unanswered } = useAnswer(accountApi.status, null);
  const [mode, setMode] = useState<Mode>('in');
  const [typed, setTyped] = useState<Typed>({
    email: initialEmail,
    password: '',
    again: '',
    recoveryKey: '',
  });
  const [isShown, setIsShown] = useState(false);
  const [busy, setBusy] = useBusy();
  const [problem, setProblem] = useState<string | null>(null);
  // The refusal that waits for a choice. As long as it is set the dialog is open over the form,
  // and “keep” merely clears it.
  const [mustChoose, setMustChoose] = useState<ApiError | null>(null);
  const headingId = useId();

  // The first try goes out with an empty choice; the dialog calls this again with `replace` or
  // `takeOver`. It never rejects for a refused request, which is why `submit` can leave it
  // unawaited.
  async function send(choice: Choice): Promise<void> {
    setBusy(true);
    setProblem(null);
    try {
      onSignedIn(await ask(mode, typed, choice));
      setMustChoose(null);
    } catch (error) {
      // The kind decides: `has-changes` keeps the error as a question, while `rest`, or an error
      // that is no `ApiError`, becomes text. Setting null in that second case also closes a dialog
      // left open by an earlier try.
      const isQuestion = error instanceof ApiError && !!error.kind?.startsWith('has-');
      setMustChoose(isQuestion ? error : null);
      if (!isQuestion) setProblem(accountErrorText(error));
    }
    setBusy(false);
  }

  function submit(event: SubmitEvent): void {
    event.preventDefault();
    // The form is `noValidate`, so the browser checks nothing and this is the one check before a
    // request.
    const mistake = mistakeIn(mode, typed);
    if (mistake) setProblem(mistake);
    else void send({});
  }

  function goTo(next: Mode): void {
    // A request on its way belongs to the mode it was sent in; switching now would put its error
    // under another heading.
    if (busy) return;
    setMode(next);
    setProblem(null);
  }

  // Spread into an input, it ties that input to one key of `typed`: `field('again')` reads and
  // writes `typed.again` and copies the rest.
  const field = (name: keyof Typed) => ({
    value: typed[name],
    autoCapitalize: 'none',
    spellCheck: false,
    onChange: ({ target }: { target: HTMLInputElement }) => setTyped({ ...typed, [name]: target.value }),
  });
  // Shared by both password inputs, so “Show” reveals them together. The `autoComplete` value
  // tells a password manager whether to fill in a stored password or offer a new one.
  const secret = {
    type: isShown ? 'text' : 'password',
    autoComplete: mode === 'in' ? 'current-password' : 'new-password',
  };

  // Nobody is to type a password that leads nowhere.
  if (!status && !unanswered) return null;
  if (status?.missing) return <p className="row is-note">{status.missing}</p>;
  return (
    <form className="form account-form" aria-labelledby={headingId} noValidate onSubmit={submit}>
      <Segmented label="Account" value={mode} options={TABS} onChange={goTo} />
      {/* Where a tab is chosen, that says it already. */}
      <h2 id={headingId} className={mode === 'recover' ? undefined : 'for-screen-readers'}>
        {WORDS[mode].heading}
      </h2>
      <label className="field">
        Email
        <input type="email" autoComplete="username" placeholder="you@example.com" {...field('email')} />
      </label>
      {mode === 'recover' && (
        <label className="field">
          Recovery key
          <input
            autoComplete="off"
            placeholder="XXXX-XXXX-XXXX-XXXX-XXXX-XXXX-XX"
            {...field('recoveryKey')}
          />
        </label>
      )}
      <div className="account-password">
        <label className="field">
          {mode === 'recover' ? 'New password' : 'Password'}
          <input {...secret} {...field('password')} />
        </label>
        <button type="button" className="button is-quiet is-small" onClick={() => setIsShown(!isShown)}>
          {isShown ? 'Hide' : 'Show'}
        </button>
      </div>
      {mode === 'up' && (
        <label className="field">
          Password again
          <input {...secret} {...field('again')} />
        </label>
      )}
      <ErrorLine>{problem}</ErrorLine>
      <div className="account-buttons">
        <button type="submit" className="button is-main" disabled={busy}>
          {busy ? 'Working…' : WORDS[mode].submit}
        </button>
        {mode !== 'up' && (
          <button
            type="button"
            className="button is-quiet"
            onClick={() => goTo(mode === 'in' ? 'recover' : 'in')}
          >
            {mode === 'in' ? 'Forgot your password?' : 'Back to sign in'}
          </button>
        )}
      </div>
      <p className="account-note">{WORDS[mode].note}</p>
      {mustChoose && (
        <ChoiceDialog busy={busy} question={mustChoose} onChoose={send} onKeep={() => setMustChoose(null)} />
      )}
    </form>
  );
}

/**
 * Gives the first mistake found, or null. Signing in needs no more than a password that isn't
 * empty; the rules of `passwordProblem` apply where a password is being set.
 */
function mistakeIn(mode: Mode, { email, password, again, recoveryKey }: Typed): string | null {
  if (!looksLikeEmail(email)) return "That doesn't look like an email address.";
  if (mode === 'in') return password ? null : 'Type your password.';
  const problem = passwordProblem(email, password);
  if (problem) return problem;
  if (mode === 'up') return password === again ? null : "The two passwords aren't the same.";
  // A rough check of length only: 9 characters after trimming are refused, 10 are sent on.
  return recoveryKey.trim().length < 10 ? 'Type the recovery key you were shown.' : null;
}

/**
 * The email is trimmed because `looksLikeEmail` judged it trimmed; the password goes as typed,
 * since spaces may belong to it. Making an account takes no `choice`.
 */
function ask(mode: Mode, { email, password, recoveryKey }: Typed, choice: Choice): Promise<AccountAnswer> {
  if (mode === 'up') return accountApi.signUp(email.trim(), password);
  if (mode === 'in') return accountApi.signIn(email.trim(), password, choice);
  return accountApi.recover(email.trim(), recoveryKey, password, choice);
}
