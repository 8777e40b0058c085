// Gathers what the note of a member's turn tells its brain.

import type { Message } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import { firstNameOf } from '../prompts/prompt-texts.ts';
import { chatLimits, recallBudget } from '../sessions/chat-limits.ts';
import { recallLines, textInView } from '../sessions/recall.ts';
import type { Session } from '../sessions/session.ts';
import { groupTurnNote, type SpokenTo } from './group-prompt.ts';
import type { Seat } from './roster.ts';

/** The note for a turn that answers these owner messages, or another member. */
export function noteForTurn(
  context: RuntimeContext,
  session: Session,
  seat: Seat,
  { messages, followUp }: { messages: Message[]; followUp: SpokenTo | null },
): string {
  const owner = context.store.getOwner(seat.vorl.ownerId);
  // Kept as a function so that the recall is worked out only when it is used: a turn that answers
  // another member passes null below and never calls it.
  const recall = () =>
    recallLines(context, session, {
      chat: seat.group.id,
      since: seat.joinedAt,
      // The owner is settled before writerOf is asked, because that looks for the writer among the
      // vorls of the roster and knows nothing of the owner's name.
      writerOf: (message) =>
        message.role === 'owner' ? (firstNameOf(owner) ?? 'them') : writerOf(seat, message),
      timeZone: owner?.timezone ?? 'UTC',
      messages,
      budget: recallBudget(chatLimits(context, session.record)),
    });
  return groupTurnNote(seat, {
    now: context.clock.now(),
    owner,
    messages,
    followUp,
    recalled: followUp ? null : recall(),
    preferences: newPreferences(context, session, seat),
  });
}

function writerOf({ vorl, roster }: Seat, { authorId, data }: Message): string {
  if (authorId === vorl.id) return 'you';
  // A message can outlast its writer's seat. Then the name kept in the message's own data is used,
  // and "someone" if there is none.
  const writer = roster.find(({ vorlId }) => vorlId === authorId);
  return writer?.label ?? String(data.authorName ?? 'someone');
}

/** The owner's tastes that the vorl noted since it read its notes here. */
function newPreferences({ store, shortMode }: RuntimeContext, session: Session, { vorl }: Seat): string {
  // A note counts as read when its id in brackets stands in view, in the very form the last map
  // writes. Change one without the other and known notes are listed again. With nothing new the
  // result is empty, and groupTurnNote drops that section.
  const inView = textInView(session.transcript);
  return store
    .listNotes(vorl.id, 'preference', shortMode.short ? 6 : 15)
    .filter(({ id }) => !inView.includes(`[${id}]`))
    .map(({ id, content }) => `- ${content} [${id}]`)
    .join('\n');
}
