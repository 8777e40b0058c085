/** The kinds of note that a vorl may write itself. */
export const WRITTEN_NOTE_KINDS = ['preference', 'fact', 'decision', 'person', 'todo'] as const;
export type WrittenNoteKind = (typeof WRITTEN_NOTE_KINDS)[number];
