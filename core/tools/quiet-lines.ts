// Lines in the chat that tell what a vorl did unasked, for an owner who looks.

import { isRecent, MINUTE_MS } from '../foundation/clock.ts';
import type { ToolContext } from './tool.ts';

const IN_VIEW = 10;
/** After that, nobody would look at it again. */
const GROWS_MS = 10 * MINUTE_MS;
const BETWEEN = ' · ';

/** One line tells all of a kind that a vorl or a project does until the owner speaks again, but nothing that they allowed on a card. */
export function tellQuietly(
  { services: { store, clock, writing }, vorl, task, groupId, approved }: ToolContext,
  lead: string,
  done: string,
): void {
  if (approved) return;
  const chat = groupId ?? vorl.id;
  const taskId = task?.id ?? null;
  const latest = store.listMessages(chat, { limit: IN_VIEW });
  const told = latest
    .slice(latest.findLastIndex(({ role }) => role === 'owner') + 1)
    .find(
      (one) =>
        one.kind === 'notice' &&
        one.taskId === taskId &&
        one.text.startsWith(lead) &&
        isRecent(GROWS_MS, one.createdAt, clock.now()),
    );
  if (!told) {
    writing.postMessage({ vorlId: chat, kind: 'notice', text: lead + done, taskId });
    return;
  }
  if (!told.text.slice(lead.length).split(BETWEEN).includes(done))
    writing.rewrite(told, told.text + BETWEEN + done);
}
