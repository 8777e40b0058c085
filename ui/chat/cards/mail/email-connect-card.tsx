/*
 * Shows whether email is connected and, on a computer, opens the sheet that connects it. What the
 * card says follows the message's data, not the sheet: adding an account just raises a toast here,
 * and the card turns green when the message arrives with the status "connected".
 */
import { lazy, Suspense, useState } from 'react';
import { nonBlankText } from '../../../client/messages/values.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { isPhone } from '../../../kit/device/platform.ts';
import type { MessageProps } from '../../chat.ts';
import { Card, Ticked } from '../card.tsx';

/**
 * Loads the sheet's code when it is first rendered. React.lazy wants a module with a default
 * export, so the named one is wrapped as such.
 */
const ConnectEmailSheet = lazy(async () => ({
  default: (await import('./connect-email-sheet.tsx')).ConnectEmailSheet,
}));

/** Asks the owner for a mail account with an app password, which they type into a sheet and never into the chat. */
export function EmailConnectCard({ message: { vorlId, text, data } }: MessageProps<'connect'>) {
  const [isOpen, setIsOpen] = useState(false);
  const isConnected = data.status === 'connected';

  // Connected is tested before the phone, so a phone still shows the address of a connected
  // account. The sheet is rendered outside this function and therefore stays open if the status
  // changes meanwhile.
  function content() {
    if (isConnected) {
      return (
        <>
          <p>{nonBlankText(data.address) ?? 'Connected.'}</p>
          <Ticked>Connected ✓</Ticked>
        </>
      );
    }
    if (isPhone()) return <p>Email is connected on your computer, in Settings → Email.</p>;
    return (
      <>
        <p>{text}</p>
        <button type="button" className="button is-main" onClick={() => setIsOpen(true)}>
          Connect email
        </button>
      </>
    );
  }

  return (
    <Card
      icon={isConnected ? 'check' : 'mail'}
      tone={isConnected ? 'green' : 'accent'}
      title={isConnected ? 'Email connected' : 'Connect your email'}
    >
      {content()}
      {isOpen && (
        <Suspense>
          <ConnectEmailSheet
            vorlId={vorlId}
            onAdded={({ address }) => toast(`${address} connected`)}
            onClose={() => setIsOpen(false)}
          />
        </Suspense>
      )}
    </Card>
  );
}
