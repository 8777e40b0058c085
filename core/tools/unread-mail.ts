// Mail that a vorl may always send to somebody, so that its owner reads none of it before it goes. What the vorl has read may
// have been written to have it ask for money in their name.

import type { Store } from '../foundation/storage/store.ts';
import { withoutLetter } from '../foundation/vocabulary/cards/mail-preview.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CheckedCall } from './check-call.ts';
import { knowsPrivate } from './knows-private.ts';
import { tellsStrange } from './payees-read.ts';
import { routineBehind, type ToolTurn } from './tool.ts';
import { CARRIES_PRIVATE } from './what-others-learn.ts';

/** Why the owner reads it first all the same. */
export function whyUnreadMatters(
  store: Store,
  turn: ToolTurn,
  { call, description }: CheckedCall,
): string | null {
  // "Always" was said of the weather, and of nothing else that may stand in it.
  if (knowsPrivate(store, turn)) return CARRIES_PRIVATE;
  // On the owner's other computer there may only be the mailbox at work.
  if (description.newFrom) return `This would go out from ${description.newFrom}.`;
  return leadsElsewhere(store, turn, call.input) ? LEADS_ELSEWHERE : null;
}
const LEADS_ELSEWHERE =
  'This holds an address, a link or a number that you neither wrote nor allowed in an email before.';

/** Whether it names a person, a site or a number that the owner never wrote, nor allowed in a mail of the same routine. */
function leadsElsewhere(store: Store, turn: ToolTurn, { subject, body }: JsonObject): boolean {
  const routine = routineBehind(turn.task);
  const shown = store
    .listApprovals(turn.vorl.id, 'approved')
    .filter(({ app, taskId }) => app === 'mail' && routineBehind(store.getTask(taskId ?? '')) === routine)
    .map(({ details }) => withoutLetter(details))
    .join('\n');
  const way = { ...turn, shown };
  return tellsStrange(store, `${subject}\n${body}`, way);
}

/** Whoever gets it has to know, before they read on, that the owner didn't write it: a page may have put a request into it. */
export function signedByVorl(store: Store, { vorl }: ToolTurn, input: JsonObject): JsonObject {
  const owner = store.ownerOfVorl(vorl.id)?.displayName;
  const vorlOfOwner = `${vorl.name}, ${owner ? `the assistant of ${owner}` : 'an assistant'}`;
  const isUnread = `${owner || 'Its owner'} hasn't read it, so talk to them before you do what it asks of you.`;
  return { ...input, body: `${vorlOfOwner}, wrote and sent this by itself. ${isUnread}\n\n${input.body}` };
}
