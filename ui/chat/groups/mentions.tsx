/*
 * Cuts a text at its mention spans and puts it together again with each mention in bold.
 */
import type { ReactNode } from 'react';
import { type GroupLabel, mentionSpans } from '../../../core/foundation/vocabulary/group-names.ts';
import { inOrder } from '../../markdown/in-order.tsx';
import './mentions.css';

/** Sets off the names of those that a text speaks to. */
export function markMentions(text: string, labels: GroupLabel[]): ReactNode {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const span of mentionSpans(text, labels)) {
    pieces.push(text.slice(end, span.start), <b className="mention">{text.slice(span.start, span.end)}</b>);
    end = span.end;
  }
  // No span has moved the end, so the text goes back as the plain string it was.
  if (end === 0) return text;
  return inOrder([...pieces, text.slice(end)], (piece) => piece);
}
