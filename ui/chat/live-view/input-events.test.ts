/*
 * Checks what a pressed key becomes: text, a named or shortcut key with its held modifiers, or
 * null when nothing is sent. Each case overrides only some fields of a key pressed without
 * modifiers.
 */
import { expect, test } from 'vitest';
import { keyToInputEvent } from './input-events.ts';

const PLAIN = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false, isComposing: false };

test.each([
  [
    { key: 'A', shiftKey: true },
    { type: 'text', text: 'A' },
  ],
  [
    { key: '@', ctrlKey: true, altKey: true },
    { type: 'text', text: '@' },
  ],
  [
    { key: 'A', metaKey: true },
    { type: 'key', key: 'a', meta: true },
  ],
  [
    { key: 'Tab', shiftKey: true },
    { type: 'key', key: 'Tab', shift: true },
  ],
  [{ key: 'v', ctrlKey: true }, null],
  [{ key: 'Dead' }, null],
  [{ key: 'Enter', isComposing: true }, null],
])('%o is sent as %o', (pressed, sent) => {
  expect(keyToInputEvent({ ...PLAIN, ...pressed })).toEqual(sent);
});
