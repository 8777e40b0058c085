import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync, watch } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';
import { openStore } from '../core/foundation/storage/store.ts';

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

    const store = openStore(path);
    const found = store.findMessages('vorl_1', {}).map(({ id }) => id);
    const kept = new Set(found);
    expect(stored.filter((id) => !kept.has(id))).toEqual([]);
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
  const stored: string[] = [];
  const look = () => hasCome(stored.length) && writer.kill('SIGKILL');
  createInterface(writer.stdout).on('line', (id) => {
    stored.push(id);
    look();
  });
  const files = watch(dirname(path), look);
  look();

  const [, signal] = await once(writer, 'close');
  files.close();
  expect(signal).toBe('SIGKILL');
  return stored;
}
