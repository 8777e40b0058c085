/*
 * Turns the parsed blocks of a document into React elements. renderBlock chooses by kind, and
 * quotes and list items send their own blocks back through renderBlocks, so nesting goes as deep
 * as the parser made it. Words inside blocks go to renderInline, and text reaches the page as
 * React children, which are escaped, never as HTML.
 */
import { memo, type ReactNode } from 'react';
import type { Align, Block, CalloutKind, ListItem } from '../../core/foundation/text/markdown/blocks.ts';
import type { Inline } from '../../core/foundation/text/markdown/inline-parser.ts';
import { Icon, type IconName } from '../kit/icon.tsx';
import { inOrder } from './in-order.tsx';
import { DocImage, renderInline } from './inline-view.tsx';
import './document.css';

/**
 * memo compares the array by identity: the same array skips the drawing, a new one with equal
 * blocks draws again, and one changed in place may not show its change.
 */
export const DocumentBody = memo(function DocumentBody({ blocks }: { blocks: Block[] }) {
  return <div className="doc-body">{renderBlocks(blocks)}</div>;
});

/** The paragraphs of a tight list stand close together. */
const renderBlocks = (blocks: Block[], tight = false): ReactNode[] =>
  inOrder(blocks, (block) => renderBlock(block, tight));

/**
 * Only paragraphs use tight. A quote or a list inside a tight item starts afresh: a quote's
 * paragraphs are not tight, and a list goes by its own looseness.
 */
function renderBlock(block: Block, tight: boolean): ReactNode {
  switch (block.kind) {
    case 'p':
      return <p className={tight ? 'doc-tight' : undefined}>{renderInline(block.children)}</p>;
    case 'heading': {
      // Level 2 gives the tag h2; as const keeps the type narrow enough for JSX to accept it as an
      // element name.
      const Heading = `h${block.level}` as const;
      return <Heading id={block.id}>{renderInline(block.children)}</Heading>;
    }
    case 'hr':
      return <hr className="doc-rule" />;
    case 'code':
      return (
        <pre className="doc-pre" data-lang={block.lang || undefined}>
          <code>{block.text}</code>
        </pre>
      );
    case 'figure':
      // With a description, the caption shows it and captioned keeps DocImage from saying it a
      // second time. An empty one leaves out the caption.
      return (
        <figure className="doc-figure">
          <DocImage src={block.src} alt={block.alt} captioned={block.alt !== ''} />
          {block.alt && <figcaption>{block.alt}</figcaption>}
        </figure>
      );
    case 'quote':
      return renderQuote(block);
    case 'list':
      return renderList(block);
    case 'table':
      return renderTable(block);
  }
}

/**
 * The Record type makes a callout kind without an icon a compile error.
 */
const CALLOUT_ICONS: Record<CalloutKind, IconName> = {
  note: 'info',
  tip: 'bulb',
  warning: 'warning',
  danger: 'danger',
  important: 'sparkle',
  recommendation: 'check',
};

function renderQuote({ blocks, callout }: Extract<Block, { kind: 'quote' }>) {
  if (!callout) return <blockquote className="doc-quote">{renderBlocks(blocks)}</blockquote>;
  return (
    <aside className={`doc-callout doc-callout-${callout.kind}`} aria-label={callout.label}>
      <div className="doc-callout-head">
        <Icon name={CALLOUT_ICONS[callout.kind]} size={18} />
        {callout.label}
      </div>
      <div className="doc-callout-body">{renderBlocks(blocks)}</div>
    </aside>
  );
}

function renderList({ ordered, start, loose, items }: Extract<Block, { kind: 'list' }>) {
  // One task among the items is enough to style the whole list as tasks.
  const hasTasks = items.some(({ task }) => task !== null);
  const className = `doc-list${loose ? ' is-loose' : ''}${hasTasks ? ' is-tasks' : ''}`;
  const content = inOrder(items, (item) => renderItem(item, loose, ordered));
  if (!ordered) return <ul className={className}>{content}</ul>;
  return (
    <ol className={className} start={start === 1 ? undefined : start}>
      {content}
    </ol>
  );
}

function renderItem({ task, number, blocks }: ListItem, loose: boolean, ordered: boolean) {
  const content = renderBlocks(blocks, !loose);
  // Null means that the item is no task; false is a task still to do, so a plain falsy check would
  // lose the empty boxes.
  if (task === null) return <li value={ordered ? number : undefined}>{content}</li>;
  return (
    <li className="doc-task">
      <span
        className={`doc-check${task ? ' is-done' : ''}`}
        role="img"
        aria-label={task ? 'Done' : 'Not done'}
      />
      {content}
    </li>
  );
}

/**
 * From this many columns on, a table is marked data-wide. Below it the value must be undefined,
 * because React writes false out as data-wide="false" and a selector for the bare attribute would
 * still match.
 */
const WIDE_TABLE_COLUMNS = 7;

function renderTable({ head, rows, align }: Extract<Block, { kind: 'table' }>) {
  // Each cell is paired with its column's side first, because inOrder hands over the piece without
  // its place. A cell beyond the end of align gets null and so no style.
  const cells = (row: Inline[][], draw: (content: ReactNode, align: Align) => ReactNode) =>
    inOrder(
      row.map((cell, column) => ({ cell, side: align[column] ?? null })),
      ({ cell, side }) => draw(renderInline(cell), side),
    );
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls a wide table here
    <section className="doc-table-wrap" aria-label="Table" tabIndex={0}>
      <table className="doc-table" data-wide={head.length >= WIDE_TABLE_COLUMNS || undefined}>
        <thead>
          <tr>
            {cells(head, (content, side) => (
              <th scope="col" style={side ? { textAlign: side } : undefined}>
                {content}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {inOrder(rows, (row) => (
            <tr>
              {cells(row, (content, side) => (
                <td style={side ? { textAlign: side } : undefined}>{content}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
