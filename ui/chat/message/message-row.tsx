/*
 * Lays out one message of the chat: a day stamp where one is due, the author in a group, the
 * content for its kind and a receipt. Its neighbours decide the stamp and where a run of messages
 * begins and ends. The content learns through the `IsNewest` context whether anything follows it.
 */
import { memo } from 'react';
import { isSlackChannel } from '../../../core/foundation/vocabulary/channels.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { dayStamp } from '../../kit/words/times.ts';
import { IsNewest, useAnyChat } from '../chat.ts';
import { Author } from '../groups/author.tsx';
import { endsRun, hasStamp } from '../list/shown-messages.ts';
import { componentOf } from './message-kinds.ts';
import './message-row.css';

interface MessageRowProps {
  message: Message;
  previous: Message | undefined;
  next: Message | undefined;
  /** What became of it, on the last one that the owner sent. */
  receipt: string | null;
  /** Whether it came while the chat was open. */
  isNew: boolean;
}

export const rowId = (messageId: string) => `message-${messageId}`;

/**
 * `memo` skips a row whose props are the same objects as before, so a changed message has to
 * arrive as a new object.
 */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, previous, next, receipt, isNew } = props;
  const { group, nameOf } = useAnyChat();
  // Undefined outside of a group and for an author who isn't among its members; the row then shows
  // no author.
  const author = group?.vorls.find(({ id }) => id === message.authorId);
  const ends = endsRun(message, next);
  const Content = componentOf(message.kind);
  // React would write false into a data attribute as the text "false", which a selector for the
  // bare attribute still matches. Undefined leaves the attribute out.
  return (
    <div
      id={rowId(message.id)}
      ref={isNew ? measureHeight : undefined}
      className="message-row"
      data-by={message.role}
      data-author={author && ''}
      data-ends-run={ends || undefined}
      data-new={isNew || undefined}
    >
      {hasStamp(message, previous) && <DayStamp at={message.createdAt} />}
      {author && (
        <Author
          vorl={author}
          name={nameOf(author.id)}
          begins={!previous || endsRun(previous, message)}
          ends={ends}
        />
      )}
      <IsNewest value={!next}>
        <Content message={message} />
      </IsNewest>
      {receipt && message.kind !== 'call' && (
        <p className="receipt">
          {receipt}
          {isSlackChannel(message.channel) && ' · via Slack'}
        </p>
      )}
    </div>
  );
});

/** A new message lifts those before it by its own height. */
function measureHeight(row: HTMLElement | null): void {
  // React calls this with the element when the row is mounted and with null when it goes. The
  // height is therefore taken once and doesn't follow later changes.
  row?.style.setProperty('--height', `${row.offsetHeight}px`);
}

function DayStamp({ at }: { at: string }) {
  const { today } = useAnyChat();
  const { day, time } = dayStamp(at, today);
  return (
    <p className="day-stamp">
      <strong>{day}</strong> {time}
    </p>
  );
}
