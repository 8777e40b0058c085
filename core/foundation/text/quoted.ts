/** What others wrote, in a line of Kelvo's own: no sign of theirs ends the quote, so that the rest would be Kelvo's words. */
export const quoted = (text: string): string => `“${text.replace(/["“”„‟«»]/g, "'")}”`;

/** A note, such as 'They said on 2026-09-29: "I like tea"', without the days. */
export const undated = (note: string): string =>
  note.replace(/(?<=^They said|", then|" – and) on \d{4}-\d\d-\d\d(?=: ")/g, '');
