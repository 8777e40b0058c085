/*
 * Shows an idea with buttons to accept or dismiss it, and its outcome once that is decided. The
 * buttons only send the request; the card settles when the message's status changes.
 */
import { plainText } from '../../../core/foundation/text/markdown/markdown-text.ts';
import { nonBlankText } from '../../client/messages/values.ts';
import { api } from '../../client/requests/api.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import type { MessageProps } from '../chat.ts';
import { Card, Outcome, Ticked } from './card.tsx';
import { useCardRequest } from './use-card-request.ts';

/** Something that the vorl could do, which starts only when the owner says so. */
export function SuggestionCard({ message: { id, text, data } }: MessageProps<'suggestion'>) {
  // One busy flag serves both buttons, so an idea can't be accepted while its dismissal is under
  // way. It stays set after a success and is cleared after a failure.
  const { busy, send } = useCardRequest();
  // A message without a status counts as open.
  const { status = 'open' } = data;
  const title = nonBlankText(data.title);
  // Anything but "accepted" reads as dismissed, including "open", for which the outcome is built
  // but not passed on. The settled card is summed up by its title or, without one, by the text
  // stripped of markdown.
  const outcome =
    status === 'accepted' ? (
      <Ticked>{nonBlankText(data.doneLabel) ?? 'Started ✓'}</Ticked>
    ) : (
      <Outcome isGood={false}>Dismissed</Outcome>
    );
  return (
    <Card
      icon="sparkle"
      tone="accent"
      title="Idea"
      settled={status === 'open' ? undefined : { gist: title ?? plainText(text), outcome }}
    >
      {title && <p className="card-words">{title}</p>}
      <LightMarkdown text={text} />
      {status === 'open' && (
        <div className="card-choices">
          <button type="button" className="button" disabled={busy} onClick={() => send(api.dismiss(id))}>
            {nonBlankText(data.dismissLabel) ?? 'Not now'}
          </button>
          <button
            type="button"
            className="button is-main"
            disabled={busy}
            onClick={() => send(api.accept(id))}
          >
            {nonBlankText(data.acceptLabel) ?? 'Do it'}
          </button>
        </div>
      )}
    </Card>
  );
}
