import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { MessageShell } from '../message/message-shell.tsx';
import { Bubble } from '../message/message-words.tsx';

/** What a vorl says above the cards that it shows. */
export function CardsHeading({ message, heading }: { message: Message; heading: string }) {
  if (!heading.trim()) return null;
  return (
    <MessageShell message={message}>
      <Bubble message={message}>{heading}</Bubble>
    </MessageShell>
  );
}
