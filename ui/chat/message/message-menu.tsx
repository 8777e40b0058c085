/*
 * Shows a small menu on one message for reacting, replying and copying, with the time it was sent.
 * It is measured and placed once it is in the page, then takes the focus where there is a fine
 * pointer. A choice closes it through `onClose` before the action runs; Escape, a press elsewhere
 * or focus moving out close it too. The parent holds the open state, so nothing here hides the
 * menu by itself.
 */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { copiedText } from '../../../core/foundation/text/markdown/shown-text.ts';
import { REACTIONS, type Reaction } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { api } from '../../client/requests/api.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { copyAndTell } from '../../kit/device/clipboard.ts';
import { hasFinePointer } from '../../kit/device/platform.ts';
import { Icon } from '../../kit/icon.tsx';
import { dayStamp } from '../../kit/words/times.ts';
import { useAnyChat } from '../chat.ts';
import './message-menu.css';

interface MessageMenuProps {
  message: Message;
  /** The owner's reaction so far. */
  chosen: string | null;
  /** The button or the finger that opened it. */
  at: DOMRect;
  onClose(): void;
}

export function MessageMenu({ message, chosen, at, onClose }: MessageMenuProps) {
  const { reply, today } = useAnyChat();
  const { day, time } = dayStamp(message.createdAt, today);
  const menu = useRef<HTMLFieldSetElement>(null);
  // A layout effect runs before the browser paints, so the menu isn't seen at an unplaced position
  // first. It needs the rendered size, which is why this can't be worked out during rendering.
  useLayoutEffect(() => place(menu.current as HTMLElement, at), [at]);
  useFocusInside(menu, onClose);

  const choosing = (act: () => void) => () => {
    onClose();
    act();
  };
  return (
    <fieldset
      ref={menu}
      className="message-menu"
      aria-label="React or reply"
      // Safari gives a pressed button no focus, and it would leave the menu.
      tabIndex={-1}
      onBlur={({ currentTarget, relatedTarget }) => {
        // `relatedTarget` is null when the focus goes to nothing, as when the window loses it. The
        // menu stays open then, and presses are left to the pointer listener.
        if (relatedTarget && !currentTarget.contains(relatedTarget)) onClose();
      }}
    >
      <div className="message-menu-reactions">
        {REACTIONS.map((emoji) => (
          <button
            key={emoji}
            type="button"
            aria-label={`React ${emoji}`}
            aria-pressed={emoji === chosen}
            onClick={choosing(() => react(message, emoji === chosen ? null : emoji))}
          >
            {emoji}
          </button>
        ))}
      </div>
      <button type="button" onClick={choosing(() => reply(message))}>
        <Icon name="reply" size={18} /> Reply
      </button>
      <button
        type="button"
        onClick={choosing(() =>
          copyAndTell(message.role === 'owner' ? message.text : copiedText(message.text)),
        )}
      >
        <Icon name="copy" size={18} /> Copy
      </button>
      <p>
        {day} {time}
      </p>
    </fieldset>
  );
}

async function react(message: Message, emoji: Reaction | null): Promise<void> {
  // Only a thumbs down on a vorl's message gets the spoken thanks. Taking it back sends null and
  // says nothing extra.
  const isCorrection = emoji === '👎' && message.role === 'vorl';
  await attempt(
    () => api.react(message.id, emoji),
    isCorrection ? "Got it. I'll learn from this." : undefined,
  );
}

const GAP = 6;

/** Above what opened it or, where the list leaves no room for that, below. */
function place(menu: HTMLElement, at: DOMRect): void {
  // Rectangles are measured against the viewport, while the style counts from the parent, so the
  // parent's corner is subtracted at the end.
  const message = (menu.parentElement as HTMLElement).getBoundingClientRect();
  const list = (menu.closest('.message-list') as HTMLElement).getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = menu;
  const above = at.top - GAP - height;
  // With the opener's top at 300, a height of 50 and the list's top at 100, the menu stands at
  // 244. With the opener's top at 120 it would stand at 64, above the list, so it goes below
  // instead, but no lower than 6 px off the list's bottom.
  const top = above >= list.top ? above : Math.min(at.bottom + GAP, list.bottom - GAP - height);
  // Centred on the opener, then kept inside the message. The left edge is clamped last, so a menu
  // wider than the message runs over on the right.
  const left = Math.min(at.left + (at.width - width) / 2, message.right - width);
  menu.style.top = `${top - message.top}px`;
  menu.style.left = `${Math.max(0, left - message.left)}px`;
}

/** Takes the focus and gives it back. Escape closes the menu, and so does a press outside of the message. */
function useFocusInside(menu: RefObject<HTMLElement | null>, onClose: () => void): void {
  // Read in the first render, before the effect below moves the focus; later renders keep that
  // first element.
  const [opener] = useState(() => document.activeElement);

  useLayoutEffect(() => {
    const opened = menu.current;
    // A finger needs no focus, and taking it from the field would close the keyboard.
    if (hasFinePointer()) opened?.querySelector('button')?.focus({ preventScroll: true });
    return () => {
      // Focus goes back only if it is still in the menu, so an action that has already moved it
      // elsewhere isn't undone.
      const hasFocus = opened?.contains(document.activeElement);
      if (hasFocus && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [menu, opener]);

  const onPress = useEffectEvent(({ target }: PointerEvent) => {
    // The parent is the whole message shell, including the button that toggles the menu. If a
    // press on that button closed it here, the click that follows would open it again.
    if (!menu.current?.parentElement?.contains(target as Node)) onClose();
  });
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // The composer has a use for it too.
    event.stopPropagation();
    onClose();
  });
  // The listeners are added once, and the effect events still see the latest `onClose`. Capturing
  // on the window lets Escape be stopped before it reaches the elements below; removal has to name
  // `capture` as well, or the listener would stay.
  useEffect(() => {
    window.addEventListener('pointerdown', onPress);
    window.addEventListener('keydown', onKey, { capture: true });
    return () => {
      window.removeEventListener('pointerdown', onPress);
      window.removeEventListener('keydown', onKey, { capture: true });
    };
  }, []);
}
