/*
 * Renders the form that connects a mail account to a vorl. One state object holds what is typed,
 * and each render works out from it the first problem, the chosen preset and a suggested one;
 * these decide which parts show and whether the form can be sent. Submitting turns the state into
 * a NewMailAccount, passes it to mailApi.add and hands the account that comes back to onAdded. In
 * an insecure context a notice takes the place of the form, so there is no field to type a
 * password into.
 */
import { type ChangeEvent, type ComponentProps, type SubmitEvent, useState } from 'react';
import type { MailAccountView } from '../../../../core/channels/mail/mail-accounts.ts';
import type { MailPreset } from '../../../../core/channels/mail/presets.ts';
import { mailApi } from '../../../client/requests/mail.ts';
import { ErrorLine } from '../../../kit/actions/error-line.tsx';
import { errorText } from '../../../kit/actions/refusal.ts';
import { useSubmit } from '../../../kit/actions/use-action.ts';
import { AS_TYPED } from '../../../kit/device/keyboard.ts';
import { Icon } from '../../../kit/icon.tsx';
import { type MailForm, mailFormProblem, newMailAccount } from './mail-form.ts';
import './email-account-form.css';

/**
 * Gmail is chosen until another chip is pressed. The ports start at 993 and 465, both of which
 * mailServer marks as secure, so a custom account on the usual ports needs just its two hosts.
 */
const EMPTY_FORM: MailForm = {
  provider: 'gmail',
  address: '',
  password: '',
  label: '',
  displayName: '',
  imapHost: '',
  imapPort: '993',
  smtpHost: '',
  smtpPort: '465',
};

/**
 * Keyed by provider id. The type promises a string for any key, but a provider without an entry
 * gives undefined, so the form tests the hint before it draws it.
 */
const PASSWORD_HINTS: Record<string, string> = {
  gmail: "The 16 letters Google shows you. Spaces don't matter.",
  icloud: 'It looks like abcd-efgh-ijkl-mnop.',
};

const refusalText = (error: unknown): string =>
  errorText(error, "I couldn't reach Vorls. Check that it's running, then try again.");

interface EmailAccountFormProps {
  vorlId: string;
  presets: MailPreset[];
  /** As their vorl calls them, which may be no name for strangers. */
  ownerName: string;
  onAdded(account: MailAccountView): void;
  onCancel(): void;
}

/** Takes an address and its app password, which the core tries before it keeps them. */
export function EmailAccountForm({ vorlId, presets, ownerName, onAdded, onCancel }: EmailAccountFormProps) {
  // ownerName is read on the first render alone: a later change of the prop doesn't overwrite what
  // was typed.
  const [form, setForm] = useState({ ...EMPTY_FORM, displayName: ownerName });
  const { busy, refusal, clearRefusal, run } = useSubmit(refusalText);
  // Has to stay below the hooks, which React needs in the same order on every render. Comparing
  // with false lets an environment that doesn't define isSecureContext through. Browsers count
  // localhost as secure even over http.
  if (globalThis.isSecureContext === false) return <NotEncrypted onClose={onCancel} />;

  // Worked out anew on each render, never stored, so it can't lag behind the fields. The form sets
  // noValidate, so this message stands in for the browser's own checks.
  const problem = mailFormProblem(form);
  const isCustom = form.provider === 'custom';
  const preset = presets.find(({ id }) => id === form.provider);
  const domain = /@([^@]*)$/.exec(form.address)?.[1]?.trim().toLowerCase() ?? '';
  // Comes from the same array as preset, so the form can compare the two by identity and offer the
  // switch only when they differ.
  const suggested = presets.find(({ domains }) => domains.includes(domain));

  // Merges some fields into the form and drops the last refusal, which was about values that have
  // now changed. Switching provider goes through here too and keeps everything typed, including
  // the custom servers; newMailAccount leaves those out for other providers.
  function change(fields: Partial<MailForm>): void {
    setForm({ ...form, ...fields });
    clearRefusal();
  }
  // Makes the value and onChange that tie an input to one field. Spread it onto an input whose
  // text belongs in the state unchanged: trimming waits until newMailAccount.
  const field = (name: keyof MailForm) => ({
    value: form[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => change({ [name]: target.value }),
  });

  async function submit(event: SubmitEvent): Promise<void> {
    // Without this the browser would send the form itself and load a new page.
    event.preventDefault();
    // The submit button is disabled in the same two cases; this holds however the event came
    // about.
    if (busy || problem) return;
    // onAdded runs after the request has resolved. A rejection skips it, and the form stays filled
    // in for another try.
    await run(() => mailApi.add(vorlId, newMailAccount(form)).then(onAdded));
  }

  return (
    <form className="email-form" noValidate onSubmit={submit}>
      <fieldset>
        <legend>Which email service?</legend>
        <div className="chips">
          {presets.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              className="chip"
              aria-pressed={id === form.provider}
              onClick={() => change({ provider: id })}
            >
              {id === form.provider && <Icon name="check" size={15} strokeWidth={2.6} />} {name}
            </button>
          ))}
        </div>
      </fieldset>
      {preset && <Steps preset={preset} />}
      <label className="field">
        Email address
        <input
          type="email"
          placeholder="you@example.com"
          {...AS_TYPED}
          autoComplete="email"
          {...field('address')}
        />
      </label>
      {suggested && suggested !== preset && (
        <p className="email-form-hint">
          That address looks like it's on {suggested.name}.{' '}
          <button type="button" className="link-button" onClick={() => change({ provider: suggested.id })}>
            Use that
          </button>
        </p>
      )}
      <label className="field">
        {isCustom ? 'Password' : 'App password'}
        <input type="password" {...AS_TYPED} {...field('password')} />
        {PASSWORD_HINTS[form.provider] && <small>{PASSWORD_HINTS[form.provider]}</small>}
      </label>
      {isCustom && (
        <>
          <Server way="Incoming" protocol="IMAP" host={field('imapHost')} port={field('imapPort')} />
          <Server way="Outgoing" protocol="SMTP" host={field('smtpHost')} port={field('smtpPort')} />
          <p className="email-form-hint">
            Usually 993 for incoming, and 465 or 587 for outgoing. Both are encrypted.
          </p>
        </>
      )}
      <label className="field">
        Your name, as others see it
        <input autoComplete="name" maxLength={80} {...field('displayName')} />
      </label>
      <label className="field">
        Name it (optional)
        <input placeholder="Home, Work…" maxLength={40} {...field('label')} />
      </label>
      {refusal && <ErrorLine ref={bringIntoView}>{refusal}</ErrorLine>}
      {busy && (
        <p ref={bringIntoView} className="email-form-hint" role="status">
          Checking your login with the mail servers. This can take a few seconds.
        </p>
      )}
      <div className="actions">
        <button type="button" className="button" disabled={busy} onClick={onCancel}>
          Cancel
        </button>
        <button
          type="submit"
          className="button is-main"
          disabled={busy || problem !== null}
          title={problem ?? undefined}
        >
          {busy ? 'Checking…' : 'Check and add'}
        </button>
      </div>
    </form>
  );
}

/** The form is longer than a small screen, and Enter sends it from any field. */
function bringIntoView(line: HTMLElement | null): void {
  // Scrolls to the element after the line, which is normally the row of buttons, so that the line
  // just above it shows as well. React calls the ref with null when the line goes, hence the
  // optional chaining. Being a module function it keeps its identity, so React doesn't call it
  // again on each keystroke.
  line?.nextElementSibling?.scrollIntoView({ block: 'nearest' });
}

/**
 * Draws a preset's instructions; link and note are left out when empty. The text of a step is its
 * key, so no two steps of a preset may read the same.
 */
function Steps({ preset: { id, steps, link, note } }: { preset: MailPreset }) {
  return (
    <div className="email-form-steps">
      <strong>{id === 'custom' ? 'What you need' : 'How to get an app password'}</strong>
      <ol>
        {steps.map((step) => (
          <li key={step}>{step}</li>
        ))}
      </ol>
      {link && (
        <a href={link} target="_blank" rel="noopener noreferrer">
          Open that page <Icon name="external" size={15} />
        </a>
      )}
      {note && <small>{note}</small>}
    </div>
  );
}

interface ServerProps {
  way: string;
  protocol: string;
  host: ComponentProps<'input'>;
  port: ComponentProps<'input'>;
}

/**
 * One host and port pair, with the props that field() made spread last. The visible label wraps
 * the host alone, so the port gets its name from aria-label, such as "Incoming port".
 */
function Server({ way, protocol, host, port }: ServerProps) {
  return (
    <div className="email-form-server">
      <label className="field">
        {way} server ({protocol})
        <input placeholder={`${protocol.toLowerCase()}.example.com`} {...AS_TYPED} {...host} />
      </label>
      <input aria-label={`${way} port`} inputMode="numeric" {...port} />
    </div>
  );
}

function NotEncrypted({ onClose }: { onClose(): void }) {
  return (
    <div className="email-form">
      <ErrorLine>
        This page isn't on an encrypted connection (https), so Vorls won't take a password here: anyone on the
        network could read it. Open Vorls on this computer, or over https, and try again.
      </ErrorLine>
      <button type="button" className="button" onClick={onClose}>
        Close
      </button>
    </div>
  );
}
