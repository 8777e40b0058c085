/*
 * Shows a reminder with a button to mark it done. Pressing it sends the request, but the card
 * changes its look only when the message's data carries a doneAt.
 */
import { readReminder } from '../../../core/foundation/vocabulary/cards/reminder-card.ts';
import { nonBlankText } from '../../client/messages/values.ts';
import { familyApi } from '../../client/requests/family.ts';
import { type MessageProps, useChat } from '../chat.ts';
import { Card } from './card.tsx';
import { useCardRequest } from './use-card-request.ts';

/** What a parent asked the vorl to remind of. */
export function ReminderCard({ message: { id, text, data } }: MessageProps<'reminder'>) {
  const { vorl } = useChat();
  // After a success busy stays true, so the button can't be pressed again before the message
  // changes and removes it. A failure shows a toast and frees the button.
  const { busy, send } = useCardRequest();
  // Any string counts as done; the time in it is neither read nor shown.
  const isDone = typeof data.doneAt === 'string';
  return (
    <Card
      icon={isDone ? 'check' : 'bell'}
      tone={isDone ? 'green' : 'accent'}
      title={`${vorl.name} · reminder from ${nonBlankText(data.fromName) ?? 'a parent'}`}
    >
      <p className="card-words">{readReminder(text)}</p>
      {isDone && <p className="for-screen-readers">Done</p>}
      {!isDone && (
        <div className="card-choices">
          <button type="button" className="button" disabled={busy} onClick={() => send(familyApi.done(id))}>
            Done
          </button>
        </div>
      )}
    </Card>
  );
}
