// The page's own ways back and the browser's agree: each step in the browser's history remembers where it came from.

import type { ComponentProps, MouseEvent } from 'react';

const remember = (from?: string) => {
  if (!window.history.state) window.history.replaceState({ from }, '');
};
remember();
window.addEventListener('hashchange', ({ oldURL }) => remember(new URL(oldURL).hash));

const cameFrom = (): string | undefined => window.history.state?.from;

/** Goes to another address without a step in the history. */
export function replaceAddress(hash: string): void {
  window.history.replaceState(window.history.state, '', hash);
  window.dispatchEvent(new HashChangeEvent('hashchange', { oldURL: window.location.href }));
}

/** Leaves for where the owner came from, or for this address when the page was opened here. */
export function goBackOr(hash: string): void {
  if (cameFrom() === undefined) replaceAddress(hash);
  else window.history.back();
}

/** A link to what lies above. Who came from there goes back, so that the browser's button won't lead here again. */
export function BackLink({ href, ...attributes }: ComponentProps<'a'>) {
  return <a href={href} {...attributes} onClick={goBackIfThere} />;
}

function goBackIfThere(event: MouseEvent<HTMLAnchorElement>): void {
  const opensElsewhere = event.ctrlKey || event.metaKey || event.shiftKey;
  if (opensElsewhere || cameFrom() !== event.currentTarget.hash) return;
  event.preventDefault();
  window.history.back();
}
