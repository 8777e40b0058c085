// A small brain may say the same again and again, until its answer is as long as it may be. That takes minutes.

/** So many characters are nothing but so many repeats. Nobody writes that on purpose. */
const TOO_MUCH = [
  { length: 400, repeats: 50 },
  { length: 1500, repeats: 5 },
];

/** The text up to the first repeat, when it ends in nothing but repeats; else null. */
export function beforeRepeats(text: string): string | null {
  for (const { length, repeats } of TOO_MUCH) {
    const period = text.length < length ? length : periodOf(text.slice(-length));
    if (period <= length / repeats) return cutRepeats(text, period);
  }
  return null;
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
