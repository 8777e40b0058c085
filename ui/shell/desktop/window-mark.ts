import { useLayoutEffect } from 'react';
import './window-mark.css';

/** Tells the styles that the page is one of the desktop's own small windows. */
export function useWindowMark(mark: 'data-pet' | 'data-quick'): void {
  useLayoutEffect(() => {
    document.documentElement.setAttribute(mark, '');
    return () => document.documentElement.removeAttribute(mark);
  }, [mark]);
}
