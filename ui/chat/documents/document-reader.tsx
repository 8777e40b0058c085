/*
 * Loads one document and shows it in a modal that follows the reader's place. Scrolling is
 * measured by `placeIn`; progress goes straight into a CSS variable, while the heading and the
 * state of the cover go into React state. From there the heading travels down to mark the current
 * entry in the contents, and a press on an entry scrolls the page, which starts the same round
 * again. Until the document arrives a spinner stands in its place, or an explanation if loading
 * failed.
 */
import { useId, useMemo, useRef, useState } from 'react';
import type { DocumentView } from '../../../api/views.ts';
import {
  contentsHeadings,
  dropTitleHeading,
  parseMarkdown,
} from '../../../core/foundation/text/markdown/block-parser.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
import { isNotFound } from '../../client/request.ts';
import { documentsApi } from '../../client/requests/documents.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { Icon } from '../../kit/icon.tsx';
import { Modal } from '../../kit/sheets/modal.tsx';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import { Contents } from './contents.tsx';
import { DocumentPaper } from './document-paper.tsx';
import { SaveActions } from './save-actions.tsx';
import './document-reader.css';

interface DocumentReaderProps {
  documentId: string;
  vorl: Vorl;
  onClose(): void;
}

/** One document over the whole page. Whoever shows another one gives it that document's id as its key. */
export function DocumentReader({ documentId, vorl, onClose }: DocumentReaderProps) {
  const { answer: document, problem, refresh } = useAnswer(() => documentsApi.get(documentId), documentId);
  const titleId = useId();
  // `place.read` is only as fresh as the last change of heading or cover. The exact progress is in
  // `--read`.
  const [place, setPlace] = useState(COVER);

  return (
    <Modal
      className="reader"
      aria-labelledby={titleId}
      onClose={onClose}
      onScroll={({ currentTarget }) => {
        const now = placeIn(currentTarget);
        currentTarget.style.setProperty('--read', `${now.read}`);
        // Scroll events come in quick succession, so React renders again only when something it
        // shows has changed. Setting state on each event would render the whole document each
        // time.
        if (now.isPastCover !== place.isPastCover || now.heading !== place.heading) setPlace(now);
      }}
    >
      <header className="reader-bar" data-past-cover={place.isPastCover || undefined}>
        <button type="button" className="button is-quiet" aria-label="Back: close document" onClick={onClose}>
          <Icon name="back" /> <span className="is-wordy">Back</span>
        </button>
        <p id={titleId} className="reader-title" aria-hidden={!place.isPastCover}>
          {document?.title ?? 'Document'}
        </p>
        {document && <SaveActions document={document} />}
      </header>
      {document ? (
        <ReadDocument document={document} vorl={vorl} heading={place.heading} />
      ) : (
        <div className="reader-nothing" role="status">
          {problem ? (
            <Missing problem={problem} onRetry={refresh} onClose={onClose} />
          ) : (
            <Spinner label="Opening the document" />
          )}
        </div>
      )}
    </Modal>
  );
}

interface ReadDocumentProps {
  document: DocumentView;
  vorl: Vorl;
  /** The id of the one that is being read. */
  heading: string | null;
}

function ReadDocument({ document, vorl, heading }: ReadDocumentProps) {
  const page = useRef<HTMLDivElement>(null);
  // Kept per document, since this component renders again whenever the heading changes and parsing
  // a long body each time would slow down scrolling.
  const blocks = useMemo(() => dropTitleHeading(parseMarkdown(document.body), document.title), [document]);
  const contents = {
    entries: contentsHeadings(blocks),
    active: heading,
    // Ids made from headings may not be valid selectors as they stand: `#2026-plans` makes
    // `querySelector` throw because it starts with a digit. `CSS.escape` prevents that.
    onJump: (id: string) => page.current?.querySelector(`#${CSS.escape(id)}`)?.scrollIntoView(),
  };
  return (
    <div ref={page} className="reader-page">
      {contents.entries.length > 0 && (
        <aside className="reader-rail">
          <h2>On this page</h2>
          <Contents {...contents} />
        </aside>
      )}
      <DocumentPaper document={document} blocks={blocks} vorl={vorl} contents={contents} />
    </div>
  );
}

interface MissingProps {
  problem: Error;
  onRetry(): void;
  onClose(): void;
}

function Missing({ problem, onRetry, onClose }: MissingProps) {
  // A document that is not found gets no "Try again", only "Close". Any other problem offers both.
  const isGone = isNotFound(problem);
  const ways = (
    <div className="actions">
      <button type="button" className="button" onClick={onClose}>
        Close
      </button>
      {!isGone && (
        <button type="button" className="button is-main" onClick={onRetry}>
          Try again
        </button>
      )}
    </div>
  );
  return (
    <EmptyState
      art={<RestingVorl />}
      title={isGone ? "This document isn't here" : "Couldn't open this"}
      action={ways}
    >
      {isGone ? 'It may have been deleted.' : 'Check your connection and try again.'}
    </EmptyState>
  );
}

/** Where the reader is: how far, whether the title is out of sight, and under which heading. */
interface Place {
  /** From 0 to 1. */
  read: number;
  isPastCover: boolean;
  heading: string | null;
}

const COVER: Place = { read: 0, isPastCover: false, heading: null };

/**
 * Both distances are measured from the top of the viewport, as `getBoundingClientRect` does, which
 * fits only while the reader fills the page from its top edge.
 */
const BAR_PX = 56;
const READING_LINE_PX = 120;

function placeIn(reader: HTMLElement): Place {
  // The distance that can be scrolled, not the full height. With 3000 px of content in an 800 px
  // window, room is 2200, and a `scrollTop` of 1100 reads as 0.5. When everything fits, room is 0
  // and progress stays 0 instead of dividing by zero.
  const room = reader.scrollHeight - reader.clientHeight;
  // Null while the document is still loading, which counts as not past the cover.
  const cover = reader.querySelector('.paper-cover');
  const headings = [...reader.querySelectorAll('.doc-body > :is(h1, h2, h3)')];
  // Headings come in page order, so the last one at or above the line is the one being read. With
  // tops at -300, 90 and 640 it is the second; before the first has reached the line there is
  // none, and `heading` is null.
  const reached = headings.findLast((heading) => heading.getBoundingClientRect().top <= READING_LINE_PX);
  return {
    read: room > 0 ? Math.min(1, reader.scrollTop / room) : 0,
    isPastCover: cover !== null && cover.getBoundingClientRect().bottom < BAR_PX,
    heading: reached?.id ?? null,
  };
}
