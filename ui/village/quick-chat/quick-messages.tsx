/*
 * Shows the tail of a chat as bubbles and one-line gists. Messages are filtered first and cut to
 * the newest few after that, and Content then picks a form for each by its kind and role. The
 * owner's latest message among them carries the delivery line, and typing dots or a greeting may
 * follow at the end.
 */
import { useLayoutEffect, useRef } from 'react';
import { isCallChannel, isSlackChannel } from '../../../core/foundation/vocabulary/channels.ts';
import { attachmentPreview } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { Typing } from '../../chat/list/typing.tsx';
import { hasContent } from '../../client/chat-list/chat-rows.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { messageGist } from '../../client/messages/previews.ts';
import { api } from '../../client/requests/api.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import '../../chat/message/message-words.css';

const MOST_SHOWN = 8;

/**
 * Nothing from a call shows. Of the rest, only a text that isn't the owner's must have content;
 * notices, cards and the owner's own messages stay regardless.
 */
const isShown = (message: Message) =>
  !isCallChannel(message.channel) &&
  (message.role === 'owner' || message.kind !== 'text' || hasContent(message));

/** The end of a chat, with every card cut down to one line. */
export function QuickMessages({ state }: { state: LiveVorl }) {
  const { vorl, phase, thinking } = state;
  // Filtering before the cut keeps hidden messages from using up places: of twelve with three
  // hidden, the last eight of nine are shown.
  const shown = state.messages.filter(isShown).slice(-MOST_SHOWN);
  // Searched among the shown ones only, so there is no delivery line once the owner's last message
  // has moved out of them.
  const ownersLast = shown.findLast(({ role }) => role === 'owner');
  const newest = shown.at(-1);

  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they only say when to scroll
  useLayoutEffect(() => {
    // Runs before paint, so a new message is never seen below the edge first.
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [newest, phase, thinking]);

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div ref={list} className="quick-messages" role="log" aria-label="Messages" tabIndex={0}>
      {shown.map((message, at) => (
        <div
          key={message.id}
          className="quick-message"
          data-by={message.role}
          data-ends-run={shown[at + 1]?.role !== message.role || undefined}
        >
          <Content message={message} />
          {message === ownersLast && (
            <small>
              {message.data.pending && phase === 'delivered' ? 'Delivered' : 'Read'}
              {isSlackChannel(message.channel) && ' · via Slack'}
            </small>
          )}
        </div>
      ))}
      {phase === 'typing' && (
        <Typing name={vorl.name} pondering={false} doing={null} stop={() => api.interrupt(vorl.id)} />
      )}
      {!newest && !thinking && <p className="quick-hello">Say hi to {vorl.name}.</p>}
    </div>
  );
}

function Content({ message }: { message: Message }) {
  const { role, kind, text, data } = message;
  // Comes before the role is looked at: a notice shows its own text, whoever it is from.
  if (kind === 'notice') return <Gist>{text}</Gist>;
  // A vorl's cards shrink to a gist, while its texts and check-ins go on to be shown as words.
  if (role === 'vorl' && kind !== 'text' && kind !== 'checkin') return <Gist>{messageGist(message)}</Gist>;

  const attached = attachmentPreview(data);
  // Without words the attachment is named instead; with neither, Gist draws nothing.
  if (!text.trim())
    return <Gist>{attached && `${role === 'owner' ? 'You sent' : 'Sent you'}: ${attached}`}</Gist>;
  // The owner's words appear just as typed, and only the other side's are read as Markdown.
  return (
    <>
      {attached && <small>{attached}</small>}
      <div className="bubble">{role === 'owner' ? text : <LightMarkdown text={text} />}</div>
    </>
  );
}

const Gist = ({ children }: { children: string | null }) =>
  children && <p className="quick-gist">{children}</p>;
