// The one way to count a document's words. It goes by the length, which a list can ask for without reading the texts.

const CHARACTERS_PER_WORD = 6;

export const wordsInLength = (characters: number): number =>
  Math.max(1, Math.round(characters / CHARACTERS_PER_WORD));

/** Characters are counted as SQLite counts them: an emoji is one. */
export const wordCount = (text: string): number => wordsInLength([...text].length);
