// What the owner does in a streamed window, and how it reaches the page.

import type { Page } from 'playwright-core';
import { clamp } from '../../../foundation/vocabulary/clamp.ts';
import { LIVE_VIEWPORT, type LiveInputEvent } from '../../../foundation/vocabulary/live-view.ts';

const LONGEST_SCROLL = 2000;
const NAVIGATION = { timeout: 10_000, waitUntil: 'commit' } as const;

/** Asks at the last moment whether the page is still the one that the owner meant: pointing at it can change it. */
export async function applyInput(page: Page, event: LiveInputEvent, isMeant: () => boolean): Promise<void> {
  const { mouse, keyboard } = page;
  if (event.type === 'mouse' || event.type === 'wheel') await moveTo(page, event);
  if (!isMeant()) return;
  switch (event.type) {
    case 'mouse':
      if (event.action === 'move') return;
      return mouse[event.action]({ button: event.button ?? 'left', clickCount: event.clicks ?? 1 });
    case 'wheel':
      return mouse.wheel(scrollOf(event.dx), scrollOf(event.dy));
    case 'key': {
      const { key, ctrl, meta, alt, shift } = event;
      const held = [(ctrl || meta) && 'ControlOrMeta', alt && 'Alt', shift && 'Shift'].filter(Boolean);
      return keyboard.press([...held, key].join('+'));
    }
    case 'text':
      return event.paste ? keyboard.insertText(event.text) : keyboard.type(event.text);
    case 'nav':
      await page[GOING[event.action]](NAVIGATION);
  }
}

const GOING = { back: 'goBack', forward: 'goForward', reload: 'reload' } as const;

function moveTo(page: Page, { x, y }: { x: number; y: number }): Promise<void> {
  return page.mouse.move(clamp(x, 0, LIVE_VIEWPORT.width), clamp(y, 0, LIVE_VIEWPORT.height));
}

const scrollOf = (pixels: number) => clamp(pixels, -LONGEST_SCROLL, LONGEST_SCROLL);
