import { useEffect, useEffectEvent } from 'react';

/** Whether this key press belongs to a word still being composed. Safari ends one with keyCode 229 alone. */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229;

/** For fields that hold an address, a name to sign in with or a command: the keyboard must not improve them. */
export const AS_TYPED = { autoComplete: 'off', autoCapitalize: 'off', autoCorrect: 'off', spellCheck: false };

/** Acts on Escape, wherever the focus is. Giving up a half-composed word doesn't count. */
export function useEscape(act: () => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key === 'Escape' && !isComposing(event)) act();
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
