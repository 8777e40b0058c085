/*
 * Draws a mail message as a card. mailCardView turns the message into a view, and the card shows
 * the parts that the view has: refused addresses, the mail that came in, the reason for waiting,
 * the sent mail folded away, and the status. signOf picks the icon and colour from the same view.
 */
import {
  type MailCardView,
  type MailItem,
  mailCardView,
  mailDate,
} from '../../../client/messages/mail-and-relay.ts';
import { Icon } from '../../../kit/icon.tsx';
import type { MessageProps } from '../../chat.ts';
import { MailPreview } from '../../tasks/mail-preview.tsx';
import { Card, Outcome } from '../card.tsx';

/** A mail that the vorl sent, one that it waits for, or what became of the wait. */
export function MailCard({ message }: MessageProps<'mail'>) {
  const view = mailCardView(message);
  const { note, title, rejected, heard, reason, email, status } = view;
  return (
    <Card {...signOf(view)} title={note}>
      <p className="card-words">{title}</p>
      {rejected.length > 0 && <TurnedDown addresses={rejected} />}
      {heard && <Heard mail={heard} />}
      {reason && <p>You wanted to know: {reason}</p>}
      {email && (
        <details>
          <summary className="card-toggle">
            See what was sent <Icon name="chevron" size={16} />
          </summary>
          <MailPreview mail={email} />
        </details>
      )}
      {status?.tone === 'done' && <Outcome isGood>{status.text}</Outcome>}
      {status && status.tone !== 'done' && <p className="card-footnote">{status.text}</p>}
    </Card>
  );
}

/**
 * A done status wins over the kind: an "expired" view whose status is done still gets the green
 * reply sign, not the muted one. The const assertions keep the literal types of icon and tone,
 * which would otherwise widen to string.
 */
function signOf({ kind, status }: MailCardView) {
  if (status?.tone === 'done' || kind === 'reply' || kind === 'from')
    return { icon: 'reply', tone: 'green' } as const;
  return { icon: 'mail', tone: kind === 'expired' || kind === 'unseen' ? 'muted' : 'blue' } as const;
}

function TurnedDown({ addresses }: { addresses: string[] }) {
  const [were, who] = addresses.length === 1 ? ['was', 'they'] : ['were', 'those people'];
  return (
    <p className="mail-preview-note" role="note">
      <Icon name="info" size={18} /> {addresses.join(', ')} {were} turned down by the mail server, so {who}{' '}
      did not get it.
    </p>
  );
}

function Heard({ mail: { subject, date, automated, snippet } }: { mail: MailItem }) {
  // Subject and date are joined after empty ones are dropped, so a mail without a subject shows
  // its date with no stray dot before it.
  return (
    <>
      <p className="card-footnote">
        {[subject, mailDate(date)].filter(Boolean).join(' · ')}{' '}
        {automated && (
          <span className="pill" data-tone="muted">
            Automatic
          </span>
        )}
      </p>
      {snippet && <blockquote className="card-quote">{snippet}</blockquote>}
    </>
  );
}
