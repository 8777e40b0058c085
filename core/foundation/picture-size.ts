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
  if (word(0) === 'GIF8') return sizeOfGif(view);
  if (view.getUint16(0) === 0xffd8) return sizeOfJpeg(view);
  if (word(8) === 'WEBP') return sizeOfWebp(view, word(12));
  if (word(4) !== 'ftyp') return undefined;
  // The largest of all that such a file holds
  const sizes: number[][] = [];
  for (let at = 0; at + 16 <= view.byteLength; at++)
    if (view.getUint8(at) === 0x69 && word(at) === 'ispe')
      sizes.push([view.getUint32(at + 8), view.getUint32(at + 12)]);
  return sizes.sort(([a = 0, b = 0], [c = 0, d = 0]) => c * d - a * b)[0];
}

/** Browsers make room for its largest frame, whatever the file says of itself. */
function sizeOfGif(view: DataView): number[] {
  const short = (at: number) => view.getUint16(at, true);
  const colours = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  const size = [short(6), short(8)];
  let at = 13 + colours(view.getUint8(10));
  const pastBlocks = (from: number) => {
    let end = from;
    while (end < view.byteLength && view.getUint8(end) > 0) end += 1 + view.getUint8(end);
    return end + 1;
  };
  while (at + 11 < view.byteLength && view.getUint8(at) !== 0x3b) {
    if (view.getUint8(at) === 0x21) at = pastBlocks(at + 2);
    else {
      const frame = [short(at + 1) + short(at + 5), short(at + 3) + short(at + 7)];
      for (const side of [0, 1]) size[side] = Math.max(size[side] ?? 0, frame[side] ?? 0);
      at = pastBlocks(at + 11 + colours(view.getUint8(at + 9)));
    }
  }
  return size;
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
    while (view.getUint8(at + 1) === 0xff && at + 10 < view.byteLength) at += 1;
    const mark = view.getUint8(at + 1);
    const beginsPicture = mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark);
    if (beginsPicture) return [view.getUint16(at + 7), view.getUint16(at + 5)];
  }
  return undefined;
}
