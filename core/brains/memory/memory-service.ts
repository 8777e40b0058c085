import type { Clock } from '../../foundation/clock.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { firstChars } from '../../foundation/text/text.ts';
import { undated } from '../../foundation/text/they-said.ts';
import type { Note } from '../../foundation/vocabulary/records.ts';
import { isWithin, toFtsQuery, wordSimilarity } from './text-search.ts';

/** How a note goes on with the next thing that its owner said. */
const GOES_ON = ', then: "';

/** The notes that one turn is given. */
export interface MemoryContext {
  preferences: Note[];
  relevant: Note[];
}

/** What a vorl has noted about its owner. Lessons are notes too, but only the LessonService changes them. */
export class MemoryService {
  readonly #store: Store;
  readonly #clock: Clock;
  /** Told of every note just before it is deleted. */
  onForget: ((note: Note) => void) | null = null;
  /** Told whose notes have just changed. */
  onChange: ((vorlId: string) => void) | null = null;

  constructor(store: Store, clock: Clock) {
    this.#store = store;
    this.#clock = clock;
  }

  /**
   * A note that says the same, but for a word more or less, is brought up to date instead, and the owner's own only by the owner.
   * "The blue pills" aren't "the white pills". Of what the owner said before, no word goes: "no nuts" doesn't replace "no nuts or eggs",
   * but "no nuts", then "or eggs" replaces "no nuts". After more than one message, it may be about something else.
   */
  add(
    vorlId: string,
    kind: Note['kind'],
    content: string,
    source: Note['source'],
  ): { note: Note; created: boolean } {
    const text = firstChars(content.trim(), 2000);
    const now = this.#clock.now().toISOString();
    const isSame = (note: Note) => {
      const [old, said] = [undated(note.content), undated(text)];
      const isLonger = isWithin(old, said) || (source !== 'owner' && isWithin(said, old));
      const goesOn = said.startsWith(old + GOES_ON) && said.lastIndexOf(GOES_ON) === old.length;
      return isLonger && (wordSimilarity(old, said) >= 0.8 || goesOn);
    };
    const same = this.search(vorlId, undated(text), 10).find((note) => note.kind === kind && isSame(note));
    if (same?.source === 'owner' && source !== 'owner') return { note: same, created: false };
    if (same) {
      const note = { ...same, content: text, source, updatedAt: now };
      this.#store.updateNote(note);
      this.onChange?.(vorlId);
      return { note, created: false };
    }
    const note = { id: newId('note'), vorlId, kind, content: text, source, createdAt: now, updatedAt: now };
    this.#store.insertNote(note);
    this.onChange?.(vorlId);
    return { note, created: true };
  }

  /** Best match first. */
  search(vorlId: string, text: string, limit = 8): Note[] {
    return this.#store.searchNotes(vorlId, toFtsQuery(text), limit);
  }

  /** Most recently updated first. */
  list(vorlId: string, kind?: string, limit?: number): Note[] {
    return this.#store.listNotes(vorlId, kind, limit);
  }

  update(vorlId: string, noteId: string, content: string): Note | null {
    const old = this.#noteOf(vorlId, noteId);
    if (!old || old.kind === 'lesson') return null;
    const note = { ...old, content: content.trim(), updatedAt: this.#clock.now().toISOString() };
    this.#store.updateNote(note);
    this.onChange?.(vorlId);
    return note;
  }

  forget(vorlId: string, noteId: string): boolean {
    const note = this.#noteOf(vorlId, noteId);
    if (!note) return false;
    this.onForget?.(note);
    this.#store.deleteNote(noteId);
    this.onChange?.(vorlId);
    return true;
  }

  /** The recent preferences, and a few other notes that match the text. */
  contextFor(vorlId: string, text: string): MemoryContext {
    const preferences = this.#store.listNotes(vorlId, 'preference', 25);
    const shown = new Set(preferences.map(({ id }) => id));
    // Searching further by the number of lessons keeps them from crowding out the other notes.
    const matches = this.search(vorlId, text, 12 + this.list(vorlId, 'lesson').length);
    const relevant = matches.filter(({ id, kind }) => kind !== 'lesson' && !shown.has(id)).slice(0, 8);
    return { preferences, relevant };
  }

  /** The notes for a prompt, with their ids so that the vorl can forget one by name. */
  static format({ preferences, relevant }: MemoryContext): string {
    const lines = [
      ...(preferences.length > 0 ? ['What they like:'] : []),
      ...preferences.map(({ id, content }) => `- ${content} [${id}]`),
      ...(relevant.length > 0 ? ['Possibly relevant notes:'] : []),
      ...relevant.map(({ id, kind, content }) => `- (${kind}) ${content} [${id}]`),
    ];
    return lines.join('\n') || '(no notes yet)';
  }

  #noteOf(vorlId: string, noteId: string): Note | null {
    const note = this.#store.getNote(noteId);
    return note?.vorlId === vorlId ? note : null;
  }
}
