const PAUSE_MS = 1000;

/**
 * Another site can lead here while somebody types on its page: the rest of that is no message to a vorl. So then a key
 * counts only after a moment without any. Where the server can't tell who opened the page, as at home over http, it always does.
 */
export function ignoreKeysFromElsewhere(): void {
  let until = 0;
  const hold = () => {
    until = performance.now() + PAUSE_MS;
  };
  const [opened] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const isLed = opened?.serverTiming?.some(({ name }) => name === 'elsewhere');
  if (isLed || opened?.type === 'back_forward' || !window.isSecureContext) hold();
  window.addEventListener('pageshow', ({ persisted }) => persisted && hold());
  const ignore = (event: KeyboardEvent) => {
    if (performance.now() > until) return;
    hold();
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', ignore, true);
}
