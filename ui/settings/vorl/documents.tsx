import { useState } from 'react';
import type { DocumentItem } from '../../../core/foundation/records.ts';
import { timeAgo } from '../../chat/times.ts';
import { errorText } from '../../shell/client/request.ts';
import { readTimeText } from '../../shell/documents/document-text.ts';
import { useDocuments } from '../../shell/documents/use-documents.ts';
import { EmptyState, Page, Spinner } from '../../shell/kit/controls.tsx';
import { Icon } from '../../shell/kit/icon.tsx';
import { toast } from '../../shell/kit/toast.tsx';
import type { VorlView } from '../../shell/live/use-vorl.ts';
import { NotLoaded } from '../../shell/not-loaded.tsx';
import { vorlHref } from '../../shell/routes.ts';
import { Avatar } from '../../village/avatar/avatar.tsx';
import './documents.css';

/** More than can be looked through at a glance. */
const MANY = 8;

/** The work that a vorl handed in. */
export function DocumentsPage({ state: { vorl, messages } }: { state: VorlView }) {
  const { items, problem, refresh, remove } = useDocuments(vorl?.id ?? '', messages);
  const [wanted, setWanted] = useState('');
  const [doubted, setDoubted] = useState<string | null>(null);
  if (!vorl) return null;

  async function removeForGood(documentId: string): Promise<void> {
    try {
      await remove(documentId);
      toast('Deleted');
    } catch (error) {
      toast(errorText(error));
    }
    setDoubted(null);
  }

  const found = items?.filter((item) => speaksOf(item, wanted)) ?? [];
  return (
    <Page title="Documents" subtitle={`The work from ${vorl.name}'s finished projects, newest first.`}>
      {!items && !problem && <Spinner />}
      {!items && problem && <NotLoaded title="Couldn't load your documents" onRetry={refresh} />}
      {items?.length === 0 && (
        <EmptyState
          art={<Avatar look={vorl.look} mood="happy" size={96} title="" />}
          title="No documents yet"
        >
          When a project is finished, {vorl.name} puts the work in a document you can read, keep and save as a
          PDF.
        </EmptyState>
      )}
      {items && items.length > MANY && (
        <input
          type="search"
          className="documents-search"
          placeholder="Find a document"
          aria-label="Find a document"
          value={wanted}
          onChange={(event) => setWanted(event.target.value)}
        />
      )}
      {found.length > 0 && (
        <ul className="group">
          {found.map((item) => (
            <li key={item.id} className="document-row">
              <DocumentLink item={item} />
              {doubted === item.id ? (
                <fieldset className="actions" aria-label={`Delete ${item.title}?`}>
                  <button type="button" className="button is-small" onClick={() => setDoubted(null)}>
                    Keep
                  </button>
                  <button
                    type="button"
                    className="button is-danger is-small"
                    onClick={() => removeForGood(item.id)}
                  >
                    Delete
                  </button>
                </fieldset>
              ) : (
                <button
                  type="button"
                  className="icon-button"
                  aria-label={`Delete ${item.title}`}
                  title="Delete"
                  onClick={() => setDoubted(item.id)}
                >
                  <Icon name="trash" />
                </button>
              )}
            </li>
          ))}
        </ul>
      )}
      {wanted && found.length === 0 && <p className="group-note">No document speaks of that.</p>}
    </Page>
  );
}

const speaksOf = ({ title, summary }: DocumentItem, words: string): boolean =>
  `${title} ${summary}`.toLowerCase().includes(words.trim().toLowerCase());

function DocumentLink({ item }: { item: DocumentItem }) {
  const { id, vorlId, title, summary, words, createdAt } = item;
  return (
    <a className="row" href={vorlHref(vorlId, 'documents', id)}>
      <Icon name="doc" />
      <span className="row-text">
        <strong>
          <span className="for-screen-readers">Open document: </span>
          {title}
        </strong>
        {summary && <span>{summary}</span>}
        <small>{[timeAgo(createdAt), readTimeText(words)].filter(Boolean).join(' · ')}</small>
      </span>
    </a>
  );
}
