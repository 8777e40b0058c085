// What a vorl has learned about how its owner likes things done. A lesson is a note with a confidence.

import type { Clock } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Row } from '../../foundation/storage/database.ts';
import { noteFromRow, parseJsonOr } from '../../foundation/storage/row-mapping.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { looksSecret } from '../../foundation/text/sensitive-data.ts';
import type { Note } from '../../foundation/vocabulary/records.ts';
import { hasAddress, lessonText, oneLineCut } from './lesson-text.ts';
import { isForgotten, tombstoneLesson } from './lesson-tombstones.ts';
import { stemFtsQuery, stemSimilarity } from './text-search.ts';

/**
 * A lesson as callers see it. The refs behind it stay in the stored meta and are not handed out.
 */
export interface Lesson {
  id: string;
  text: string;
  confidence: 1 | 2 | 3;
  pinned: boolean;
  /** Where it was learned, in words. */
  from: string;
  createdAt: string;
  updatedAt: string;
}

/**
 * The faults that lie in the text itself. Both adding and editing can meet them, while the other
 * skip reasons arise only when adding.
 */
type Problem = 'invalid' | 'secret' | 'address';

/**
 * With "agreed", the lesson is the one that was already kept, in its old wording; the new wording
 * is not stored.
 */
export type LessonAddResult =
  | { status: 'added' | 'agreed'; lesson: Lesson }
  | { status: 'skipped'; reason: Problem | 'forgotten' | 'duplicate' | 'full' };

/** What a lesson has beside its note. */
interface LessonMeta {
  /**
   * The meta is stored as JSON in the note's row, so a change of shape here must still cope with
   * rows written earlier.
   */
  confidence: 1 | 2 | 3;
  pinned: boolean;
  from: string;
  /** The outcomes and signals behind it. */
  refs: string[];
}

interface KeptLesson {
  note: Note;
  meta: LessonMeta;
}

/**
 * Counted for each vorl, pinned lessons included.
 */
export const LESSON_CAP = 30;
export const CHAT_LESSONS_HEADING = "What you've learned about how they like things done:";
const MAX_REFS = 12;
const DEFAULT_FROM = 'from how things went';
/**
 * Also serves as the sign that a lesson was edited before, since `edit` looks for it at the end of
 * `from`. Changing the words would mark lessons edited earlier a second time.
 */
const EDITED_BY_YOU = ' · edited by you';

const PROBLEM_TEXTS: Record<Problem, string> = {
  secret: "That looks like a password, a card or an account number. It doesn't keep those in what it learns.",
  address: 'It keeps what it learns about how you like things done, not web or email addresses.',
  invalid: 'Say it in a sentence or two, about how you like things done.',
};

class LessonError extends RuntimeError {
  override readonly name = 'LessonError';
}

export class LessonService {
  readonly #store: Store;
  readonly #clock: Clock;
  /**
   * Asked anew at each check of a text, so it may return different strings over time.
   */
  readonly #secretsOf: (vorlId: string) => string[];

  constructor(store: Store, clock: Clock, secretsOf: (vorlId: string) => string[] = () => []) {
    this.#store = store;
    this.#clock = clock;
    this.#secretsOf = secretsOf;
  }

  list(vorlId: string): Lesson[] {
    return lessonsOf(this.#store, vorlId);
  }

  get(vorlId: string, lessonId: string): Lesson | null {
    const kept = this.#find(vorlId, lessonId);
    return kept && lessonFrom(kept);
  }

  /** A lesson that says nearly what another does makes that one surer instead. */
  add(vorlId: string, text: string, source: { from?: string; refs?: string[] } = {}): LessonAddResult {
    // The checks, the search and the stored note all use this cleaned text, so lengths and
    // likeness are judged on what would really be kept.
    const content = lessonText(text);
    const problem = this.#problemOf(vorlId, content);
    if (problem) return { status: 'skipped', reason: problem };
    // Comes before the search for similar notes, so a forgotten text cannot make a surviving
    // lesson surer either.
    if (isForgotten(this.#store, vorlId, content)) return { status: 'skipped', reason: 'forgotten' };

    const refs = source.refs ?? [];
    // The search covers notes of other kinds too and only proposes up to 20 candidates. The stem
    // similarity of at least 0.6 then decides what counts as saying the same.
    const similar = this.#store
      .searchNotes(vorlId, stemFtsQuery(content), 20)
      .filter((note) => stemSimilarity(note.content, content) >= 0.6);
    // A similar lesson is preferred over any other similar note, even one that ranks higher,
    // because only a lesson can be made surer.
    const known = similar.find(({ kind }) => kind === 'lesson');
    const agreed = known && this.agree(vorlId, known.id, refs);
    if (agreed) return { status: 'agreed', lesson: agreed };
    if (similar.length > 0) return { status: 'skipped', reason: 'duplicate' };

    const from = source.from?.trim() || DEFAULT_FROM;
    return this.#insert(vorlId, content, {
      confidence: 1,
      pinned: false,
      from,
      refs: refs.slice(0, MAX_REFS),
    });
  }

  /** Makes a lesson surer. */
  agree(vorlId: string, lessonId: string, refs: string[] = []): Lesson | null {
    const kept = this.#find(vorlId, lessonId);
    if (!kept) return null;
    const { note, meta } = kept;
    // Repeated refs count once, and the oldest fall off. With 12 refs kept and one new one, the
    // first of the 12 goes.
    const allRefs = [...new Set([...meta.refs, ...refs])].slice(-MAX_REFS);
    return this.#save(note, { ...meta, confidence: meta.confidence === 1 ? 2 : 3, refs: allRefs });
  }

  /** Makes a lesson less sure, and drops one that nothing speaks for any more. */
  contradict(vorlId: string, lessonId: string): Lesson | 'dropped' | null {
    const kept = this.#find(vorlId, lessonId);
    if (!kept) return null;
    const { note, meta } = kept;
    // Steps down 3, 2, 1, one for each contradiction. Only a lesson already at 1 goes further.
    if (meta.confidence > 1) return this.#save(note, { ...meta, confidence: meta.confidence === 3 ? 2 : 1 });
    // Returned without saving, so its update time stays as it was.
    if (meta.pinned) return lessonFrom(kept);
    this.#store.deleteNote(lessonId);
    return 'dropped';
  }

  edit(vorlId: string, lessonId: string, changes: { text?: string; pinned?: boolean }): Lesson {
    const kept = this.#find(vorlId, lessonId);
    if (!kept) throw new LessonError("That isn't something it learned.", 404);
    const { note, meta } = kept;

    // A change of the pin alone keeps the text untouched and unchecked, so pinning cannot fail
    // over wording that was accepted earlier.
    const content = changes.text === undefined ? note.content : lessonText(changes.text);
    const problem = changes.text === undefined ? null : this.#problemOf(vorlId, content);
    if (problem) throw new LessonError(PROBLEM_TEXTS[problem]);

    // Compared after cleaning, so retyping the same text with other spacing or a list mark need
    // not count as an edit.
    const edited = content !== note.content && !meta.from.endsWith(EDITED_BY_YOU);
    return this.#save(
      { ...note, content },
      {
        ...meta,
        from: edited ? meta.from + EDITED_BY_YOU : meta.from,
        pinned: changes.pinned ?? meta.pinned,
      },
    );
  }

  /** What the owner removes is never learned again. */
  remove(vorlId: string, lessonId: string): boolean {
    const kept = this.#find(vorlId, lessonId);
    if (!kept) return false;
    // Both steps succeed or neither does. Otherwise a lesson could vanish yet be learned again, or
    // be barred while it is still listed.
    this.#store.transaction(() => {
      tombstoneLesson(this.#store, this.#clock, vorlId, kept.note.content);
      this.#store.deleteNote(lessonId);
    });
    return true;
  }

  /** Starts over: what is cleared may be learned again. */
  clear(vorlId: string): number {
    // Takes pinned lessons too.
    const lessons = this.list(vorlId);
    this.#store.transaction(() => {
      for (const { id } of lessons) this.#store.deleteNote(id);
    });
    return lessons.length;
  }

  /**
   * Every change to a single lesson starts here. The vorl and the kind are part of the query, so
   * an id from another vorl, or of another kind of note, is simply not found.
   */
  #find(vorlId: string, lessonId: string): KeptLesson | null {
    const row = this.#store.db.get(
      "SELECT * FROM notes WHERE id = ? AND vorl_id = ? AND kind = 'lesson'",
      lessonId,
      vorlId,
    );
    return row ? keptFromRow(row) : null;
  }

  #problemOf(vorlId: string, text: string): Problem | null {
    // Between 12 and 240 characters and at least three words. "Be brief!!!!" has 12 characters but
    // two words, so it fails.
    if (text.length < 12 || text.length > 240 || text.split(' ').length < 3) return 'invalid';
    // Refuses wording that speaks of "the owner" as a third party, in any case of letters. The
    // article must stand directly before the word, so "the shop owner" passes.
    if (/\b(?:the|your|their|an?) owner\b/i.test(text)) return 'invalid';
    if (looksSecret(text, this.#secretsOf(vorlId))) return 'secret';
    return hasAddress(text) ? 'address' : null;
  }

  #insert(vorlId: string, content: string, meta: LessonMeta): LessonAddResult {
    const now = this.#clock.now().toISOString();
    const note: Note = {
      id: newId('note'),
      vorlId,
      kind: 'lesson',
      content,
      source: 'vorl',
      createdAt: now,
      updatedAt: now,
    };
    // The new lesson is inserted first and counted with the rest. If it has to go again, that
    // happens in the same transaction, so the list ends up as it was.
    return this.#store.transaction(() => {
      this.#store.insertNote(note);
      this.#writeMeta(note.id, meta);
      return this.#makeRoom(vorlId, note.id)
        ? { status: 'added', lesson: lessonFrom({ note, meta }) }
        : { status: 'skipped', reason: 'full' };
    });
  }

  /** Lets the weakest lesson go for a new one; when all others are pinned, the new one goes. */
  #makeRoom(vorlId: string, newLessonId: string): boolean {
    // The list runs from pinned and sure to unsure and old, so the last unpinned entry is the
    // least sure, and the oldest among equals. The new lesson is passed over, or it would often be
    // its own victim.
    const lessons = this.list(vorlId);
    if (lessons.length <= LESSON_CAP) return true;
    const weakest = lessons.findLast(({ id, pinned }) => !pinned && id !== newLessonId);
    this.#store.deleteNote(weakest?.id ?? newLessonId);
    // Goes on until the list is within the cap, which matters if it was over by more than one.
    // Each round deletes a lesson, so it ends.
    return weakest !== undefined && this.#makeRoom(vorlId, newLessonId);
  }

  /**
   * Agreeing, contradicting and editing all stamp a new update time, which moves the lesson ahead
   * of others with the same pin and confidence.
   */
  #save(note: Note, meta: LessonMeta): Lesson {
    const changed = { ...note, updatedAt: this.#clock.now().toISOString() };
    this.#store.transaction(() => {
      this.#store.updateNote(changed);
      this.#writeMeta(note.id, meta);
    });
    return lessonFrom({ note: changed, meta });
  }

  #writeMeta(lessonId: string, meta: LessonMeta): void {
    this.#store.db.run('UPDATE notes SET meta_json = ? WHERE id = ?', JSON.stringify(meta), lessonId);
  }
}

/** Pinned ones first, then the surest, then the latest. */
function lessonsOf(store: Store, vorlId: string): Lesson[] {
  // The query sorts by time and the array sort keeps that order for ties. A lesson with confidence
  // 2 from Monday thus comes before one with confidence 1 from Friday.
  return store.db
    .all(
      "SELECT * FROM notes WHERE vorl_id = ? AND kind = 'lesson' ORDER BY updated_at DESC, id DESC",
      vorlId,
    )
    .map((row) => lessonFrom(keptFromRow(row)))
    .sort((a, b) => Number(b.pinned) - Number(a.pinned) || b.confidence - a.confidence);
}

/** Best match first. */
function searchLessons(store: Store, vorlId: string, text: string, limit: number): Lesson[] {
  // Without a query nothing matches, and a brief then holds pinned lessons at most.
  const query = stemFtsQuery(text);
  if (!query) return [];
  // In SQLite's FTS5, bm25 gives better matches lower numbers, so ascending order puts the best
  // first.
  return store.db
    .all(
      `SELECT notes.* FROM notes_fts JOIN notes ON notes.id = notes_fts.note_id
       WHERE notes_fts MATCH ? AND notes_fts.vorl_id = ? AND notes.kind = 'lesson'
       ORDER BY bm25(notes_fts) LIMIT ?`,
      query,
      vorlId,
      limit,
    )
    .map((row) => lessonFrom(keptFromRow(row)));
}

/** The lessons for a project's brief: the pinned ones, then those that match its goal. */
export function briefLessons(store: Store, vorlId: string, text: string): string {
  const pinned = lessonsOf(store, vorlId).filter((lesson) => lesson.pinned);
  // Pinned lessons are already in the list above and would otherwise appear twice.
  const matching = searchLessons(store, vorlId, text, 20).filter((lesson) => !lesson.pinned);
  // Five lines in all: two pinned lessons leave space for three matches, and five leave none.
  const lines = [...pinned, ...matching].slice(0, 5).map((lesson) => `- ${oneLineCut(lesson.text, 160)}`);
  return lines.length === 0
    ? ''
    : ["What you've learned about how they like this done:", ...lines].join('\n');
}

/** The lessons for a chat's memory brief, fewer and shorter for a small brain. */
export function chatLessons(store: Store, vorlId: string, small: boolean): string {
  // The room covers the whole block, heading included. For a small brain, the heading's 52
  // characters and two full lines of 123 make 298, and a third would reach 421, over 360.
  const { count, lineLength, room } = small
    ? { count: 3, lineLength: 120, room: 360 }
    : { count: 5, lineLength: 160, room: 760 };
  let block = CHAT_LESSONS_HEADING;
  for (const { text } of lessonsOf(store, vorlId).slice(0, count)) {
    const longer = `${block}\n- ${oneLineCut(text, lineLength)}`;
    // Stops at the first lesson that doesn't fit instead of trying a shorter one further down, so
    // a weaker lesson never takes the place of a stronger one.
    if (longer.length > room) break;
    block = longer;
  }
  return block === CHAT_LESSONS_HEADING ? '' : block;
}

/**
 * Reads stored meta with distrust: each field that is missing or of the wrong type gets its
 * default. A confidence of 5 becomes 1, and a pin stored as text counts as not pinned.
 */
function keptFromRow(row: Row): KeptLesson {
  const meta = parseJsonOr<unknown>(row.meta_json, null);
  const { confidence, pinned, from, refs } = isRecord(meta) ? meta : {};
  return {
    note: noteFromRow(row),
    meta: {
      confidence: confidence === 2 || confidence === 3 ? confidence : 1,
      pinned: pinned === true,
      from: (typeof from === 'string' && from.trim()) || DEFAULT_FROM,
      refs: Array.isArray(refs) ? refs.filter((ref) => typeof ref === 'string').slice(0, MAX_REFS) : [],
    },
  };
}

function lessonFrom({ note, meta }: KeptLesson): Lesson {
  const { id, content, createdAt, updatedAt } = note;
  const { confidence, pinned, from } = meta;
  return { id, text: content, confidence, pinned, from, createdAt, updatedAt };
}
