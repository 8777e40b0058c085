// What the keyboard does in a chat.

import { type KeyboardEvent, type RefObject, useEffect } from 'react';
import { glide } from './glide.ts';

/** The arrow keys go from the buttons of one message to those of the next, of which only the newest are a Tab stop. */
export function moveBetweenMessages(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  const tools = (event.target as HTMLElement).closest('.message-tools');
  if (!step || !tools) return;
  event.preventDefault();
  const all = [...event.currentTarget.querySelectorAll('.message-tools')];
  all[all.indexOf(tools) + step]?.querySelector('button')?.focus();
}

/** Letters go to the text field from anywhere in the chat, and from the field its pages can be turned. */
export function writeOrTurnPages(
  event: KeyboardEvent<HTMLElement>,
  { field, list }: { field: HTMLElement | null; list: HTMLElement | null },
): void {
  const isInField = event.target === field;
  // A dialog that a card opened belongs to the chat for React, but stands outside of it.
  const isHere = event.currentTarget.contains(event.target as Node);
  if (isLetter(event) && isHere && !(event.target as HTMLElement).closest('input, textarea, select'))
    field?.focus();

  const pages = { PageUp: -0.9, PageDown: 0.9 }[event.key];
  if (!pages || !isInField || !list) return;
  event.preventDefault();
  glide(list, () => list.scrollBy(0, pages * list.clientHeight));
}

/** Letters also go there when nothing has the focus, as after an answered card has taken its buttons away. */
export function useLettersFromNowhere(field: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const onKey = (event: globalThis.KeyboardEvent) => {
      if (event.target === document.body && isLetter(event)) field.current?.focus();
    };
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, [field]);
}

const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent | globalThis.KeyboardEvent): boolean =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;
