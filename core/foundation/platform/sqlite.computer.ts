import { accessSync, constants, mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Connection } from '../database.ts';

/** Opens the database file at `path`, making its folder; `:memory:` opens an empty database that no file holds. */
export function openConnection(path: string): Connection {
  if (path !== ':memory:') {
    const folder = dirname(path);
    mkdirSync(folder, { recursive: true });
    accessSync(folder, constants.W_OK);
  }
  return new DatabaseSync(path);
}
