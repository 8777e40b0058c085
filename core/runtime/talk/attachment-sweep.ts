/*
 * Returns a step that, given the current time, starts a background sweep of the attachment store
 * unless the last one started within the hour. That time lives in the closure, so every step built
 * here counts its own hour.
 */
import type { AttachmentStore } from '../../files/attachments.ts';
import { HOUR_MS, isRecent } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { RuntimeState } from '../ground/state.ts';

const SWEEP_GAP_MS = HOUR_MS;

export interface AttachmentSweepOptions {
  attachments: AttachmentStore | null;
  state: RuntimeState;
  log: Logger;
}

/** The tick's step that tidies the attachments up, once an hour. */
export function attachmentSweep({ attachments, state, log }: AttachmentSweepOptions): (now: Date) => void {
  let last: Date | null = null;
  return (now) => {
    if (!attachments || isRecent(SWEEP_GAP_MS, last, now)) return;
    // Set before the sweep runs, so a failed one is only logged and waits too.
    last = now;
    const tell = (error: unknown) => log.warn("couldn't tidy up attachments", { error: errorMessage(error) });
    state.inBackground(attachments.sweep().catch(tell));
  };
}
