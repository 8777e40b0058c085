import { useEffect, useLayoutEffect } from 'react';

/** Until the owner has seen what lies under their finger now. */
const NOTICE_MS = 500;

/** The answers that can be pressed, wherever they stand. */
function holdChoices(): void {
  for (const choices of document.querySelectorAll('.card-choices, .chips')) {
    choices.animate({ pointerEvents: ['none', 'none'] }, NOTICE_MS);
  }
}

/**
 * What comes in moves the cards, and a page of a stranger's may have lain above them until its first click: a press that
 * was meant for something else answers none of them.
 */
export function useUnhurriedChoices(newest: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what is new
  useLayoutEffect(holdChoices, [newest]);
  useEffect(() => {
    const page = document.documentElement;
    page.addEventListener('pointerenter', holdForMouse);
    return () => page.removeEventListener('pointerenter', holdForMouse);
  }, []);
}

/** A finger enters the page with each touch. */
function holdForMouse({ pointerType }: PointerEvent): void {
  if (pointerType === 'mouse') holdChoices();
}
