import type { Database, Row } from '../database.ts';
import { wordsOfQuery } from './chat-search.ts';

/** A word that stands in so many notes says little about any of them. */
const COMMON_FROM = 100;

/**
 * The rows of the vorl's notes that match a full-text query, best first. Ranking takes its time for every match, so
 * notes that have only common words to show are left out when enough others have a rarer one.
 */
export function searchNoteRows(db: Database, vorlId: string, query: string, n: number): Row[] {
  const best = (match: string) =>
    db.all(
      `SELECT notes.* FROM (
         SELECT note_id, bm25(notes_fts) AS score FROM notes_fts
         WHERE notes_fts MATCH ? AND vorl_id = ? ORDER BY score LIMIT ?
       ) AS best CROSS JOIN notes ON notes.id = best.note_id ORDER BY best.score`,
      match,
      vorlId,
      n,
    );
  const words = wordsOfQuery(query);
  const rare = words.filter((word) => !isCommon(db, word));
  if (rare.length === 0 || rare.length === words.length) return best(query);
  const telling = best(`(${rare.join(' OR ')}) AND (${query})`);
  return telling.length === n ? telling : best(query);
}

function isCommon(db: Database, word: string): boolean {
  const sql = 'SELECT 1 FROM notes_fts WHERE notes_fts MATCH ? LIMIT 1 OFFSET ?';
  return db.get(sql, word, COMMON_FROM - 1) !== undefined;
}
