// Which vorl is under the mouse or has the focus. Only the figures that it concerns are drawn again.

import { type PointerEvent, useSyncExternalStore } from 'react';

export type HoverStore = ReturnType<typeof createHoverStore>;

export function createHoverStore() {
  const listeners = new Set<() => void>();
  let hot: string | null = null;
  return {
    get: () => hot,
    set(id: string | null) {
      hot = id;
      for (const listener of listeners) listener();
    },
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

export const useIsHot = (store: HoverStore, id: string): boolean =>
  useSyncExternalStore(store.subscribe, () => store.get() === id);

export const hoverHandlers = (store: HoverStore, id: string) => ({
  onPointerEnter: ({ pointerType }: PointerEvent) => pointerType === 'mouse' && store.set(id),
  onPointerLeave: () => store.set(null),
  onFocus: () => store.set(id),
  onBlur: () => store.set(null),
});
