/*
 * Lists the mail accounts of a vorl and lets the owner add, check and remove them. Accounts and
 * provider presets are loaded together and kept as a pair, and each action then changes the
 * accounts in that pair without loading the list again. New accounts come from the connecting
 * sheet, while checking and removing are handed to the rows as callbacks. The list changes only
 * after a request has succeeded, so a failure leaves it as it was.
 */
import { useState } from 'react';
import type { MailAccountView } from '../../../core/channels/mail/mail-accounts.ts';
import type { MailPreset } from '../../../core/channels/mail/presets.ts';
import { ConnectEmailSheet } from '../../chat/cards/mail/connect-email-sheet.tsx';
import { mailApi } from '../../client/requests/mail.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { useAction } from '../../kit/actions/use-action.ts';
import { RemovableRow } from '../../kit/rows/removable-row.tsx';
import { ButtonRow, Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { timeAgo } from '../../kit/words/times.ts';
import { LoadRow, useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';

/** The mail accounts that the vorl may read and write from. */
export function EmailAccountsSection({ vorl: { id, name } }: SectionProps) {
  // The pair arrives whole or not at all: if either request fails, Promise.all rejects and there
  // are no accounts to show, even if their own request worked.
  const { view, setView, isMissing, problem, refresh } = useSectionLoad(
    () => Promise.all([mailApi.list(id), mailApi.presets()]),
    id,
  );
  // This state has to stay above the early return, because React needs the same hooks in the same
  // order on each render.
  const [isAdding, setIsAdding] = useState(false);
  if (isMissing) return null;
  // Accounts are undefined until the pair has loaded, which shows the load row. An empty list is a
  // loaded answer and shows "No email yet" instead.
  const [accounts, presets = []] = view ?? [];

  // The change is worked out from the view at that moment, not from the one this render saw, so
  // two actions that overlap don't undo each other. The presets are carried over, and a view that
  // hasn't loaded stays as it is.
  const change = (changed: (accounts: MailAccountView[]) => MailAccountView[]) =>
    setView((shown) => shown && [changed(shown[0]), shown[1]]);

  function added(account: MailAccountView): void {
    // An account with the same id is taken out first. Connecting one that is already listed
    // therefore moves it to the end with its new data, and no two rows share a React key.
    change((all) => [...all.filter((one) => one.id !== account.id), account]);
    toast(`${account.address} added`);
  }

  async function test(account: MailAccountView): Promise<void> {
    const tested = await mailApi.test(account);
    // The tested account replaces the old one in its place. If it was removed during the check, no
    // id matches and it doesn't come back.
    change((all) => all.map((one) => (one.id === tested.id ? tested : one)));
    // A check can finish and still find that the account doesn't work; that is an ordinary answer
    // with another status, not a thrown error.
    toast(tested.status === 'ok' ? `${tested.address} is working` : "It still isn't working");
  }

  async function remove(account: MailAccountView): Promise<void> {
    await mailApi.remove(account);
    change((all) => all.filter((one) => one.id !== account.id));
    toast(`${account.address} removed. Your mail wasn't touched.`);
  }

  return (
    <Section
      title="Email"
      id="email"
      lead={`${name} can read your email, and write and send it when you say so. Your password is kept encrypted on this computer and is never shown to ${name}.`}
      note={
        accounts &&
        `${name} asks before it sends an email, unless you just told it to, and before it archives one or moves it to the Trash. Looking never marks anything as read.`
      }
    >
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
          vorlName={name}
          onTest={() => test(account)}
          onRemove={() => remove(account)}
        />
      ))}
      {accounts && <ButtonRow title="Add an email account…" onClick={() => setIsAdding(true)} />}
      {isAdding && <ConnectEmailSheet vorlId={id} onAdded={added} onClose={() => setIsAdding(false)} />}
    </Section>
  );
}

interface AccountRowProps {
  account: MailAccountView;
  presets: MailPreset[];
  vorlName: string;
  onTest(): Promise<void>;
  onRemove(): Promise<void>;
}

/**
 * Each row has its own busy state, so checking one account leaves the buttons of the others
 * usable. Removing doesn't go through it: the row's question calls onRemove once the owner
 * confirms.
 */
function AccountRow({ account, presets, vorlName, onTest, onRemove }: AccountRowProps) {
  const { busy, run } = useAction();
  const { address, auth, status, error } = account;
  return (
    <RemovableRow
      wraps
      icon="mail"
      tint={status === 'ok' ? 'blue' : 'orange'}
      title={address}
      detail={emailAccountLine(account, presets)}
      error={error}
      question={{
        title: `Remove ${address}?`,
        lead: `${vorlName} won't be able to read or write from it any more${auth === 'web' ? '' : ', and its saved password is forgotten'}. Your mail stays where it is.`,
        confirm: 'Remove',
        onConfirm: onRemove,
      }}
    >
      <button type="button" className="button is-small" disabled={busy} onClick={() => run(onTest)}>
        {busy ? 'Checking…' : 'Check again'}
      </button>
    </RemovableRow>
  );
}

/** "Home · sends as Sam Rivers · Gmail · Working · checked just now" */
function emailAccountLine(
  { label, address, provider, auth, displayName, status, lastCheckedAt }: MailAccountView,
  presets: MailPreset[],
): string {
  // A provider that isn't among the presets is called just "Email".
  const service = presets.find(({ id }) => id === provider)?.name ?? 'Email';
  // Parts that don't apply turn out falsy and are filtered away before joining. A password account
  // without a label of its own that has stopped working reads "sends as Sam Rivers · Gmail · Needs
  // attention"; the time of the last check is told only while it works.
  return [
    // Without a name of its own, the label is the start of the address.
    label !== address.slice(0, 40) && label,
    auth === 'password' && `sends as ${displayName}`,
    auth === 'web' ? `${service} (signed in on the web)` : service,
    status === 'ok' ? 'Working' : 'Needs attention',
    status === 'ok' && lastCheckedAt && `checked ${timeAgo(lastCheckedAt)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
