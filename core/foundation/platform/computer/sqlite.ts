import { accessSync, closeSync, constants, existsSync, mkdirSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Connection } from '../../storage/connection.ts';
import { errorMessage } from '../../text/text.ts';

/** Opens the database file at `path`, making its folder; `:memory:` opens an empty database that no file holds. */
export function openConnection(path: string): Connection {
  if (path !== ':memory:') {
    prepareFolder(dirname(path));
    // A new file is for its owner's eyes only; the files that SQLite puts beside it follow its rights.
    if (!existsSync(path)) closeSync(openSync(path, 'a', 0o600));
  }
  return new DatabaseSync(path);
}

function prepareFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true });
    accessSync(folder, constants.W_OK);
  } catch (error) {
    throw new Error(`its folder can't be written (${errorMessage(error)})`, { cause: error });
  }
}
