/*
 * Lists the documents of one vorl, with a search field for longer lists and a way to delete each
 * one. DocumentsPage gets the items and the remove function from useDocuments and chooses between
 * loading, empty and filled states. Documents narrows the items by the typed words, and
 * DocumentRow turns one item into a link with a delete question. Removal travels back up the same
 * way, from the row's confirm button to the hook's remove.
 */
import { useState } from 'react';
import type { DocumentItem } from '../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { readTimeText } from '../../chat/documents/document-text.ts';
import { useDocuments } from '../../chat/documents/use-documents.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { Page } from '../../kit/pages/page.tsx';
import { vorlHref } from '../../kit/pages/routes.ts';
import { RemovableRow } from '../../kit/rows/removable-row.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { WhenLoaded } from '../../kit/states/when-loaded.tsx';
import { timeAgo } from '../../kit/words/times.ts';
import './documents-page.css';

/** More than can be looked through at a glance. */
const MANY = 8;

/** The work that a vorl handed in. */
export function DocumentsPage({ state: { vorl, messages } }: { state: LiveVorl }) {
  // While items is null the page counts as not loaded, which is different from an empty array:
  // only the latter means that there are no documents. The check on items below is still needed
  // for the type, since null can't be passed on to Documents.
  const { items, problem, refresh, remove } = useDocuments(vorl.id, messages);
  return (
    <Page title="Documents" subtitle={`The work from ${vorl.name}'s finished projects, newest first.`}>
      <WhenLoaded
        isLoaded={items !== null}
        problem={problem}
        refresh={refresh}
        trouble="Couldn't load your documents"
      >
        {items && items.length > 0 ? (
          <Documents items={items} remove={remove} />
        ) : (
          <EmptyState
            art={<Avatar look={vorl.look} mood="happy" size={96} title="" />}
            title="No documents yet"
          >
            When a project is finished, {vorl.name} puts the work in a document you can read, keep and save as
            a PDF.
          </EmptyState>
        )}
      </WhenLoaded>
    </Page>
  );
}

interface DocumentsProps {
  items: DocumentItem[];
  remove(documentId: string): Promise<void>;
}

function Documents({ items, remove }: DocumentsProps) {
  const [wanted, setWanted] = useState('');
  // Worked out anew on each render, so it follows both the typed words and a changed list. With
  // nothing typed, every item passes, because every string includes the empty string.
  const found = items.filter((item) => speaksOf(item, wanted));

  return (
    <>
      {items.length > MANY && (
        <input
          type="search"
          placeholder="Find a document"
          aria-label="Find a document"
          value={wanted}
          onChange={(event) => setWanted(event.target.value)}
        />
      )}
      {found.length > 0 ? (
        <Section>
          {found.map((item) => (
            <DocumentRow key={item.id} item={item} onRemove={() => remove(item.id)} />
          ))}
        </Section>
      ) : (
        <p className="group-note">No document speaks of that.</p>
      )}
    </>
  );
}

/**
 * Ignores case and the spaces around the typed words: " ROME " finds a document with the title
 * "Trip" and the summary "Hotels in Rome". The words must appear together and in that order, so
 * "rome hotels" doesn't find it.
 */
const speaksOf = ({ title, summary }: DocumentItem, words: string): boolean =>
  `${title} ${summary}`.toLowerCase().includes(words.trim().toLowerCase());

function DocumentRow({ item, onRemove }: { item: DocumentItem; onRemove(): Promise<void> }) {
  // The link is built from the item's own vorlId. In the detail line, filter(Boolean) drops an
  // empty part, so that no lone dot is left between the age and the reading time.
  const { id, vorlId, title, summary, words, createdAt } = item;
  return (
    <RemovableRow
      href={vorlHref(vorlId, 'documents', id)}
      icon="doc"
      tint="purple"
      title={
        <>
          <span className="for-screen-readers">Open document: </span>
          {title}
        </>
      }
      detail={
        <>
          {summary && <span className="document-summary">{summary}</span>}
          {[timeAgo(createdAt), readTimeText(words)].filter(Boolean).join(' · ')}
        </>
      }
      question={{
        title: `Delete ${title}?`,
        cancel: 'Keep',
        confirm: 'Delete',
        // The toast waits for the removal to succeed. The promise is handed back to RemovableRow,
        // so a rejection skips the toast and reaches the row.
        onConfirm: () => onRemove().then(() => toast('Deleted')),
      }}
    />
  );
}
