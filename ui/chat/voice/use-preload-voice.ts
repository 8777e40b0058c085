import { useEffect } from 'react';

/** By then the page has long been drawn. */
const PRELOAD_AFTER_MS = 6000;

/** Downloads the voice before the first call. Nothing of it stays in memory until then. */
export function usePreloadVoice(): void {
  useEffect(() => {
    const timer = setTimeout(() => {
      // It only saves time: a call loads what is missing, and says what went wrong.
      import('./engine/engines.ts').then(({ preloadVoice }) => preloadVoice()).catch(() => undefined);
    }, PRELOAD_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
}
