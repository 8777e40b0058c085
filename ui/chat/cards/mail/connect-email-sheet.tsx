/*
 * Loads the mail presets and the app's state, then shows the form for adding an account, with a
 * loading sign before that and an error line if it fails.
 */
import type { MailAccountView } from '../../../../core/channels/mail/mail-accounts.ts';
import { api } from '../../../client/requests/api.ts';
import { mailApi } from '../../../client/requests/mail.ts';
import { useAnswer } from '../../../client/use-answer.ts';
import { ErrorLine } from '../../../kit/actions/error-line.tsx';
import { errorText } from '../../../kit/actions/refusal.ts';
import { Sheet } from '../../../kit/sheets/sheet.tsx';
import { Loading } from '../../../kit/states/loading.tsx';
import { EmailAccountForm } from './email-account-form.tsx';

interface ConnectEmailSheetProps {
  vorlId: string;
  onAdded(account: MailAccountView): void;
  onClose(): void;
}

/** Where the chat and the settings have the owner add a mail account. It closes when that has worked. */
export function ConnectEmailSheet({ vorlId, onAdded, onClose }: ConnectEmailSheetProps) {
  // The form needs both answers: Promise.all fails as soon as one request does, even if the
  // presets came through.
  const { answer, problem } = useAnswer(() => Promise.all([mailApi.presets(), api.state()]), null);
  // Until there is an answer both names are undefined, which keeps the form from being drawn.
  const [presets, state] = answer ?? [];

  // The caller gets the account first and is asked to close the sheet after that.
  function added(account: MailAccountView): void {
    onAdded(account);
    onClose();
  }

  return (
    <Sheet title="Connect your email" onClose={onClose}>
      {problem && <ErrorLine>{errorText(problem, "I couldn't reach Vorls.")}</ErrorLine>}
      {presets && (
        <EmailAccountForm
          vorlId={vorlId}
          presets={presets}
          ownerName={state?.owner?.displayName ?? ''}
          onAdded={added}
          onCancel={onClose}
        />
      )}
      {!presets && !problem && <Loading />}
    </Sheet>
  );
}
