/** Codes can be put into codes. */
const MOST_LAYERS = 3;

/** A text as any server can read it, with its percent codes opened. */
export function openedText(text: string): string {
  let plain = text;
  for (let layer = 0; layer < MOST_LAYERS && /%[0-9a-f]{2}/i.test(plain); layer++) {
    plain = plain.replace(/(?:%[0-9a-f]{2})+/gi, (codes) =>
      new TextDecoder().decode(
        Uint8Array.from(codes.slice(1).split('%'), (code) => Number.parseInt(code, 16)),
      ),
    );
  }
  return plain;
}
