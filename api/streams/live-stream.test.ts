/*
 * Reads a live stream by hand, with a set of viewers in place of a sign-in window. All thirty
 * frames are told before the first read, so the frame that arrives shows which news was kept.
 */
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import type { LiveNews } from '../../core/web/browser/sign-in/live-view.ts';
import { liveStream } from './live-stream.ts';

test('a slow reader gets the newest picture only, then the end', async () => {
  const viewers = new Set<(news: LiveNews) => void>();
  const subscribe = (viewer: (news: LiveNews) => void) => {
    viewers.add(viewer);
    return () => void viewers.delete(viewer);
  };
  const tell = (news: LiveNews) => [...viewers].map((viewer) => viewer(news));
  const { body } = await new Hono().get('/', (c) => liveStream(c, { subscribe })).request('/');
  const reader = body?.getReader();
  const next = async () => new TextDecoder().decode((await reader?.read())?.value);

  for (let seq = 1; seq <= 30; seq++)
    tell({ type: 'frame', frame: { seq, data: '', width: 1, height: 1, url: '', document: 1 } });
  expect(await next()).toMatch(/^event: ready/);
  expect(await next()).toContain('"seq":30');
  // This read begins before there is news, so the end has to reach a reader that already waits.
  // The empty set then proves that the end also unsubscribed.
  const last = next();
  tell({ type: 'end', reason: 'timeout' });
  expect(await last).toBe('event: end\ndata: {"reason":"timeout"}\n\n');
  expect(viewers.size).toBe(0);
});
