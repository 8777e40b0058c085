/*
 * Puts the owner's actions around a message, and holds the reply bar and the toggle for a vorl's
 * thought. The shell keeps one piece of state, the rectangle at which the menu was asked for. A
 * click on the button, a double click or a long touch sets it, and the menu's `onClose` clears it.
 * The reactions are worked out once per render and feed the row below the message, the button and
 * the menu.
 */
import { type PointerEvent, type ReactNode, useContext, useRef, useState } from 'react';
import { isRecord } from '../../../core/foundation/text/json.ts';
import type { Thought } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../core/foundation/vocabulary/stored.ts';
import { chatPreview } from '../../client/messages/previews.ts';
import { type ReactionEntry, reactionList } from '../../client/messages/reactions.ts';
import { nonBlankText } from '../../client/messages/values.ts';
import { Icon } from '../../kit/icon.tsx';
import { IsNewest, useAnyChat } from '../chat.ts';
import { MessageMenu } from './message-menu.tsx';
import './message-shell.css';

/** Wraps a bubble or a card with what the owner can do to it: react, reply, copy. */
export function MessageShell({ message, children }: { message: Message; children: ReactNode }) {
  // The arrow keys lead to the others.
  const tabIndex = useContext(IsNewest) ? 0 : -1;
  /** Where the menu was asked for; null while it is closed. */
  const [menuAt, setMenuAt] = useState<DOMRect | null>(null);
  const isOpen = menuAt !== null;
  // The menu gets a box without width, 40 px high and centred on the touch. A finger at y 300
  // gives 280 to 320, so a menu above it ends at 274, clear of the fingertip. Devices without
  // vibration skip that call.
  const longPress = useLongPress((x, y) => {
    navigator.vibrate?.(8);
    setMenuAt(around(x, y));
  });
  const { group, nameOf, reply } = useAnyChat();
  const reactions = reactionList(message.data.reactions, group?.labels ?? [], nameOf);
  // The owner's own emoji stands in for the smile on the button and marks the pressed one in the
  // menu.
  const own = reactions.find(({ by }) => by === 'owner')?.emoji ?? null;

  // The touch handlers lie on the outer element, so a press on the content counts as well. The
  // browser's context menu is held back only while this menu is open, since a long touch can raise
  // both.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons beside it do the same by keyboard
    <div
      className="message-shell"
      {...longPress}
      onDoubleClick={({ clientX, clientY }) => setMenuAt(around(clientX, clientY))}
      onContextMenu={(event) => isOpen && event.preventDefault()}
    >
      <div className="message-body">
        {children}
        <ReactionsRow reactions={reactions} />
      </div>
      <div className="message-tools">
        <button
          type="button"
          tabIndex={tabIndex}
          className="icon-button"
          aria-label="React"
          aria-pressed={own !== null}
          aria-expanded={isOpen}
          onClick={({ currentTarget }) => setMenuAt(isOpen ? null : currentTarget.getBoundingClientRect())}
        >
          {own ?? <Icon name="smile" size={18} />}
        </button>
        <button
          type="button"
          tabIndex={tabIndex}
          className="icon-button"
          aria-label="Reply"
          onClick={() => reply(message)}
        >
          <Icon name="reply" size={18} />
        </button>
      </div>
      {menuAt && <MessageMenu message={message} chosen={own} at={menuAt} onClose={() => setMenuAt(null)} />}
    </div>
  );
}

/** What a finger hides. */
const around = (x: number, y: number) => new DOMRect(x, y - 20, 0, 40);

const LONG_PRESS_MS = 450;
const STEADY_PX = 10;

/** A finger that rests on something. */
function useLongPress(onLongPress: (x: number, y: number) => void) {
  // A ref, since a press that starts, moves or ends has nothing to draw and shouldn't cause a
  // render.
  const press = useRef<{ timer: number; x: number; y: number }>(null);
  // Can be called at any time: clearing an undefined timer does nothing.
  const end = () => {
    clearTimeout(press.current?.timer);
    press.current = null;
  };
  return {
    onPointerDown({ pointerType, clientX: x, clientY: y }: PointerEvent) {
      // A second finger drops the first one's timer, so at most one press is waiting.
      end();
      // Mouse and pen start no timer. The timer passes on the coordinates of the first contact, so
      // the menu opens there even if the finger drifted a little.
      if (pointerType === 'touch')
        press.current = { timer: window.setTimeout(onLongPress, LONG_PRESS_MS, x, y), x, y };
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      // A drift of 6 px across and 8 down is exactly 10 and still counts as steady; 8 and 8 is
      // about 11.3 and ends the press, as scrolling does.
      if (press.current && Math.hypot(clientX - press.current.x, clientY - press.current.y) > STEADY_PX)
        end();
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}

function ReactionsRow({ reactions }: { reactions: ReactionEntry[] }) {
  if (reactions.length === 0) return null;
  return (
    <p className="reactions">
      {reactions.map(({ by, who, emoji }) => {
        const words = `${who} reacted ${emoji}`;
        // `by` can serve as the key because the list holds one entry for each person who reacted.
        return (
          <span key={by} role="img" aria-label={words} title={words}>
            {emoji}
          </span>
        );
      })}
    </p>
  );
}

/** Stands above the composer while the owner answers one message. */
export function ReplyBar({ message, onCancel }: { message: Message; onCancel(): void }) {
  const { nameOf } = useAnyChat();
  return (
    <div className="reply-bar">
      <Icon name="reply" size={18} />
      <p>
        <strong>Replying to {message.role === 'vorl' ? nameOf(message.authorId) : 'yourself'}</strong>
        <span>{chatPreview(message)}</span>
      </p>
      <button type="button" className="icon-button" aria-label="Cancel reply" onClick={onCancel}>
        <Icon name="x" size={18} />
      </button>
    </div>
  );
}

/** What a vorl thought before it answered, for those who want to know. */
export function ThoughtToggle({ thought }: { thought: unknown }) {
  const [isOpen, setIsOpen] = useState(false);
  // The thought comes from stored data of unknown form. Anything but a record is read as an empty
  // one, and without text nothing is shown.
  const { text: told, ms }: Stored<Thought> = isRecord(thought) ? thought : {};
  const text = nonBlankText(told);
  if (!text) return null;
  return (
    <div className="thought">
      <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        Thought for {thinkingTime(Number(ms) || 0)}
        <Icon name="chevron" size={14} />
      </button>
      {isOpen && <p>{text}</p>}
    </div>
  );
}

function thinkingTime(ms: number): string {
  // Never less than a second: 400 ms, or a missing time read as 0, gives "1 s". Rounding comes
  // before the comparison, so 59,600 ms becomes 60 seconds and reads "1 min"; 90 seconds reads "2
  // min".
  const seconds = Math.max(1, Math.round(ms / 1000));
  return seconds < 60 ? `${seconds} s` : `${Math.round(seconds / 60)} min`;
}
