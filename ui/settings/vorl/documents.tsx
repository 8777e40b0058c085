/*
 * Lists the documents of one vorl and lets its owner search them, open them or delete them within
 * the row. DocumentsPage takes the items and the remove function from useDocuments and shows the
 * list once there is something in it. Documents keeps the typed words and the id of the row whose
 * delete question is open, and passes a confirmed removal through attempt. DocumentLink draws the
 * part of a row that leads to the document.
 */
import { useState } from 'react';
import type { DocumentItem } from '../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { readTimeText } from '../../chat/documents/document-text.ts';
import { useDocuments } from '../../chat/documents/use-documents.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { attempt } from '../../client/use-action.ts';
import { EmptyState, Page } from '../../kit/controls.tsx';
import { Icon } from '../../kit/icon.tsx';
import { vorlHref } from '../../kit/routes.ts';
import { timeAgo } from '../../kit/times.ts';
import { WhenLoaded } from '../../kit/when-loaded.tsx';
import { RemoveInPlace } from '../controls/remove-in-place.tsx';
import './documents.css';

/** More than can be looked through at a glance. */
const MANY = 8;

/** The work that a vorl handed in. */
export function DocumentsPage({ state: { vorl, messages } }: { state: LiveVorl }) {
  // Null items mean that nothing has loaded yet, while an empty array leads to the "No documents
  // yet" state. Both are told apart here, so replacing null by an empty array would show that
  // state too early.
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
  // One id for the whole list instead of a flag in each row, so at most one row asks at a time:
  // asking about a second document closes the question of the first. Null means that no row is
  // asking.
  const [askedId, setAskedId] = useState<string | null>(null);
  const found = items.filter((item) => speaksOf(item, wanted));

  // Waits for attempt to finish before it closes the question, so the question stays in place
  // while the removal is under way. The message 'Deleted' is handed to attempt rather than shown
  // here.
  async function removeForGood(documentId: string): Promise<void> {
    await attempt(() => remove(documentId), 'Deleted');
    setAskedId(null);
  }

  return (
    <>
      {items.length > MANY && (
        <input
          type="search"
          className="documents-search"
          placeholder="Find a document"
          aria-label="Find a document"
          value={wanted}
          onChange={(event) => setWanted(event.target.value)}
        />
      )}
      {found.length > 0 ? (
        <ul className="group">
          {found.map((item) => (
            <li key={item.id} className="document-row">
              <DocumentLink item={item} />
              <RemoveInPlace
                label={`Delete ${item.title}`}
                cancel="Keep"
                confirm="Delete"
                isAsked={askedId === item.id}
                onAsk={(isAsked) => setAskedId(isAsked ? item.id : null)}
                onRemove={() => removeForGood(item.id)}
              />
            </li>
          ))}
        </ul>
      ) : (
        <p className="group-note">No document speaks of that.</p>
      )}
    </>
  );
}

/**
 * Title and summary are searched as one text joined by a space, without regard to case. With the
 * title "Budget" and the summary "Costs for May", both "budget" and "for may" match, but "may
 * costs" doesn't, since the words have to stand in the typed order. Blank input matches
 * everything.
 */
const speaksOf = ({ title, summary }: DocumentItem, words: string): boolean =>
  `${title} ${summary}`.toLowerCase().includes(words.trim().toLowerCase());

/**
 * The whole text of the row is one link, and the delete control stands beside it in the list item,
 * not inside it, so a click on delete doesn't follow the link. A missing summary leaves no empty
 * element, and an empty age or reading time is dropped together with its dot.
 */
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
