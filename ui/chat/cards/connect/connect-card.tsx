import type { MessageProps } from '../../chat.ts';
import { EmailConnectCard } from '../mail/email-connect-card.tsx';
import { SiteSignInCard } from './site-sign-in-card.tsx';

/** Asks the owner to connect an account: in a window of the vorl's browser, or, for mail, with an app password. */
export function ConnectCard({ message }: MessageProps<'connect'>) {
  const { service, via } = message.data;
  const isInWindow = service === 'website' || (service === 'email' && via === 'window');
  return isInWindow ? <SiteSignInCard message={message} /> : <EmailConnectCard message={message} />;
}
