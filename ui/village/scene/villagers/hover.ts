// Which vorl is under the mouse or has the focus. Only the figures that it concerns are drawn again.

import { type PointerEvent, useSyncExternalStore } from 'react';
import { createSharedStore, type SharedStore } from '../../../client/stores/shared-store.ts';

export type HoverStore = SharedStore<string | null>;

export const createHoverStore = (): HoverStore => createSharedStore();

export const useIsHot = (store: HoverStore, id: string): boolean =>
  useSyncExternalStore(store.subscribe, () => store.get() === id);

export const hoverHandlers = (store: HoverStore, id: string) => ({
  onPointerEnter: ({ pointerType }: PointerEvent) => pointerType === 'mouse' && store.set(id),
  onPointerLeave: () => store.set(null),
  onFocus: () => store.set(id),
  onBlur: () => store.set(null),
});
