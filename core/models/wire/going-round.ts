// A small brain may say the same again and again, until its answer is as long as it may be. That takes minutes.

/** So many characters are nothing but repeats: more than "write it a hundred times" asks for. */
const TOO_MUCH = 4000;
const FEWEST_REPEATS = 10;

/** The text up to the first repeat, when so many characters at its end are nothing but repeats; else null. */
export function beforeRepeats(text: string, length = TOO_MUCH): string | null {
  if (text.length < length) return null;
  const period = periodOf(text.slice(-length));
  return period <= length / FEWEST_REPEATS ? cutRepeats(text, period) : null;
}

function cutRepeats(text: string, period: number): string {
  let start = text.length - period;
  while (start > 0 && text[start - 1] === text[start - 1 + period]) start--;
  return text.slice(0, start + period);
}

/** How long the piece is that the text repeats from its beginning to its end; all of it when it repeats nothing. */
function periodOf(text: string): number {
  const borders = [0];
  let border = 0;
  for (let at = 1; at < text.length; at++) {
    while (border > 0 && text[at] !== text[border]) border = borders[border - 1] ?? 0;
    if (text[at] === text[border]) border++;
    borders.push(border);
  }
  return text.length - border;
}
