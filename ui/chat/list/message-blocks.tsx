import { memo, useState } from 'react';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { MessageRow } from '../message/message-row.tsx';

/** More than a window shows at once. */
const FIRST_BLOCKS = 3;

interface MessageBlocksProps {
  /** Oldest first. */
  messages: Message[];
  /** Whether to show all of them, rather than the newest few. */
  isWhole: boolean;
  hasEarlier: boolean;
  /** What became of the last message that the owner sent. */
  receipt: string;
}

/** The messages in blocks: the browser skips those out of sight, and React those without a change. */
export const MessageBlocks = memo(function MessageBlocks(props: MessageBlocksProps) {
  const { messages, isWhole, hasEarlier, receipt } = props;
  const [openedAt] = useState(messages.at(-1)?.createdAt ?? '');

  const lastSent = messages.findLast(({ role }) => role === 'owner');
  const blocks = blocksOf(messages);
  // The first one waits for its beginning, so that no block in sight ever changes because of earlier messages.
  const begun = hasEarlier && blocks.length > 1 ? 1 : 0;
  const first = isWhole ? begun : Math.max(begun, blocks.length - FIRST_BLOCKS);
  return (
    <div>
      {blocks.slice(first).map((block, place) => (
        <MessageBlock
          key={block[0]?.id}
          messages={block}
          previous={blocks[first + place - 1]?.at(-1)}
          next={blocks[first + place + 1]?.[0]}
          receipt={lastSent && block.includes(lastSent) ? receipt : null}
          openedAt={openedAt}
        />
      ))}
    </div>
  );
});

/**
 * Blocks of sixteen or so. A message alone says whether it begins one, so they stay the same whatever comes before them.
 * A project's card doesn't, since it goes with the project: its block would be drawn anew, and lose the focus.
 */
function blocksOf(messages: Message[]): Message[][] {
  const blocks: Message[][] = [];
  for (const message of messages) {
    const block = blocks.at(-1);
    const begins = message.id.endsWith('0') && message.kind !== 'task';
    if (block && !begins) block.push(message);
    else blocks.push([message]);
  }
  return blocks;
}

interface MessageBlockProps {
  messages: Message[];
  previous: Message | undefined;
  next: Message | undefined;
  receipt: string | null;
  openedAt: string;
}

const MessageBlock = memo(function MessageBlock(props: MessageBlockProps) {
  const { messages, previous, next, receipt, openedAt } = props;
  const lastSent = receipt && messages.findLast(({ role }) => role === 'owner');
  return (
    <div ref={measure} className="message-block">
      {messages.map((message, place) => (
        <MessageRow
          key={message.id}
          message={message}
          previous={messages[place - 1] ?? previous}
          next={messages[place + 1] ?? next}
          receipt={message === lastSent ? receipt : null}
          isNew={message.createdAt > openedAt}
        />
      ))}
    </div>
  );
}, isSameBlock);

/** Lets the browser skip blocks out of sight, once it knows their height: a guessed one would move the text in view. */
const measuring = new ResizeObserver((changes) => {
  const blocks = changes.map(({ target }) => target as HTMLElement);
  for (const { dataset } of blocks) delete dataset.measured;
  // Rounded, it would be another height, and they'd be measured once more.
  const heights = blocks.map((block) => block.getBoundingClientRect().height);
  for (const [at, { style, dataset }] of blocks.entries()) {
    style.setProperty('--block-height', `${heights[at]}px`);
    dataset.measured = '';
  }
});

function measure(block: HTMLElement | null) {
  if (!block) return;
  measuring.observe(block);
  return () => measuring.unobserve(block);
}

function isSameBlock(
  { messages, ...one }: MessageBlockProps,
  { messages: others, ...other }: MessageBlockProps,
) {
  return (
    messages.length === others.length &&
    messages.every((message, place) => message === others[place]) &&
    one.previous === other.previous &&
    one.next === other.next &&
    one.receipt === other.receipt
  );
}
