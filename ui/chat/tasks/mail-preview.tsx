import type { PreviewedMail } from '../../../core/foundation/vocabulary/cards/mail-preview.ts';
import { Icon } from '../../kit/icon.tsx';
import { formatCounted } from '../../kit/words/counts.ts';
import { inOrder } from '../../markdown/in-order.tsx';
import './mail-preview.css';

/** A mail as it will go out. */
export function MailPreview({ mail: { headers, notes, body, more, hidden } }: { mail: PreviewedMail }) {
  // A label may occur more than once: the value of each match is kept, in header order, and a
  // label that is absent gives an empty array.
  const called = (wanted: string) => headers.flatMap(({ label, value }) => (label === wanted ? value : []));
  // The first text is shown openly, the others go behind a toggle. With none, letter is undefined
  // and earlier is empty, so neither block is drawn.
  const [letter, ...earlier] = called('I read');
  return (
    <div className="mail-preview">
      {headers.length > 0 && (
        <dl>
          {inOrder(
            headers.filter(({ label }) => label !== 'I read' && label !== 'If you agree'),
            ({ label, value }) => (
              <div>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ),
          )}
        </dl>
      )}
      {letter && (
        <div>
          <small>What I read</small>
          <blockquote className="card-quote">{letter}</blockquote>
        </div>
      )}
      {earlier.length > 0 && (
        <details>
          <summary className="card-toggle">
            {formatCounted(earlier.length, 'more email')} from them <Icon name="chevron" size={16} />
          </summary>
          {inOrder(earlier, (text) => (
            <blockquote className="card-quote">{text}</blockquote>
          ))}
        </details>
      )}
      {inOrder(called('If you agree'), (look) => (
        <small>If you agree to anything, {look}</small>
      ))}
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
