import { useLayoutEffect } from 'react';

/** Until the owner has seen what lies under their finger now. */
const NOTICE_MS = 500;

/** What comes in moves the cards: a press that was meant for something else answers none of them. */
export function useUnhurriedChoices(newest: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what is new
  useLayoutEffect(() => {
    for (const choices of document.querySelectorAll('.card-choices, .chips'))
      choices.animate({ pointerEvents: ['none', 'none'] }, NOTICE_MS);
  }, [newest]);
}
