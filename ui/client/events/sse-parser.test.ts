/*
 * Cuts one text at each position and expects the same events from both halves.
 */
import { expect, test } from 'vitest';
import { SseParser } from './sse-parser.ts';

test('events are the same wherever their text is cut', () => {
  // The leading comment and the unterminated last block yield no event; one cut falls inside each
  // `\r\n`.
  const text = ': hello\n\nevent: frame\r\ndata: a: b\r\ndata:c\r\n\r\nevent: end\n\ndata: unfinished';
  for (let cut = 0; cut <= text.length; cut++) {
    const parser = new SseParser();
    expect([...parser.push(text.slice(0, cut)), ...parser.push(text.slice(cut))]).toEqual([
      { event: 'frame', data: 'a: b\nc' },
      { event: 'end', data: '' },
    ]);
  }
});
