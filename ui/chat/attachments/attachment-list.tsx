/*
 * Shows the files sent with a message and lets the owner open, preview, play or download them. The
 * list splits the files once: pictures that are on this device become tiles opening a shared
 * lightbox, and the rest become rows whose actions appear only if the file is here. The viewers
 * are loaded when first needed and live behind state, the lightbox in the list and a preview in
 * its own row. Opening a file in the browser goes through a fetched copy, never through its own
 * address.
 */
import { lazy, Suspense, useState } from 'react';
import type { AttachmentRef } from '../../../core/foundation/vocabulary/message-data.ts';
import { rawRequest } from '../../client/request.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { desktopBridge } from '../../kit/device/desktop-app.ts';
import { Icon } from '../../kit/icon.tsx';
import { attachmentUrl, isPicture } from './addresses.ts';
import { DownloadLink, FileElsewhere, FileFace, fileFacts } from './file-face.tsx';
import { previewKind } from './preview/preview-kind.ts';
import './attachment-list.css';

/**
 * `lazy` wants a module with a default export, so the named one is wrapped. The import runs when
 * the component is first drawn, which keeps the viewer out of the first load.
 */
const Lightbox = lazy(async () => ({ default: (await import('./preview/viewer.tsx')).Lightbox }));
const FilePreview = lazy(async () => ({ default: (await import('./preview/file-preview.tsx')).FilePreview }));

/**
 * Anchored at both ends, and only these text types are listed: "text/html" doesn't match, so a
 * sent page gets no Open button.
 */
const OPENS_IN_BROWSER = /^(?:audio\/.*|application\/pdf|text\/(?:plain|markdown|csv))$/;

interface AttachmentListProps {
  files: AttachmentRef[];
  /** Whether the attachment of that id is on this device. */
  isHere(id: string): boolean;
}

/** The files of one message: pictures as tiles, the rest as rows. */
export function AttachmentList({ files, isHere }: AttachmentListProps) {
  // A position among the pictures, not among all the files; null means that the lightbox is
  // closed. Since 0 is the first picture, compare with null and don't test for truth.
  const [viewed, setViewed] = useState<number | null>(null);
  if (files.length === 0) return null;
  const pictures = files.filter(({ id, type }) => isPicture(type) && isHere(id));
  // Compared by object, so each file lands in exactly one group. A picture that isn't on this
  // device comes here and is shown as a row.
  const others = files.filter((file) => !pictures.includes(file));
  return (
    <div className="attachments">
      {pictures.length > 0 && (
        <div className="picture-tiles" data-single={pictures.length === 1 || undefined}>
          {pictures.map((file, at) => (
            <PictureTile key={file.id} file={file} onOpen={() => setViewed(at)} />
          ))}
        </div>
      )}
      {others.length > 0 && (
        <ul className="file-rows" aria-label={others.length === 1 ? 'File' : 'Files'}>
          {others.map((file) => (
            <AttachmentFileRow key={file.id} file={file} here={isHere(file.id)} />
          ))}
        </ul>
      )}
      {viewed !== null && (
        <Suspense>
          <Lightbox pictures={pictures} start={viewed} onClose={() => setViewed(null)} />
        </Suspense>
      )}
    </div>
  );
}

function PictureTile({ file: { id, name }, onOpen }: { file: AttachmentRef; onOpen(): void }) {
  // Belongs to this tile alone and isn't reset while it stays mounted, so a failed picture isn't
  // tried again until the tile is drawn anew.
  const [hasFailed, setHasFailed] = useState(false);
  if (hasFailed) {
    return (
      <div title={name}>
        <Icon name="file-image" />
        Couldn’t load this picture
      </div>
    );
  }
  // The button's label already names the picture, so the image has an empty alt and isn't read out
  // twice.
  return (
    <button type="button" aria-label={`Open picture ${name}`} title={name} onClick={onOpen}>
      <img
        src={attachmentUrl(id)}
        alt=""
        loading="lazy"
        decoding="async"
        onError={() => setHasFailed(true)}
      />
    </button>
  );
}

/**
 * With `preload` at none, a sound's bytes aren't fetched before it is played, so a long chat
 * doesn't load them all.
 */
function AttachmentFileRow({ file, here }: { file: AttachmentRef; here: boolean }) {
  const { id, name, type } = file;
  return (
    <li aria-label={[name, ...fileFacts(file).reverse()].join(', ')}>
      <FileFace file={file} />
      {here && type.startsWith('audio/') && (
        // biome-ignore lint/a11y/useMediaCaption: nobody has written down what a sent sound says
        <audio controls preload="none" src={attachmentUrl(id)} aria-label={`Play ${name}`} />
      )}
      {here ? <FileActions file={file} /> : <FileElsewhere />}
    </li>
  );
}

function FileActions({ file }: { file: AttachmentRef }) {
  const { id, name, type } = file;
  // The preview is mounted only while this is true, so closing it also drops whatever state it
  // held.
  const [isPreviewed, setIsPreviewed] = useState(false);
  return (
    <div className="file-actions">
      {!desktopBridge() && OPENS_IN_BROWSER.test(type) && (
        <button
          type="button"
          className="button is-small"
          aria-label={`Open ${name}`}
          onClick={() => void attempt(() => openCopy(file))}
        >
          Open
        </button>
      )}
      {previewKind(file) && (
        <button
          type="button"
          className="button is-small"
          aria-label={`Preview ${name}`}
          onClick={() => setIsPreviewed(true)}
        >
          Preview
        </button>
      )}
      <DownloadLink name={name} href={attachmentUrl(id, { download: true })} />
      {isPreviewed && (
        <Suspense>
          <FilePreview file={file} onClose={() => setIsPreviewed(false)} />
        </Suspense>
      )}
    </div>
  );
}

/** A PDF can send on the address that it stands at, and here that could hold the access token: so a copy is opened. */
async function openCopy({ id, type }: AttachmentRef): Promise<void> {
  // Later, a browser would take it for one that nobody asked for.
  const tab = window.open('', '_blank');
  try {
    const response = await rawRequest('GET /api/attachments/:id', { id }, {});
    // A table would be downloaded.
    const shownAs = type.startsWith('text/') ? 'text/plain;charset=utf-8' : type;
    // The copy carries the type chosen above, so "text/csv" opens as plain text. `replace` puts it
    // in the place of the empty page, which then leaves no step in the tab's history.
    tab?.location.replace(URL.createObjectURL(new Blob([await response.blob()], { type: shownAs })));
  } catch (error) {
    // The tab was opened before the request, so on failure it would stay behind empty. The error
    // is thrown on for `attempt`, which the Open button wraps around this call.
    tab?.close();
    throw error;
  }
}
