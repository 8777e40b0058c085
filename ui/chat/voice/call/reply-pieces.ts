import { speechPieces } from '../speaking/speech-pieces.ts';

const ANCHOR_WORDS = 3;

/** Hands out the pieces of a reply while it is being written, and the rest when it is finished: each once. */
export class ReplyPieces {
  /** The live text as it was last seen, and how much of it is dealt with. */
  #seen = '';
  #consumed = 0;
  #said: string[] = [];

  /** What has become ready to say of the live text. */
  next(typing: string): string[] {
    if (!typing.startsWith(this.#seen)) this.skip('');
    this.#seen = typing;
    const isFirst = this.#said.length === 0;
    const pieces = speechPieces(typing.slice(this.#consumed), { isFirst, isGrowing: true });
    this.#consumed += pieces.join('').length;
    const said = pieces.filter((piece) => piece.trim());
    this.#said.push(...said);
    return said;
  }

  /** What is left to say of the finished text. */
  finish(text: string): string[] {
    const isFirst = this.#said.length === 0;
    const rest = speechPieces(after(this.#said, text), { isFirst });
    this.skip('');
    return rest.filter((piece) => piece.trim());
  }

  /** Begins anew behind this live text: a reply that was cut off stays in it, and the next is added to it. */
  skip(typing: string): void {
    this.#seen = typing;
    this.#consumed = typing.length;
    this.#said = [];
  }
}

const wordsIn = (text: string) =>
  Array.from(text.matchAll(/[\p{L}\p{N}]+/gu), ({ 0: word, index }) => ({
    word: word.toLowerCase(),
    end: index + word.length,
  }));

/**
 * The finished text isn't the streamed one: openers, closing phrases and emoji are dropped from it. So the place to go
 * on is found by the last words said, nearest to where they should be.
 */
function after(pieces: string[], text: string): string {
  const words = wordsIn(text);
  const said = pieces.map((piece) => wordsIn(piece).map(({ word }) => word));
  // What isn't found may have been dropped, so what was said before it is looked for.
  for (; said.flat().length > 0; said.pop()) {
    const last = placeOf(said.flat(), words);
    // The " %" behind a number was said with it, and the "–" before one wasn't.
    if (last)
      return text.slice(last.end).replace(/^(?: [%€](?! ?\d))?[^\p{L}\p{N}\s]*(?: [—–](?= ))? */u, '');
  }
  return text;
}

function placeOf(said: string[], words: ReturnType<typeof wordsIn>) {
  const endsWhatWasSaid = (at: number) =>
    said
      .slice(-Math.min(ANCHOR_WORDS, at + 1))
      .reverse()
      .every((word, back) => words[at - back]?.word === word);
  const distance = (at: number) => Math.abs(at + 1 - said.length);
  const [nearest = -1] = [...words.keys()].filter(endsWhatWasSaid).sort((a, b) => distance(a) - distance(b));
  return words[nearest];
}
