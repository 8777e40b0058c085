/*
 * Sends one file as the bare body of a POST, with its name and type in headers, and folds the
 * request's events into one promise, telling the progress on the way. An upload can be taken back
 * afterwards by its id, without waiting for the outcome.
 */
import type { AttachmentRef } from '../../../../core/foundation/vocabulary/message-data.ts';
import { ApiError, addressOf, readToken, request } from '../../../client/request.ts';

/** Through XMLHttpRequest, since `fetch` tells nothing of an upload's progress. */
export function uploadAttachment(
  vorlId: string,
  file: File,
  onProgress: (fraction: number) => void = () => {},
  signal?: AbortSignal,
): Promise<AttachmentRef> {
  return new Promise((resolve, reject) => {
    // A throw in here rejects the promise. A signal aborted beforehand has to be caught this way,
    // since its event has already fired and the listener below would wait in vain.
    signal?.throwIfAborted();
    const upload = new XMLHttpRequest();
    const token = readToken();
    upload.open('POST', addressOf('POST /api/vorls/:id/attachments', { id: vorlId }));
    upload.responseType = 'json';
    // `encodeURIComponent` throws on a lone surrogate, which a file name may hold, so such halves
    // are replaced first.
    upload.setRequestHeader('x-file-name', encodeURIComponent(file.name.toWellFormed()));
    upload.setRequestHeader('content-type', file.type || 'application/octet-stream');
    if (token) upload.setRequestHeader('authorization', `Bearer ${token}`);
    // Without a known total, or with an empty file, `total` is 0 and the division would give no
    // usable fraction.
    upload.upload.onprogress = ({ loaded, total }) => total > 0 && onProgress(loaded / total);
    upload.onload = () => {
      const { status, statusText, response } = upload;
      // A body that isn't JSON reads as null here, so even a 200 without a readable answer is
      // rejected.
      if (status >= 200 && status < 300 && response) resolve(response);
      else reject(new ApiError(typeof response?.error === 'string' ? response.error : statusText, status));
    };
    upload.onerror = () => reject(new ApiError("Couldn't reach Kelvo.", 0));
    upload.onabort = () => reject(new DOMException('Cancelled', 'AbortError'));
    signal?.addEventListener('abort', () => upload.abort());
    upload.send(file);
  });
}

/** Takes back an upload that wasn't sent. Where that fails, the core sweeps it away later. */
export function deleteAttachment(id: string): void {
  request('DELETE /api/attachments/:id', { id }).catch(() => {});
}
