// What the keyboard does in a chat.

import { type KeyboardEvent, type RefObject, useEffect } from 'react';
import { glide } from '../list/glide.ts';

/** The arrow keys go from the buttons of one message to those of the next, of which only the newest are a Tab stop. */
export function moveBetweenMessages(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  const tools = (event.target as HTMLElement).closest('.message-tools');
  if (!step || !tools) return;
  event.preventDefault();
  const all = [...event.currentTarget.querySelectorAll('.message-tools')];
  all[all.indexOf(tools) + step]?.querySelector('button')?.focus();
}

/** From the text field, the pages of the chat can be turned. */
export function turnPages(
  event: KeyboardEvent<HTMLElement>,
  { field, list }: { field: HTMLElement | null; list: HTMLElement | null },
): void {
  const pages = { PageUp: -0.9, PageDown: 0.9 }[event.key];
  if (!pages || event.target !== field || !list) return;
  event.preventDefault();
  glide(list, () => list.scrollBy(0, pages * list.clientHeight));
}

/** Letters go to the text field from anywhere on the page but other fields and dialogs. */
export function useLetters(field: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const write = ({ target, key, ctrlKey, metaKey, altKey }: globalThis.KeyboardEvent) => {
      const isLetter = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;
      const isTaken = (target as Element).closest('input, textarea, select, [role="dialog"]');
      if (isLetter && !isTaken) field.current?.focus();
    };
    window.addEventListener('keydown', write);
    return () => window.removeEventListener('keydown', write);
  }, [field]);
}
