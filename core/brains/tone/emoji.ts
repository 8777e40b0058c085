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

/** Keeps the first `most` emoji. Code between fences stays as it is, and so does every line's indentation. */
export function capEmoji(text: string, most: number): string {
  let seen = 0;
  let inCode = false;
  const lines = text.split('\n').map((line) => {
    const fences = line.split('```').length - 1;
    if (fences % 2 === 1) inCode = !inCode;
    if (inCode || fences > 0) return line;
    const words = line.trimStart();
    const indentation = line.slice(0, line.length - words.length);
    return indentation + tidySpaces(words.replace(EMOJI, (emoji) => (++seen > most ? '' : emoji)));
  });
  return seen > most ? lines.join('\n').trim() : text;
}

function tidySpaces(line: string): string {
  return line
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/[ \t]+([,.!?;:])/g, '$1')
    .trim();
}
