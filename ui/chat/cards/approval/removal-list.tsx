import type { FileList } from '../../../../core/foundation/vocabulary/cards/file-list.ts';
import { formatCounted } from '../../../kit/words/counts.ts';
import { inOrder } from '../../../markdown/in-order.tsx';
import './removal-list.css';

/** The files that would be gone: all of them, since the one out of sight could be the one that they need. */
export const RemovalList = ({ list: { files } }: { list: FileList }) => (
  <div className="removal-list">
    <p>{formatCounted(files.length, 'file')}</p>
    <ul>
      {inOrder(files, ({ dir, name }) => (
        <li>
          <small>{dir}</small>
          {name}
        </li>
      ))}
    </ul>
  </div>
);
