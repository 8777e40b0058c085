/*
 * Lays out a finished document as one article: cover, foldable contents, body and sources. The
 * caller parses the body and passes the blocks in, while the raw body is used here only to count
 * words for the byline. The contents come ready-made too, so their ids must belong to the same
 * blocks. Contents and sources are left out when empty.
 */
import type { DocumentView } from '../../../api/views.ts';
import type { Block } from '../../../core/foundation/text/markdown/blocks.ts';
import { inlineText } from '../../../core/foundation/text/markdown/inline-parser.ts';
import { wordCount } from '../../../core/foundation/text/word-count.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { Icon } from '../../kit/icon.tsx';
import { fullDate } from '../../kit/words/times.ts';
import { DocumentBody } from '../../markdown/block-view.tsx';
import { inOrder } from '../../markdown/in-order.tsx';
import { Contents, type ContentsProps } from './contents.tsx';
import { readTimeText, sameTitle } from './document-text.ts';

interface DocumentPaperProps {
  document: DocumentView;
  blocks: Block[];
  vorl: Vorl;
  contents: ContentsProps;
}

/** A document from its cover to its sources. */
export function DocumentPaper({ document, blocks, vorl, contents }: DocumentPaperProps) {
  const { title, summary, body, sources } = document;
  const [first] = blocks;
  const opening = first?.kind === 'p' ? inlineText(first.children) : '';
  // The summary is dropped only if the opening paragraph already holds all of it. "The second
  // option looks best" goes when the opening reads "The second option looks best, since it is
  // cheaper". The other way round the summary is longer and says more, so it stays.
  const isToldTwice = sameTitle(opening, summary) && summary.length <= opening.length;
  return (
    <article className="paper" aria-label={title}>
      <header className="paper-cover">
        <p className="paper-kind">
          <Icon name="check" size={16} strokeWidth={2.6} /> Finished work
        </p>
        <h1>{title}</h1>
        {summary && !isToldTwice && <p className="paper-lede">{summary}</p>}
        <div className="paper-byline">
          <Avatar look={vorl.look} size={32} still title="" />
          <p>
            Prepared by <strong>{vorl.name}</strong>
            <small>{facts(document, wordCount(body))}</small>
          </p>
        </div>
      </header>
      {contents.entries.length > 0 && (
        <details className="paper-contents">
          <summary>On this page</summary>
          <Contents {...contents} />
        </details>
      )}
      <DocumentBody blocks={blocks} />
      {sources.length > 0 && <Sources sources={sources} />}
    </article>
  );
}

function facts({ title, projectTitle, createdAt }: DocumentView, words: number): string {
  // A project named exactly like the document would only repeat the heading.
  const project = projectTitle && projectTitle !== title ? `Project: ${projectTitle}` : null;
  // `filter(Boolean)` removes the empty reading time of a body without words and a null project,
  // so no separator is left dangling.
  return [fullDate(createdAt), readTimeText(words), project].filter(Boolean).join(' · ');
}

function Sources({ sources }: Pick<DocumentView, 'sources'>) {
  return (
    <section className="paper-sources" aria-label="Sources">
      <h2>Sources</h2>
      <ol>
        {inOrder(sources, ({ url, title, site }) => (
          <li>
            <a href={url} target="_blank" rel="noopener noreferrer">
              {title}
            </a>{' '}
            <small>{site}</small>
          </li>
        ))}
      </ol>
    </section>
  );
}
