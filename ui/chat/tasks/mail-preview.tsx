import type { PreviewedMail } from '../../../core/foundation/vocabulary/cards/mail-preview.ts';
import { Icon } from '../../kit/icon.tsx';
import { inOrder } from '../../markdown/in-order.tsx';
import './mail-preview.css';

/** A mail as it will go out. */
export function MailPreview({ mail: { headers, notes, body, more, hidden } }: { mail: PreviewedMail }) {
  return (
    <div className="mail-preview">
      {headers.length > 0 && (
        <dl>
          {inOrder(headers, ({ label, value }) => (
            <div>
              <dt>{label}</dt>
              <dd className={/read|agree/.test(label) ? 'mail-preview-aside' : undefined}>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {inOrder(notes, (note) => (
        <p className="mail-preview-note" role="note">
          <Icon name="info" size={18} /> {note}
        </p>
      ))}
      {/* Whole: what is out of sight could be what does harm. */}
      <article className="mail-preview-body" aria-label="What the email says">
        {body.trim() ? body : <i>(There's nothing in the body.)</i>}
      </article>
      {more && <small>{more}</small>}
      {hidden && <small>{hidden}</small>}
    </div>
  );
}
