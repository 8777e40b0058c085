import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { chatPreview } from '../../client/messages/previews.ts';
import { useJustChanged } from '../../kit/use-just-changed.ts';
import { useAnyChat } from '../chat.ts';

const SPOKEN_MS = 5000;

/** Lets a screen reader say each new message, once and without the buttons around it. */
export function NewestWords({ message }: { message: Message | undefined }) {
  const { nameOf } = useAnyChat();
  const isNews = useJustChanged(message?.id, SPOKEN_MS);
  const isHeard = isNews && message?.role === 'vorl';
  const writer = message?.kind === 'notice' ? '' : `${nameOf(message?.authorId)}: `;
  return (
    <p role="status" className="for-screen-readers">
      {isHeard && writer + chatPreview(message)}
    </p>
  );
}
