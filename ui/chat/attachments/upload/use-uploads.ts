import { useEffect, useState } from 'react';
import { isUnderWay, type UploadItem, UploadQueue } from './upload-queue.ts';

export interface Uploads {
  queue: UploadQueue;
  items: UploadItem[];
  busy: boolean;
  /** Why no message can go yet, as a sentence for the owner. */
  holdUp: string | null;
}

/** One chat's tray. What was never sent is taken back when the chat closes. */
export function useUploads(vorlId: string): Uploads {
  const [items, setItems] = useState<UploadItem[]>([]);
  const [queue] = useState(() => new UploadQueue(vorlId, setItems));
  useEffect(() => () => queue.removeAll(), [queue]);

  const busy = items.some(isUnderWay);
  const failed = items.some(({ status }) => status === 'failed');
  const whenFailed = failed ? "Try the file that didn't upload again, or take it out." : null;
  return { queue, items, busy, holdUp: busy ? 'Your files are still uploading.' : whenFailed };
}
