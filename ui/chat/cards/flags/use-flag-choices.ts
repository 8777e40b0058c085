/*
 * Sends the owner's decisions and replies to the inbox and keeps a card's buttons at rest until
 * its message shows the result. useCardRequest covers the time of the request, and a snapshot of
 * the card taken at the press covers the time after it.
 */
import { useEffect, useState } from 'react';
import type { InboxDecision } from '../../../../core/foundation/vocabulary/inbox-words.ts';
import type { Flags } from '../../../client/messages/flags.ts';
import { inboxApi } from '../../../client/requests/inbox.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { isPhone } from '../../../kit/device/platform.ts';
import { useCardRequest } from '../use-card-request.ts';

/** For a choice that worked, but didn't change the card. */
const LONGEST_WAIT_MS = 4000;

export type FlagChoices = ReturnType<typeof useFlagChoices>;

/** What the buttons of one card do. They all rest from a press until the card shows it. */
export function useFlagChoices(vorlId: string, { entries, skipped }: Flags) {
  const { busy, send, release } = useCardRequest();
  // A text to compare by value: one undecided entry and nothing skipped gives [[null],[]], and
  // after a reply [["replied"],[]].
  const shown = JSON.stringify([entries.map(({ choice }) => choice), skipped.map(({ flagged }) => flagged)]);
  const [shownAtPress, setShownAtPress] = useState<string | null>(null);

  useEffect(() => {
    if (shownAtPress === null) return;
    // Once the card has changed, the snapshot is dropped at once. If it stayed, an Undo that
    // brought back the same choices would match it and lock the buttons again.
    const timer = setTimeout(() => setShownAtPress(null), shown === shownAtPress ? LONGEST_WAIT_MS : 0);
    return () => clearTimeout(timer);
  }, [shown, shownAtPress]);

  async function choose(request: Promise<unknown>): Promise<void> {
    // A request that failed leaves no snapshot, so the buttons don't wait for a change that won't
    // come.
    if (!(await send(request))) return;
    // Set before release, so that there is no moment between the two when the buttons can be
    // pressed.
    setShownAtPress(shown);
    release();
  }

  async function decide(itemId: string, decision: InboxDecision): Promise<void> {
    const { message } = await inboxApi.decide(vorlId, itemId, decision);
    if (decision === 'important') toast(message ? "Flagged. It's in your chat." : 'Marked important');
  }

  return {
    vorlId,
    /** The inbox lives on the computer. */
    readOnly: isPhone(),
    busy: busy || shown === shownAtPress,
    decide: (itemId: string, decision: InboxDecision) => choose(decide(itemId, decision)),
    reply: (itemId: string) => choose(inboxApi.reply(vorlId, itemId)),
  };
}
