import type { Database, Row } from './database.ts';
import { textHash } from './text.ts';

// A chat's messages lie side by side: their row numbers share a block and count down in it. The full-text index
// is ordered by row number, so it gives one chat's matches, newest first, without passing those of all others.
// Chats whose ids fall on the same block only make each other a little slower.

const BLOCK_SIZE = 2 ** 32;
const BLOCKS = 2 ** 20;

/** Holds the messages of databases that were filled before chats had blocks. */
const SHARED_BLOCK = 0;

/** How far back a word is followed. Rare words are found wherever they are, common ones in recent messages. */
const MOST_MATCHES = 200;

/** The row number for the next message of the chat. Whoever writes `messages` by its own SQL must use it. */
export function nextMessageRow(db: Database, chat: string): number {
  const block = blockOf(chat);
  const newest = db.get<{ row: number | null }>(
    'SELECT min(rowid) AS row FROM messages WHERE rowid BETWEEN ? AND ?',
    ...rowsOf(block),
  );
  return (newest?.row ?? (block + 1) * BLOCK_SIZE) - 1;
}

/** The rows of the chat's messages that match a full-text query, those that match best first. */
export function searchChat(db: Database, chat: string, query: string, n: number): Row[] {
  const scores = new Map<number, number>();
  for (const term of alternatives(query)) {
    const matches = [blockOf(chat), SHARED_BLOCK].flatMap((block) => matchesIn(db, block, chat, term));
    const weight = 1 + Math.log(MOST_MATCHES / matches.length);
    for (const { row } of matches) scores.set(row, (scores.get(row) ?? 0) + weight);
  }
  return [...scores]
    .sort(([rowA, scoreA], [rowB, scoreB]) => scoreB - scoreA || rowA - rowB)
    .slice(0, n)
    .flatMap(([row]) => db.all<Row>('SELECT * FROM messages WHERE rowid = ?', row));
}

function matchesIn(db: Database, block: number, chat: string, term: string): { row: number }[] {
  return db.all(
    `SELECT messages.rowid AS row
     FROM messages_fts CROSS JOIN messages ON messages.rowid = messages_fts.rowid
     WHERE messages_fts MATCH ? AND messages_fts.rowid BETWEEN ? AND ? AND messages.vorl_id = ?
     ORDER BY messages_fts.rowid LIMIT ?`,
    term,
    ...rowsOf(block),
    chat,
    MOST_MATCHES,
  );
}

/** The words of `a OR b OR c`, to be weighed one by one; any other query is taken whole. */
function alternatives(query: string): string[] {
  const words = query.trim().split(' OR ');
  return words.every((word) => /^("[^"\s]+"|\w+)\*?$/.test(word)) ? words : [query];
}

function blockOf(chat: string): number {
  return 1 + (textHash(chat) % BLOCKS);
}

function rowsOf(block: number): [first: number, last: number] {
  return [block * BLOCK_SIZE, (block + 1) * BLOCK_SIZE - 1];
}
