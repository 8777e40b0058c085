/*
 * Watches a marker in the message list and asks for earlier messages once it comes within 2000
 * pixels of the visible part. A failure swaps the spinner for a button, and pressing that starts
 * the watching again.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Spinner } from '../../kit/states/loading.tsx';

/** Loads the page before the first message when the owner comes near it. */
export function EarlierMessages({ load }: { load(): Promise<void> | undefined }) {
  const place = useRef<HTMLDivElement>(null);
  const [hasFailed, setHasFailed] = useState(false);

  const start = useEffectEvent(() => {
    setHasFailed(false);
    // The load may return nothing instead of a promise, and then there is no failure to catch.
    load()?.catch(() => setHasFailed(true));
  });
  useEffect(() => {
    if (!place.current || hasFailed) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        // Stopped before loading, so that further scrolling can't ask for the same page twice.
        observer.disconnect();
        start();
      },
      { root: place.current.closest('.message-list'), rootMargin: '2000px 0px' },
    );
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [hasFailed]);

  return (
    <div ref={place} className="earlier-messages">
      {hasFailed ? (
        <button type="button" className="button is-small" onClick={() => setHasFailed(false)}>
          Earlier messages didn't load. Try again
        </button>
      ) : (
        <Spinner label="Loading earlier messages" />
      )}
    </div>
  );
}
