import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Store } from '../core/foundation/storage/store.ts';

const WRITER = join(import.meta.dirname, 'fixtures/restless-writer.ts');

test('a process that is killed while it writes loses nothing that it had stored', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-'));
  const path = join(folder, 'kelvo.db');
  const stored: string[] = [];

  const moments: ((count: number) => boolean)[] = [
    () => existsSync(path),
    () => existsSync(`${path}-wal`),
    ...[1, 2, 10, 50, 150, 400].map((enough) => (count: number) => count >= enough),
  ];
  for (const hasCome of moments) {
    stored.push(...(await writeUntilKilled(path, hasCome)));

    const store = new Store(path);
    const found = store.listMessages('vorl_1', { limit: 10_000 }).map(({ id }) => id);
    expect(found).toEqual(expect.arrayContaining(stored));
    // The last one may have been stored without a chance to say so; then it is there whole.
    expect(store.getKv('newest')).toBe(found.at(-1) ?? null);
    expect(store.db.get('PRAGMA integrity_check')).toEqual({ integrity_check: 'ok' });
    store.db.run("INSERT INTO messages_fts (messages_fts, rank) VALUES ('integrity-check', 1)");
    store.close();
  }
  rmSync(folder, { recursive: true });
});

/** Lets a writer run until the moment has come, in the middle of whatever it does then; tells what it had stored. */
async function writeUntilKilled(path: string, hasCome: (count: number) => boolean): Promise<string[]> {
  const writer = spawn(process.execPath, [WRITER, path], { stdio: ['ignore', 'pipe', 'inherit'] });
  const ended = new Promise((resolve) => writer.on('close', resolve));
  let output = '';
  writer.stdout.on('data', (chunk) => {
    output += chunk;
  });
  const messages = () => output.split('\n').slice(0, -1);

  while (!hasCome(messages().length)) await pause(1);
  writer.kill('SIGKILL');
  await ended;
  return messages();
}
