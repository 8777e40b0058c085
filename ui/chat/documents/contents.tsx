/*
 * Lists a document's headings as buttons that hand the pressed id to the caller, which does the
 * scrolling. The entry whose id equals `active` is marked as the current location; with null, none
 * is.
 */
import type { HeadingEntry } from '../../../core/foundation/text/markdown/block-parser.ts';

export interface ContentsProps {
  entries: HeadingEntry[];
  /** The id of the heading that is being read. */
  active: string | null;
  onJump(headingId: string): void;
}

export function Contents({ entries, active, onJump }: ContentsProps) {
  return (
    <nav aria-label="Contents">
      <ol className="contents">
        {entries.map(({ id, level, text }) => (
          <li key={id} data-level={level}>
            <button
              type="button"
              aria-current={id === active ? 'location' : undefined}
              onClick={() => onJump(id)}
            >
              {text}
            </button>
          </li>
        ))}
      </ol>
    </nav>
  );
}
