// What a streamed sign-in window and the page that shows it say to each other.

export const LIVE_VIEWPORT = { width: 800, height: 560 };

export const MAX_INPUT_EVENTS = 200;
export const MAX_INPUT_TEXT = 10_000;

export const NAMED_KEYS: ReadonlySet<string> = new Set([
  'Enter',
  'Tab',
  'Backspace',
  'Delete',
  'Escape',
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'Home',
  'End',
  'PageUp',
  'PageDown',
]);

export function sendableKey(key: string): boolean {
  return NAMED_KEYS.has(key) || [...key].length === 1;
}

export interface LiveFrame {
  seq: number;
  /** A JPEG picture in Base64. */
  data: string;
  width: number;
  height: number;
  url: string;
  /** Another number is another document, or the first picture of it. */
  document: number;
}

export type MouseButton = 'left' | 'middle' | 'right';

export type LiveInputEvent = (
  | {
      type: 'mouse';
      action: 'move' | 'down' | 'up';
      x: number;
      y: number;
      button?: MouseButton;
      clicks?: number;
    }
  | { type: 'wheel'; x: number; y: number; dx: number; dy: number }
  | { type: 'key'; key: string; ctrl?: boolean; alt?: boolean; shift?: boolean; meta?: boolean }
  | { type: 'text'; text: string; paste?: boolean }
  | { type: 'nav'; action: 'back' | 'forward' | 'reload' }
) & {
  /** The one that it was meant for, if no other may feel it. */
  document?: number;
};

export type WindowEnd = 'done' | 'closed' | 'timeout' | 'stopped';
