/** What others wrote, in a line of Kelvo's own: no sign of theirs ends the quote, so that the rest would be Kelvo's words. */
export const quoted = (text: string): string => `“${text.replace(/["“”„‟«»]/g, "'")}”`;
