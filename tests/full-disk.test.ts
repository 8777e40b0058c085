// A real Kelvo on a small disk of its own, which another program fills up.

import { spawnSync } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import type { Message, Task, Vorl } from '../core/foundation/vocabulary/records.ts';
import { startServer } from './server.ts';
import { startStandInBrain } from './stand-ins/brain.ts';

const DISK_BYTES = 16_000_000;
/**
 * Changes into the folder again after mounting, because the shell would otherwise still stand in
 * the one underneath. With exec the program takes the shell's place and keeps its process id.
 */
const mount = `mount -t tmpfs -o size=${DISK_BYTES} kelvo "$PWD" && cd "$PWD" && exec "$@"`;
/**
 * The last 'sh' becomes $0, so that whatever is appended arrives whole as "$@".
 */
const SMALL_DISK = ['--map-root-user', '--mount', 'sh', '-c', mount, 'sh'];
/**
 * Tries the mount with a command that does nothing. Where unshare is absent or not allowed the
 * status isn't 0, and the test is skipped.
 */
const canMount = spawnSync('unshare', [...SMALL_DISK, 'true'], { cwd: tmpdir() }).status === 0;

test.runIf(canMount)('a full disk is named, and with room everything goes on by itself, once', async () => {
  await using brain = await startStandInBrain();
  await using kelvo = await startServer(brain.env, ['unshare', ...SMALL_DISK]);
  const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  const path = `/api/vorls/${vorl.id}`;
  const events = await kelvo.events();
  const trigger = await kelvo.json<{ id: string; secret: string }>('POST', `${path}/triggers`, {
    title: 'Doorbell',
    instructions: 'See who is there',
  });

  const project = brain.holds();
  await fetch(`${kelvo.url}/hooks/${trigger.id}?secret=${trigger.secret}`, { method: 'POST', body: 'ring' });
  await project.asked;
  // Set only after the project has taken the first hold, so this one goes to the chat.
  const reply = brain.holds();
  await kelvo.json('POST', `${path}/messages`, { text: 'Are you there?' });
  await reply.asked;

  // The disk is mounted in the server's own namespace; its entry in /proc is the way in from here.
  const filler = `/proc/${kelvo.pid}/cwd/filler`;
  // As large as the whole disk, which already holds the database, so it can't fit: the write fails
  // after taking the room that was left.
  expect(() => writeFileSync(filler, new Uint8Array(DISK_BYTES))).toThrow('ENOSPC');
  reply.release('This is lost.');
  await expect(kelvo.json('POST', `${path}/messages`, { text: 'Hello?' })).rejects.toThrow(
    /507.*disk is full/,
  );
  await events.until((event) => event.type === 'message.created' && /disk is full/.test(event.message.text));
  expect(await kelvo.json('GET', '/api/health')).toMatchObject({ ok: true });

  // Set before the filler goes, since the server may try again as soon as there is room.
  brain.answers(({ words }) => (words.includes('Are you there?') ? 'Here I am.' : undefined));
  rmSync(filler);
  const statuses = async () => (await kelvo.json<Task[]>('GET', `${path}/tasks`)).map(({ status }) => status);
  await expect.poll(statuses).toEqual(['completed']);
  const chat = await kelvo.json<Message[]>('GET', `${path}/messages`);
  // Neither the lost reply nor the refused 'Hello?' is there, and nothing appears twice.
  expect(chat.map(({ kind, text }) => (kind === 'text' ? text : kind))).toEqual([
    'task',
    'Are you there?',
    'Here I am.',
    'result',
  ]);
});
