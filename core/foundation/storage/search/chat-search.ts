import { textHash } from '../../text/text.ts';
import type { Database, Row } from '../database.ts';

// A chat's messages lie side by side: their row numbers share a block and count down in it. The full-text index
// is ordered by row number, so it gives one chat's matches, newest first, without passing those of all others.

const BLOCK_SIZE = 2 ** 24;
const BLOCKS = 2 ** 28;

/** How many messages a word is followed back. Rare words are found wherever they are, common ones in recent messages. */
const MOST_MATCHES = 200;

/** The row number for the next message of the chat. Whoever writes to `messages` by its own SQL must use it. */
export function nextMessageRow(db: Database, chat: string): number {
  const [first, last] = rowsOf(chat);
  const newest = db.get<{ row: number | null }>(
    'SELECT min(rowid) AS row FROM messages WHERE rowid BETWEEN ? AND ?',
    first,
    last,
  );
  return (newest?.row ?? last + 1) - 1;
}

/** Puts messages into their chat's block that were stored before there were blocks. */
export function gatherChats(db: Database): void {
  const scattered = db.all<{ row: number; chat: string }>(
    'SELECT rowid AS row, vorl_id AS chat FROM messages WHERE rowid < ? ORDER BY created_at, id',
    BLOCK_SIZE,
  );
  if (scattered.length === 0) return;

  db.transaction(() => {
    // Nothing that the owner's other devices need to hear of.
    db.run("UPDATE sync_state SET value = '1' WHERE key = 'applying'");
    for (const { row, chat } of scattered) {
      // Setting the text, too, has the full-text index follow.
      db.run('UPDATE messages SET rowid = ?, text = text WHERE rowid = ?', nextMessageRow(db, chat), row);
    }
    db.run("UPDATE sync_state SET value = '0' WHERE key = 'applying'");
  });
}

/** The rows of the chat's newest messages, those that came in last first; only what came after `row`. */
export function newestRows(db: Database, chat: string, row: number | null, n: number): Row[] {
  const [first, last] = rowsOf(chat);
  const end = row === null ? last : Math.min(row - 1, last);
  // The plus keeps SQLite on the row numbers: by its index of chats it would sort the whole chat.
  return db.all(
    'SELECT * FROM messages WHERE rowid BETWEEN ? AND ? AND +vorl_id = ? ORDER BY rowid LIMIT ?',
    first,
    end,
    chat,
    n,
  );
}

/** The rows of the chat's messages that match a full-text query, those that match best first. */
export function searchChat(db: Database, chat: string, query: string, n: number): Row[] {
  const scores = new Map<number, number>();
  for (const word of wordsOfQuery(query)) {
    const matches = newestMatches(db, chat, word);
    const weight = 1 + Math.log(MOST_MATCHES / matches.length);
    for (const { rowid } of matches) scores.set(rowid, (scores.get(rowid) ?? 0) + weight);
  }
  const best = [...scores]
    .sort(([rowA, scoreA], [rowB, scoreB]) => scoreB - scoreA || rowA - rowB)
    .slice(0, n)
    .map(([row]) => row);
  return db.all(
    `SELECT messages.* FROM json_each(?) AS best CROSS JOIN messages ON messages.rowid = best.value
     WHERE vorl_id = ? ORDER BY best.key`,
    JSON.stringify(best),
    chat,
  );
}

function newestMatches(db: Database, chat: string, word: string): { rowid: number }[] {
  return db.all(
    'SELECT rowid FROM messages_fts WHERE messages_fts MATCH ? AND rowid BETWEEN ? AND ? ORDER BY rowid LIMIT ?',
    word,
    ...rowsOf(chat),
    MOST_MATCHES,
  );
}

/** The words of `"a" OR "b" OR c`, to be weighed one by one; any other query counts as one word. */
export function wordsOfQuery(query: string): string[] {
  const words = query.trim().split(' OR ');
  return words.every((word) => /^("[^"\s]+"|\w+)\*?$/.test(word)) ? words : [query];
}

/** The first and last row number of the chat's block. Should two chats fall on one, a search still keeps them apart. */
function rowsOf(chat: string): [first: number, last: number] {
  const first = (1 + (textHash(chat) % BLOCKS)) * BLOCK_SIZE;
  return [first, first + BLOCK_SIZE - 1];
}
