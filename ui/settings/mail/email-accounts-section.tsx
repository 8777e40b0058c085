import { useState } from 'react';
import type { MailAccountView } from '../../../core/channels/mail/mail-accounts.ts';
import type { MailPreset } from '../../../core/channels/mail/presets.ts';
import { ConnectEmailSheet } from '../../chat/cards/mail/connect-email-sheet.tsx';
import { mailApi } from '../../client/requests/mail.ts';
import { useAction } from '../../client/use-action.ts';
import { ButtonRow, NoteRow, Row, RowButton, Section } from '../../kit/rows.tsx';
import { timeAgo } from '../../kit/times.ts';
import { toast } from '../../kit/toast.tsx';
import { FormSheet } from '../controls/form-sheet.tsx';
import { LoadRow, useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import './email-accounts.css';

/** The mail accounts that the vorl may read and write from. */
export function EmailAccountsSection({ vorl: { id, name } }: SectionProps) {
  const { view, isMissing, problem, refresh } = useSectionLoad(
    () => Promise.all([mailApi.list(id), mailApi.presets()]),
    id,
  );
  const [isAdding, setIsAdding] = useState(false);
  const [leaving, setLeaving] = useState<MailAccountView | null>(null);
  if (isMissing) return null;
  const [accounts, presets = []] = view ?? [];

  function added({ address }: MailAccountView): void {
    toast(`${address} added`);
    refresh();
  }

  async function remove(account: MailAccountView): Promise<void> {
    await mailApi.remove(account);
    toast(`${account.address} removed. Your mail wasn't touched.`);
    refresh();
  }

  return (
    <Section
      title="Email"
      id="email"
      note={
        accounts &&
        `${name} always asks before it sends an email or moves one to the Trash, unless you've said replies to one particular person are fine. It can mark and archive mail without asking, and looking never marks anything as read.`
      }
    >
      <NoteRow>
        {name} can read your email, and write and send it when you say so. Your password is kept encrypted on
        this computer and is never shown to {name}.
      </NoteRow>
      {!accounts && <LoadRow what="your email accounts" problem={problem} refresh={refresh} />}
      {accounts?.length === 0 && (
        <Row
          icon="mail"
          title="No email yet"
          detail={`Add an account and ${name} can look through your inbox for you.`}
        />
      )}
      {accounts?.map((account) => (
        <AccountRow
          key={account.id}
          account={account}
          presets={presets}
          onTested={refresh}
          onRemove={() => setLeaving(account)}
        />
      ))}
      {accounts && <ButtonRow title="Add an email account…" onClick={() => setIsAdding(true)} />}
      {isAdding && <ConnectEmailSheet vorlId={id} onAdded={added} onClose={() => setIsAdding(false)} />}
      {leaving && (
        <FormSheet
          title={`Remove ${leaving.address}?`}
          lead={`${name} won't be able to read or write from it any more${leaving.auth === 'web' ? '' : ', and its saved password is forgotten'}. Your mail stays where it is.`}
          submit="Remove"
          danger
          onSubmit={() => remove(leaving)}
          onClose={() => setLeaving(null)}
        />
      )}
    </Section>
  );
}

interface AccountRowProps {
  account: MailAccountView;
  presets: MailPreset[];
  onTested(): void;
  onRemove(): void;
}

function AccountRow({ account, presets, onTested, onRemove }: AccountRowProps) {
  const { busy, run } = useAction();
  const { address, status, error } = account;

  async function test(): Promise<void> {
    const tested = await mailApi.test(account);
    toast(tested.status === 'ok' ? `${address} is working` : "It still isn't working");
    onTested();
  }

  const detail = (
    <>
      {emailAccountLine(account, presets)}
      {error && (
        <span className="error email-account-error" role="alert">
          {error}
        </span>
      )}
    </>
  );
  return (
    <Row icon="mail" tint={status === 'ok' ? 'blue' : 'orange'} title={address} detail={detail}>
      <div className="actions email-account-actions">
        <button type="button" className="button is-small" disabled={busy} onClick={() => run(test)}>
          {busy ? 'Checking…' : 'Check again'}
        </button>
        <RowButton icon="trash" label={`Remove ${address}`} onClick={onRemove} />
      </div>
    </Row>
  );
}

/** "Home · Gmail · Working · checked just now" */
function emailAccountLine(
  { label, address, provider, auth, status, lastCheckedAt }: MailAccountView,
  presets: MailPreset[],
): string {
  const service = presets.find(({ id }) => id === provider)?.name ?? 'Email';
  return [
    // Without a name of its own, the label is the start of the address.
    label !== address.slice(0, 40) && label,
    auth === 'web' ? `${service} (signed in on the web)` : service,
    status === 'ok' ? 'Working' : 'Needs attention',
    status === 'ok' && lastCheckedAt && `checked ${timeAgo(lastCheckedAt)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
