const FLAG = /\p{RI}{2}/u;
/** Drawn as a picture by itself, or made one by the character after it. */
const PICTURE = /\p{Emoji_Presentation}|\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier})/u;
/** Skin tones, flag regions, and further pictures joined into one. */
const REST =
  /(?:\p{Emoji_Modifier}|\uFE0F|[\u{E0020}-\u{E007F}]|\u200D(?:\p{Emoji_Presentation}|\p{Extended_Pictographic}))*/u;
const EMOJI = new RegExp(`(?:${FLAG.source}|${PICTURE.source})${REST.source}`, 'gu');

export function emojisIn(text: string): string[] {
  return text.match(EMOJI) ?? [];
}

/** Faces, hands and party poppers show a mood; any other emoji may be what the reply tells. */
const MOOD =
  '[\\u{1F600}-\\u{1F64F}\\u{1F910}-\\u{1F92F}\\u{1F970}-\\u{1F97A}\\u{1FAE0}-\\u{1FAF8}\\u{1F44B}-\\u{1F44F}\\u{1F389}\\u{1F38A}][\\p{Emoji_Modifier}\\uFE0F\\u200D\\u2640\\u2642]*';
const MOODS = new RegExp(`(?<![ \\t])([ \\t]*)((?:${MOOD}[ \\t]*)+)`, 'gu');

/** Keeps the first `most` of those that decorate: a mood after a whole sentence, or one that is shown twice in a row. */
export function capEmoji(text: string, most: number): string {
  let seen = 0;
  let inCode = false;
  const lines = text.split('\n').map((line) => {
    const fences = line.split('```').length - 1;
    if (fences % 2 === 1) inCode = !inCode;
    if (inCode || fences > 0) return line;
    return line.replace(MOODS, (run, blank: string, moods: string, at: number) => {
      const each = emojisIn(moods);
      const decorates = /[.!?…]/.test(line.charAt(at - 1)) || new Set(each).size < each.length;
      if (!decorates) return run;
      const kept = each.slice(0, Math.max(0, most - seen));
      seen += each.length;
      if (kept.length === each.length) return run;
      const after = moods.slice(moods.trimEnd().length);
      if (kept.length > 0) return blank + kept.join('') + after;
      return at > 0 ? after : '';
    });
  });
  return seen > most ? lines.join('\n').trim() : text;
}
