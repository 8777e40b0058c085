/*
 * Draws the column of chats: a header with its links, then prompts and notes, then a row for each
 * vorl or group. The rows come ready in the props, and both kinds end in the same Row, with
 * Preview choosing between the last words and a typing mark. The lazy extras have Suspense
 * boundaries of their own, so the list doesn't wait for them.
 */
import { type ReactNode, Suspense, useState } from 'react';
import type { ChatSummary, GroupSummary, LastWords } from '../../../api/views.ts';
import { plainText } from '../../../core/foundation/text/markdown/markdown-text.ts';
import { accentStyle } from '../../avatar/accent-theme.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { GroupAvatar } from '../../avatar/group-avatar.tsx';
import { type ChatRow, groupName, groupPreview, vorlsOf } from '../../client/chat-list/chat-rows.ts';
import { useDeliveryPhase } from '../../client/live/delivery.ts';
import { accountApi } from '../../client/requests/account.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { Icon } from '../../kit/icon.tsx';
import { groupHref, vorlHref } from '../../kit/pages/routes.ts';
import { Mishap } from '../../kit/states/mishap.tsx';
import { useEvery } from '../../kit/timers.ts';
import { listTime } from '../../kit/words/times.ts';
import { BrainFooter, PlayChip } from '../lazy-screens.ts';
import { NewGroupButton } from './new-group-button.tsx';
import './chat-list.css';

interface ChatListProps {
  /** Null while they load. */
  rows: ChatRow[] | null;
  /** The vorl or group whose chat is open. */
  openId: string | null;
  connected: boolean;
  /** What stands in place of the chats when they couldn't be loaded. */
  trouble?: ReactNode;
}

export function ChatList({ rows, openId, connected, trouble }: ChatListProps) {
  const vorls = vorlsOf(rows ?? []);
  // An open group, or no open chat, matches no vorl, and the first one then lends its id to the
  // settings links. While the rows load, or when they hold no vorl, this is undefined and both the
  // note and the footer are left out.
  const brainVorl = vorls.find(({ id }) => id === openId) ?? vorls[0];
  return (
    <section className="chat-list">
      <header className="chat-list-head">
        <h1>Vorls</h1>
        <p role="status" className="chat-list-status">
          {!connected && <span className="reconnecting">Reconnecting…</span>}
        </p>
        <a className="icon-button" href="#/shop" aria-label="Shop" title="Shop">
          <Icon name="bag" />
        </a>
        {vorls.length > 1 && !isPhone() && <NewGroupButton vorls={vorls} />}
        <a className="icon-button" href="#/new" aria-label="New vorl" title="New vorl">
          <Icon name="compose" />
        </a>
      </header>
      <Mishap isExtra>
        <Suspense>
          <PlayChip />
        </Suspense>
      </Mishap>
      <NotificationPrompt />
      {brainVorl && <SignedOutNote vorlId={brainVorl.id} />}
      {trouble}
      <nav aria-label="Chats">
        {rows ? (
          <ul>
            {rows.map((row) => (
              <li key={row.id}>
                {row.kind === 'vorl' ? (
                  <ChatListItem chat={row.summary} isOpen={row.id === openId} />
                ) : (
                  <GroupListItem chat={row.summary} isOpen={row.id === openId} />
                )}
              </li>
            ))}
          </ul>
        ) : (
          !trouble && <Skeleton />
        )}
      </nav>
      <Mishap isExtra>
        <Suspense>{brainVorl && <BrainFooter vorlId={brainVorl.id} />}</Suspense>
      </Mishap>
    </section>
  );
}

/** Asked once: the browser remembers either answer. */
function NotificationPrompt() {
  // Where notifications don't exist, and on the phone, this counts as denied and the prompt stays
  // away. The test for the class must come first: reading its permission where it is missing would
  // throw.
  const [permission, setPermission] = useState(() =>
    'Notification' in window && !isPhone() ? Notification.permission : 'denied',
  );
  if (permission !== 'default') return null;
  return (
    <button
      type="button"
      className="notification-prompt"
      onClick={async () => setPermission(await Notification.requestPermission())}
    >
      <Icon name="bell" size={16} /> Get notified when a vorl messages you
    </button>
  );
}

/** Until the owner signs in again, their routines rest here. */
function SignedOutNote({ vorlId }: { vorlId: string }) {
  const { answer, refresh } = useAnswer(accountApi.status, null);
  // Nothing else here tells of a sign-in made elsewhere, so the status is asked again each minute,
  // and the note goes with the answer.
  useEvery(60_000, refresh);
  if (!answer?.needsSignIn) return null;
  return (
    <a className="notification-prompt" href={vorlHref(vorlId, 'settings')}>
      <Icon name="warning" size={16} /> Signed out of your account: sign in again
    </a>
  );
}

function Skeleton() {
  return (
    <div className="chat-skeleton" aria-hidden="true">
      <i />
      <i />
      <i />
    </div>
  );
}

/**
 * Adds what a group's row lacks: an accent color, a mood and the badge for what waits on the
 * owner. A chat without last words previews "Say hi!"; an empty text would stay empty, as ??
 * replaces only null and undefined.
 */
function ChatListItem({ chat, isOpen }: { chat: ChatSummary; isOpen: boolean }) {
  const { vorl, last, needsYou } = chat;
  // Only a pause shows in the picture; any other status looks idle.
  const mood = vorl.status === 'paused' ? 'paused' : 'idle';
  return (
    <Row
      href={vorlHref(vorl.id)}
      isOpen={isOpen}
      color={vorl.look.color}
      picture={<Avatar look={vorl.look} mood={mood} size={50} title="" still />}
      name={vorl.name}
      last={last}
      unread={chat.unread}
      preview={<Preview chat={chat}>{last?.text ?? 'Say hi!'}</Preview>}
    >
      {needsYou > 0 && (
        <span className="badge needs-you" role="img" aria-label={`${needsYou} waiting for you`}>
          <Icon name="hand" size={14} strokeWidth={2.2} /> {needsYou}
        </span>
      )}
    </Row>
  );
}

/**
 * Passes no color, so Row sets no accent style and the link keeps the one it inherits.
 */
function GroupListItem({ chat, isOpen }: { chat: GroupSummary; isOpen: boolean }) {
  return (
    <Row
      href={groupHref(chat.group.id)}
      isOpen={isOpen}
      picture={<GroupAvatar members={chat.members} size={50} />}
      name={groupName(chat)}
      last={chat.last}
      unread={chat.unread}
      preview={<Preview chat={chat}>{groupPreview(chat)}</Preview>}
    />
  );
}

interface PreviewProps {
  /**
   * Just the fields that both kinds of summary share, so one Preview serves vorls and groups.
   */
  chat: { last: LastWords | null; thinking: boolean };
  /**
   * Text and not nodes, because plainText has to work on it.
   */
  children: string;
}

/** The last words, until the answer to them is being typed. */
function Preview({ chat: { last, thinking }, children }: PreviewProps) {
  // Set only while an answer is in the making and the owner spoke last. It may be null, but the
  // hook below still has to be called on every render.
  const asked = thinking && last?.role === 'owner' ? { createdAt: last.at } : null;
  const phase = useDeliveryPhase(asked);
  // After the owner's words, "typing…" waits for the typing phase, and until then those words stay
  // in view. If somebody else spoke last, as when a vorl goes on after its first message, thinking
  // alone is enough.
  const isTyping = thinking && (!asked || phase === 'typing');
  if (isTyping) return <span className="chat-typing">typing…</span>;
  // What a vorl asks leave for is meant letter for letter.
  return last?.role === 'vorl' && last.kind !== 'approval' ? plainText(children) : children;
}

interface RowProps {
  href: string;
  isOpen: boolean;
  /** The row's own accent. */
  color?: string;
  picture: ReactNode;
  name: string;
  /**
   * Null for a chat without messages: the time element then stays, empty and without a dateTime.
   */
  last: LastWords | null;
  unread: number;
  preview: ReactNode;
  children?: ReactNode;
}

/**
 * At 0 unread the data attribute becomes undefined and is left out; React would write false as the
 * text "false", which a bare attribute selector still matches. The badge shows 99 as it is and 100
 * as "99+", while its label keeps the exact number for screen readers.
 */
function Row({ href, isOpen, color, picture, name, last, unread, preview, children }: RowProps) {
  return (
    <a
      className="chat-row"
      href={href}
      aria-current={isOpen ? 'page' : undefined}
      data-unread={unread > 0 || undefined}
      style={color ? accentStyle(color) : undefined}
    >
      {picture}
      <span className="chat-row-name">{name}</span>
      <time dateTime={last?.at}>{last && listTime(last.at)}</time>
      <span className="chat-row-last">
        <span className="chat-row-preview">{preview}</span>
        {children}
        {unread > 0 && (
          <span className="badge" role="img" aria-label={`${unread} unread`}>
            {unread > 99 ? '99+' : unread}
          </span>
        )}
      </span>
    </a>
  );
}
