/*
 * Rings a webhook through raw sockets that close without reading a reply, then counts the tasks
 * that came of it. A body cut short must make no task and no logged failure.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import type { Task, Trigger, Vorl } from '../core/foundation/vocabulary/records.ts';
import { startServer } from './server.ts';

test('a webhook arrives though its sender doesn’t wait, and one who hangs up halfway is no fault of ours', async () => {
  await using kelvo = await startServer({ KELVO_MODEL_PROVIDER: 'demo' });
  const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  const work = { title: 'Doorbell', instructions: 'Say who is there.' };
  const { id, secret } = await kelvo.json<Trigger>('POST', `/api/vorls/${vorl.id}/triggers`, work);

  // The header promises 9 bytes. "ding" has 4, so that request breaks off halfway, while "ding
  // dong" has all 9. The socket is destroyed once the write is done, before any answer is read.
  async function sendAndHangUp(body: string): Promise<void> {
    const socket = connect(Number(new URL(kelvo.url).port), '127.0.0.1');
    const head = `POST /hooks/${id}?secret=${secret} HTTP/1.1\r\nHost: localhost\r\nContent-Length: 9`;
    socket.write(`${head}\r\n\r\n${body}`, () => socket.destroy());
    await once(socket, 'close');
  }
  await sendAndHangUp('ding');
  for (let sent = 0; sent < 10; sent++) await sendAndHangUp('ding dong');

  const rung = async () =>
    (await kelvo.json<Task[]>('GET', `/api/vorls/${vorl.id}/tasks`)).filter(
      ({ origin }) => origin === 'trigger',
    );
  // Eleven requests went out and ten were whole, so exactly ten tasks may come of them.
  await expect.poll(rung, { timeout: 10_000 }).toHaveLength(10);
  // Stopping first lets late log lines arrive before the log is searched.
  await kelvo.stop();
  expect(kelvo.printed).not.toContain('request failed');
});
