import { type ReactNode, type RefObject, startTransition, useEffect, useEffectEvent, useState } from 'react';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { ReadingPlace } from '../../client/live/chat-state.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { attempt } from '../../kit/actions/use-action.ts';
import { Icon } from '../../kit/icon.tsx';
import { useUnhurriedChoices } from '../cards/use-unhurried-choices.ts';
import { moveBetweenMessages } from '../frame/chat-keys.ts';
import { rowId } from '../message/message-row.tsx';
import { EarlierMessages } from './earlier-messages.tsx';
import { glide, glideToEnd } from './glide.ts';
import { MessageBlocks } from './message-blocks.tsx';
import { useReadingPlace } from './use-reading-place.ts';
import './message-list.css';

interface MessageListProps {
  list: RefObject<HTMLDivElement | null>;
  place: RefObject<ReadingPlace | null>;
  label: string;
  /** Oldest first. */
  messages: Message[];
  /** What became of the last message that the owner sent. */
  receipt: string;
  hasEarlier: boolean;
  loadEarlier(): Promise<void> | undefined;
  /** The id of a message that the owner asked to see. */
  wanted: string | null;
  onShown(): void;
  /** What stands below the newest message. */
  children: ReactNode;
}

/** The messages of a chat, from its end back as far as the owner scrolls. */
export function MessageList({ list, place, label, messages, receipt, children, ...props }: MessageListProps) {
  const { hasEarlier, loadEarlier, wanted, onShown } = props;
  const firstId = messages[0]?.id;
  const newestId = messages.at(-1)?.id;
  // What is in sight comes first.
  const [isWhole, setIsWhole] = useState(place.current !== null);
  useEffect(() => startTransition(() => setIsWhole(true)), []);
  const { isAway, hasNews, onScroll, onPress } = useReadingPlace(list, { place, newestId });
  useUnhurriedChoices(newestId);

  const show = useEffectEvent(async (messageId: string) => {
    const row = document.getElementById(rowId(messageId));
    if (!row && hasEarlier) {
      // Page by page, which can take seconds.
      toast('Going back to that message…');
      const isLoaded = await attempt(async () => loadEarlier());
      if (!isLoaded) onShown();
      return;
    }
    if (row) {
      glide(list.current, () => row.scrollIntoView({ block: 'center' }));
      const flash = { backgroundColor: ['var(--accent-soft)', 'transparent'] };
      row.animate(flash, { duration: 1600, easing: 'ease-in' });
    }
    onShown();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: an earlier page may bring the message
  useEffect(() => {
    if (wanted) void show(wanted);
  }, [wanted, firstId]);

  return (
    <div className="message-list-frame">
      <div
        ref={list}
        className="message-list"
        role="log"
        aria-label={label}
        // What is new is said once, in plain words, by the screen; earlier messages that load are no news.
        aria-live="off"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it
        tabIndex={0}
        onScroll={onScroll}
        onClickCapture={onPress}
        onKeyDown={moveBetweenMessages}
      >
        <div className="messages">
          {isWhole && hasEarlier && <EarlierMessages key={firstId} load={loadEarlier} />}
          <MessageBlocks messages={messages} isWhole={isWhole} hasEarlier={hasEarlier} receipt={receipt} />
          {children}
        </div>
      </div>
      {isAway && (
        <button
          type="button"
          className="icon-button to-newest"
          aria-label={hasNews ? 'To the new messages' : 'To the end'}
          data-news={hasNews || undefined}
          onClick={() => glideToEnd(list.current)}
        >
          <Icon name="chevron" />
        </button>
      )}
    </div>
  );
}
