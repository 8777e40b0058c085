/*
 * Lets the owner pick files and shows those waiting to go out with the next message. Picked files
 * leave through `onFiles`; the tray draws the items it is given and hands retries and removals
 * back to the queue, keeping no state of its own. Each chip words its item's status twice, once as
 * a label and once as a line of detail, while one hidden line sums up the whole tray for screen
 * readers.
 */
import { useRef } from 'react';
import { formatBytes } from '../../../client/messages/files.ts';
import { Icon } from '../../../kit/icon.tsx';
import { FileTile, fileFacts } from '../file-face.tsx';
import { isUnderWay, shortName, type UploadItem, type UploadQueue } from './upload-queue.ts';
import type { Uploads } from './use-uploads.ts';
import './upload-tray.css';

/**
 * The visible button clicks a hidden file input through the ref, since the browser's own control
 * can't be styled to match.
 */
export function AttachButton({ onFiles }: { onFiles(files: File[]): void }) {
  const picker = useRef<HTMLInputElement>(null);
  return (
    <>
      <button
        type="button"
        className="icon-button attach-button"
        aria-label="Attach files"
        title="Attach files"
        onClick={() => picker.current?.click()}
      >
        <Icon name="paperclip" />
      </button>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // Copied into an array before the value is cleared below, which empties the input's
          // selection.
          onFiles([...(target.files ?? [])]);
          // So that the same file can be picked again.
          target.value = '';
        }}
      />
    </>
  );
}

export function UploadTray({ items, queue }: Uploads) {
  if (items.length === 0) return null;
  return (
    <>
      <ul className="upload-tray" aria-label="Files to send">
        {items.map((item) => (
          <UploadChip key={item.key} item={item} queue={queue} />
        ))}
      </ul>
      <p className="for-screen-readers" aria-live="polite">
        {standing(items)}
      </p>
    </>
  );
}

/**
 * Uploads under way outrank failures: with two uploading and one failed it says "Uploading 2
 * files…", and the failure is told once nothing is under way. When all are ready it is empty,
 * which leaves the live region with nothing to read out.
 */
function standing(items: UploadItem[]): string {
  const underWay = items.filter(isUnderWay).length;
  const failed = items.filter(({ status }) => status === 'failed').length;
  if (underWay > 0) return underWay === 1 ? 'Uploading a file…' : `Uploading ${underWay} files…`;
  if (failed > 0) return failed === 1 ? "A file didn't upload." : `${failed} files didn't upload.`;
  return '';
}

/**
 * Preparing and uploading share a word, as the difference means nothing to someone listening.
 */
const STATUS_WORDS = {
  preparing: 'uploading',
  uploading: 'uploading',
  ready: 'ready',
  failed: "didn't upload",
};

/**
 * The bar is scaled sideways by the progress, so 0.5 fills half. At 0 it falls back to 0.04, or
 * there would be no bar to see until the first progress event. The alert role is set on failure
 * alone, so that ordinary progress doesn't interrupt a screen reader.
 */
function UploadChip({ item, queue }: { item: UploadItem; queue: UploadQueue }) {
  const { name, status, preview, picked, progress } = item;
  const hasFailed = status === 'failed';
  return (
    <li data-status={status} aria-label={`${name}, ${STATUS_WORDS[status]}`}>
      {preview ? (
        <img className="file-tile" src={preview} alt="" />
      ) : (
        <FileTile name={name} type={picked.type} />
      )}
      <div>
        <strong title={name}>{shortName(name, 22)}</strong>
        <small role={hasFailed ? 'alert' : undefined}>{detailOf(item)}</small>
      </div>
      {hasFailed && item.canRetry && (
        <button type="button" className="button is-small" onClick={() => queue.retry(item)}>
          Try again
        </button>
      )}
      <button
        type="button"
        className="icon-button"
        aria-label={`Remove ${name}`}
        title="Remove"
        onClick={() => queue.remove(item)}
      >
        <Icon name="x" size={16} />
      </button>
      {isUnderWay(item) && (
        <span className="upload-bar" aria-hidden style={{ scale: `${progress || 0.04} 1` }} />
      )}
    </li>
  );
}

/**
 * The order counts: an item with a `ref` shows the stored file's facts whatever its status.
 * Otherwise a progress of 0.456 reads as 46%, a failure shows its error, and what is left is still
 * being prepared.
 */
function detailOf({ status, error, size, progress, ref }: UploadItem): string | undefined {
  if (ref) return fileFacts(ref).join(' · ');
  if (status === 'uploading') return `${formatBytes(size)} · ${Math.round(progress * 100)}%`;
  return status === 'failed' ? error : 'Getting it ready…';
}
