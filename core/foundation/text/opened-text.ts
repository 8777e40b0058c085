/** Codes can be put into codes. */
const MOST_LAYERS = 3;

/**
 * A text as any server can read it: its percent codes, base64 and hex opened, the digits of other scripts as ours, and
 * numbers freed of what stands in them.
 */
export function openedText(text: string): string {
  let plain = text.replace(/(?!\d)\p{Nd}/gu, digitOf);
  for (let layer = 0; layer < MOST_LAYERS && /%[0-9a-f]{2}/i.test(plain); layer++) {
    plain = plain.replace(/(?:%[0-9a-f]{2})+/gi, (codes) =>
      new TextDecoder().decode(
        Uint8Array.from(codes.slice(1).split('%'), (code) => Number.parseInt(code, 16)),
      ),
    );
  }
  // Base64 has two alphabets, and the slash of one ends a word of the other.
  const codes = [/[\w-]{8,}/g, /[a-z\d+/]{8,}/gi].flatMap((alphabet) => plain.match(alphabet) ?? []);
  const hex = plain.match(/(?<![\da-f])(?:[2-7][\da-f]){6,}(?![\da-f])/gi) ?? [];
  const fromHex = (code: string) => decodeURIComponent(code.replace(/../g, '%$&'));
  const opened = [plain, ...codes.map(fromCode), ...hex.map(fromHex)].join('\n');
  const numbers = opened
    .replace(/(?<=\d{4})[^\w\s-](?=\d{4})|(?<=\d{4})_(?=\d{4})/g, ' ')
    .replace(/[^\d\s-]+/g, '|');
  return `${opened}\n${numbers}`;
}

/** "4" for "٤". In each script the ten stand in a row. */
function digitOf(sign: string): string {
  const point = sign.codePointAt(0) ?? 0;
  let value = 0;
  while (/\p{Nd}/u.test(String.fromCodePoint(point - value - 1))) value++;
  return String(value % 10);
}

const UTF8 = new TextDecoder();

/** What a piece of base64 says; "" when it isn't any. */
function fromCode(code: string): string {
  // No piece has that length, and most words have no other fault: to fail at each would take long.
  if (code.length % 4 === 1) return '';
  const letters = atob(code.replaceAll('-', '+').replaceAll('_', '/'));
  const text = UTF8.decode(Uint8Array.from(letters, (letter) => letter.charCodeAt(0)));
  return /[\p{Cc}\ufffd]/u.test(text) ? '' : text;
}
