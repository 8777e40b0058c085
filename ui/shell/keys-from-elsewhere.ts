const PAUSE_MS = 1000;
/** Of a window that nobody overlooks, in pixels */
const SMALLEST = 300;

/**
 * Another site can lead here while somebody types on its page, and the rest of that is no message to a vorl. This may be a tiny
 * window in a corner then: no key counts until a click shows that they have seen it, or in a larger one Tab, for who uses no mouse.
 * Where nobody can tell who led here, as at home over http or with “Back”, a moment without any key is enough.
 */
export function ignoreKeysFromElsewhere(): void {
  const [opened] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  let isUnseen = opened?.serverTiming?.some(({ name }) => name === 'elsewhere') === true;
  let until = 0;
  const hold = () => {
    until = performance.now() + PAUSE_MS;
  };
  if (opened?.type === 'back_forward' || !window.isSecureContext) hold();
  window.addEventListener('pageshow', ({ persisted }) => persisted && hold());
  const see = () => {
    isUnseen = false;
    until = 0;
  };
  window.addEventListener('pointerdown', see, true);
  const ignore = (event: KeyboardEvent) => {
    if (event.key === 'Tab' && Math.min(innerWidth, innerHeight) >= SMALLEST) isUnseen = false;
    if (!isUnseen && performance.now() > until) return;
    hold();
    event.preventDefault();
    event.stopImmediatePropagation();
    // So that a field doesn't look as if it took them.
    if (isUnseen) (document.activeElement as HTMLElement | null)?.blur();
  };
  window.addEventListener('keydown', ignore, true);
}
