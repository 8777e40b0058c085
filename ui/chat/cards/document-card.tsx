/*
 * Draws a finished document as one link to its page, with its title, its summary and a reading
 * time worked out from its word count.
 */
import type { DocumentRef } from '../../../core/foundation/vocabulary/message-data.ts';
import { Icon } from '../../kit/icon.tsx';
import { vorlHref } from '../../kit/pages/routes.ts';
import { readTimeText, sameTitle } from '../documents/document-text.ts';
import './document-card.css';

interface DocumentCardProps {
  document: DocumentRef;
  vorlId: string;
  /** The words that it stands under, which its summary may repeat. */
  note: string;
}

/** Finished work, to be opened. */
export function DocumentCard({ document, vorlId, note }: DocumentCardProps) {
  // The summary is left out when sameTitle matches it with the note, since the owner has just read
  // those words above the card.
  const { id, title, summary, words } = document;
  // When this comes back empty, the dot before it goes too, and the last line is just "Open
  // document".
  const readTime = readTimeText(words);
  return (
    <a className="document-card" href={vorlHref(vorlId, 'documents', id)}>
      <span className="document-card-page">
        <Icon name="doc" size={22} />
      </span>
      <span className="document-card-words">
        <small className="document-card-kind">Finished work</small>
        <strong>
          <span className="for-screen-readers">Open document: </span>
          {title}
        </strong>
        {summary && !sameTitle(summary, note) && <span>{summary}</span>}
        <small>
          Open document
          {readTime && (
            <>
              {' '}
              · <span>{readTime}</span>
            </>
          )}
        </small>
      </span>
    </a>
  );
}
