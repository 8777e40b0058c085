/*
 * Reads event streams from the app as a browser would, to check which events arrive, the ping in
 * quiet times and the end of a stream that nobody reads. Both tests share one runtime, and each
 * opens its stream before it causes events, since a stream doesn't tell what happened earlier.
 */
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { createApp } from '../app.ts';

const { runtime, owner, vorl } = testRuntime();

/** Answers the next event each time it is called. */
async function follow(path: string): Promise<() => Promise<string | undefined>> {
  const { body } = await createApp(runtime).request(path);
  const reader = body?.pipeThrough(new TextDecoderStream() as ReadableWritablePair).getReader();
  return async () => (await reader?.read())?.value;
}

test("a vorl's stream tells what happens to that vorl, and that it is still there", async () => {
  // Has to come before the stream opens, or its ping would be set on the real clock.
  vi.useFakeTimers();
  const other = runtime.vorls.create(owner.id, {});
  const next = await follow(`/api/vorls/${vorl.id}/events`);
  runtime.vorls.update(other.id, { name: 'Mo' });
  runtime.owners.setVorlsTalk(true);
  runtime.vorls.update(vorl.id, { name: 'Pippa' });
  expect(await next()).toBe(`event: ready\ndata: {"vorlId":"${vorl.id}"}\n\n`);
  // The other vorl's update and the owner's setting came earlier but are skipped, so Pippa follows
  // ready directly.
  expect(await next()).toMatch(/^event: vorl\.updated\ndata: \{.*"name":"Pippa".*\}\n\n$/);
  vi.advanceTimersByTime(15_000);
  expect(await next()).toBe('event: ping\ndata: {}\n\n');
  vi.useRealTimers();
});

test('a page that reads nothing any more is let go', async () => {
  const next = await follow('/api/events');
  // More than the 10,000 unread events that a stream puts up with.
  for (let i = 0; i < 11_000; i += 1) runtime.bus.emit({ type: 'vorl.deleted', vorlId: 'v1' });
  await expect(async () => {
    // Reads until a read throws. A stream that merely ended would give undefined, stop the loop
    // and fail the test.
    while (await next());
  }).rejects.toThrow();
});
