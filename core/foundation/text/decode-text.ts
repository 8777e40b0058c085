const WESTERN = 'windows-1252';

/** Null for what is no text. Knows UTF-8, marked UTF-16, and the Western encoding that old programs export. */
export function decodeText(bytes: Uint8Array): string | null {
  const text = new TextDecoder(encodingOf(bytes)).decode(bytes, { stream: true });
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what no text holds
  return /[\0-\x06\x0e-\x19]/.test(text) ? null : text;
}

/** A text in the encoding of the one whose place it takes, and with its mark: that is how other programs know what it says. */
export function encodeLike(was: Uint8Array, text: string): Uint8Array {
  const encoding = encodingOf(was);
  if (encoding === WESTERN) {
    const bytes = [...text].map((sign) => WESTERN_BYTES.get(sign) ?? -1);
    if (!bytes.includes(-1)) return Uint8Array.from(bytes);
  }
  const isMarked = encoding !== 'utf-8' || (was[0] === 0xef && was[1] === 0xbb && was[2] === 0xbf);
  const marked = `${isMarked ? '\ufeff' : ''}${text}`;
  if (!encoding.startsWith('utf-16')) return new TextEncoder().encode(marked);
  const view = new DataView(new ArrayBuffer(marked.length * 2));
  for (let at = 0; at < marked.length; at++)
    view.setUint16(at * 2, marked.charCodeAt(at), encoding === 'utf-16le');
  return new Uint8Array(view.buffer);
}

const EACH_BYTE = Uint8Array.from({ length: 256 }, (_, byte) => byte);
const WESTERN_BYTES = new Map(
  [...new TextDecoder(WESTERN).decode(EACH_BYTE)].map((sign, byte) => [sign, byte]),
);

function encodingOf(bytes: Uint8Array): string {
  const mark = `${bytes[0]} ${bytes[1]}`;
  const encoding = mark === '255 254' ? 'utf-16le' : mark === '254 255' ? 'utf-16be' : 'utf-8';
  try {
    // As a stream: the bytes may end in the middle of a character.
    new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: true });
    return encoding;
  } catch {
    return WESTERN;
  }
}
