import { useEffect, useState } from 'react';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { api } from '../../client/requests/api.ts';
import { filesOnThisDevice } from './addresses.ts';

/** By message, so that what was scrolled out of view comes back as it was. */
const known = new Map<string, string[]>();

/**
 * Tells whether a file of the message is on this device, by its attachment's id or its path: messages travel between
 * the owner's devices, files don't. Until the core has answered, each counts as here.
 */
export function useFilesHere({ id }: Message, names: string[]): (name: string) => boolean {
  const [, redraw] = useState<string[]>();
  const hasFiles = names.length > 0 && filesOnThisDevice();
  useEffect(() => {
    if (!hasFiles || known.has(id)) return;
    const take = (here: string[]) => {
      known.set(id, here);
      redraw(here);
    };
    // Of one that is still on its way, the core knows nothing yet.
    api.filesHere(id).then(take, () => undefined);
  }, [hasFiles, id]);
  return (name) => filesOnThisDevice() && (known.get(id)?.includes(name) ?? true);
}
