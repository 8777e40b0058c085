// How many dots a picture has, read from its first bytes: a small file can unpack to gigabytes where it is shown.

const MOST_DOTS = 60_000_000;

/** What isn't read here counts as small. */
export function isTooLarge(bytes: Uint8Array): boolean {
  const [width = 0, height = 0] = sizeOf(new DataView(bytes.buffer, bytes.byteOffset, bytes.length)) ?? [];
  return width * height > MOST_DOTS;
}

function sizeOf(view: DataView): number[] | undefined {
  if (view.byteLength < 32) return undefined;
  const word = (at: number) => String.fromCharCode(...[0, 1, 2, 3].map((next) => view.getUint8(at + next)));
  if (word(0) === '\x89PNG') return [view.getUint32(16), view.getUint32(20)];
  if (word(0) === 'GIF8') return [view.getUint16(6, true), view.getUint16(8, true)];
  if (view.getUint16(0) === 0xffd8) return sizeOfJpeg(view);
  if (word(8) === 'WEBP') return sizeOfWebp(view, word(12));
  if (word(4) !== 'ftyp') return undefined;
  // The largest of all that such a file holds
  const sizes: number[][] = [];
  for (let at = 0; at + 16 <= Math.min(view.byteLength, 65_536); at++)
    if (view.getUint8(at) === 0x69 && word(at) === 'ispe')
      sizes.push([view.getUint32(at + 8), view.getUint32(at + 12)]);
  return sizes.sort(([a = 0, b = 0], [c = 0, d = 0]) => c * d - a * b)[0];
}

function sizeOfWebp(view: DataView, kind: string): number[] {
  if (kind === 'VP8X') return [24, 27].map((at) => (view.getUint32(at, true) & 0xffffff) + 1);
  if (kind === 'VP8L') {
    const bits = view.getUint32(21, true);
    return [(bits & 0x3fff) + 1, ((bits >> 14) & 0x3fff) + 1];
  }
  return [26, 28].map((at) => view.getUint16(at, true) & 0x3fff);
}

/** It stands in the part that begins the picture itself, behind any number of others. */
function sizeOfJpeg(view: DataView): number[] | undefined {
  for (let at = 2; at + 9 < view.byteLength; at += 2 + view.getUint16(at + 2)) {
    const mark = view.getUint8(at + 1);
    const beginsPicture = mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark);
    if (beginsPicture) return [view.getUint16(at + 7), view.getUint16(at + 5)];
  }
  return undefined;
}
