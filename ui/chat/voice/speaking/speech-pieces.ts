// Cuts a text into the pieces that are said one after the other: each is made while the one before it plays.

const SENTENCE_END = /(?<![.!?…])[.!?…]+["')\]]*(?:\s+|$)|\n+/g;
const CLAUSE_MARK = /[,;:—–]\s+$/;
const CLAUSE_MIN_WORDS = 3;

/** In letters: what is made of the first words is waited for, and no voice makes more than 500 at once. */
const LONGEST = { first: 50, later: 70 };
/** A cut that leaves less behind isn't worth it. */
const REST = 15;
/** Before these, people breathe. */
const JOINTS =
  /^(?:and|or|but|so|because|if|when|while|where|which|who|that|to|for|with|in|on|at|from|than|as)\b/i;

/** A full stop behind these ends no sentence, behind the others none if a number follows. */
const SHORT_WORD = /(?:^|[^\p{L}])(?:dr|mr|mrs|ms|prof|st|vs|approx|e\.g|i\.e)$/iu;
const SHORT_WORD_OF_NUMBERS = /\b(?:No|Nos|p|pp|Jan|Feb|Mar|Apr|Jun|Jul|Aug|Sept?|Oct|Nov|Dec)$/;

/** The pieces of a text, blank ones too. Of one that may still grow, those that are sure by now. */
export function speechPieces(text: string, { isFirst = true, isGrowing = false } = {}): string[] {
  const pieces: string[] = [];
  let start = 0;
  const cut = (end: number, isOpen: boolean) => {
    const mayBeShort = isFirst && !pieces.some((piece) => piece.trim());
    pieces.push(...piecesOfSentence(text.slice(start, end), mayBeShort, isOpen));
    start = end;
  };
  for (const end of sentenceEnds(text, isGrowing)) cut(end, false);
  cut(text.length, isGrowing);
  return pieces;
}

/** "3." and "No." may go on, while the text grows. */
function* sentenceEnds(text: string, isGrowing: boolean): Generator<number> {
  const visible = withCodeHidden(text);
  for (const { index, 0: mark } of visible.matchAll(SENTENCE_END)) {
    const end = index + mark.length;
    const before = visible.slice(Math.max(0, index - 10), index);
    const next = visible.charAt(end);
    const isSure = !isGrowing || next !== '' || !SHORT_WORD_OF_NUMBERS.test(before);
    if (end === text.length ? isGrowing && /\s$/.test(mark) && isSure : endsSentence(before, mark, next))
      yield end;
  }
}

function endsSentence(before: string, mark: string, next: string): boolean {
  if (!mark.startsWith('.') || mark.includes('\n')) return true;
  if (SHORT_WORD.test(before) || /\p{Ll}/u.test(next)) return false;
  return !(SHORT_WORD_OF_NUMBERS.test(before) && /\d/.test(next));
}

/** Cut in the middle, a block of code would no longer be known for one, and be read out. */
const withCodeHidden = (text: string) => text.replace(/```.*?(?:```|$)/gs, (code) => '`'.repeat(code.length));

function piecesOfSentence(sentence: string, isFirst: boolean, isOpen: boolean): string[] {
  const pieces: string[] = [];
  const words: string[] = withCodeHidden(sentence).match(/^\s+|\S+\s*/g) ?? [];
  let start = 0;
  for (let from = 0; from < words.length; ) {
    // No piece has more words than letters.
    const count = wordsAtOnce(words.slice(from, from + LONGEST.later + REST + 1), isFirst && from === 0);
    if (isOpen && from + count === words.length) break;
    const end = start + words.slice(from, from + count).join('').length;
    pieces.push(sentence.slice(start, end));
    from += count;
    start = end;
  }
  return pieces;
}

/** How many of these words are said at once. */
function wordsAtOnce(words: string[], isFirst: boolean): number {
  const longest = isFirst ? LONGEST.first : LONGEST.later;
  let length = 0;
  const lengths = words.map((word) => (length += word.length));
  const head = words.slice(0, Math.max(1, lengths.filter((each) => each <= longest).length));
  const isClause = (word: string, at: number) => at + 1 >= CLAUSE_MIN_WORDS && CLAUSE_MARK.test(word);
  if (isFirst && head.some(isClause)) return head.findIndex(isClause) + 1;
  if (length <= longest + REST) return words.length;
  if (head.some(isClause)) return head.findLastIndex(isClause) + 1;
  const joint = head.findLastIndex((word) => JOINTS.test(word));
  return joint >= CLAUSE_MIN_WORDS ? joint : head.length;
}
