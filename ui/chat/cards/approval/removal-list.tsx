import { useState } from 'react';
import type { FileList } from '../../../../core/foundation/vocabulary/cards/file-list.ts';
import { formatCounted } from '../../../kit/words/counts.ts';
import { inOrder } from '../../../markdown/in-order.tsx';
import './removal-list.css';

const SHOWN_WHOLE = 7;
const SHOWN_AT_FIRST = 6;

/** The files that would be gone. */
export function RemovalList({ list: { files } }: { list: FileList }) {
  const [isOpen, setIsOpen] = useState(false);
  const isLong = files.length > SHOWN_WHOLE;
  const shown = isLong && !isOpen ? files.slice(0, SHOWN_AT_FIRST) : files;
  return (
    <div className="removal-list">
      <p>{formatCounted(files.length, 'file')}</p>
      <ul>
        {inOrder(shown, ({ dir, name }) => (
          <li>
            <small>{dir}</small>
            {name}
          </li>
        ))}
      </ul>
      {isLong && (
        <button type="button" className="button is-quiet is-small" onClick={() => setIsOpen(!isOpen)}>
          {isOpen ? 'Show fewer' : `Show all ${files.length}`}
        </button>
      )}
    </div>
  );
}
