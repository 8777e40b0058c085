/** Null for what is no text. Knows UTF-8, marked UTF-16, and the Western encoding that old programs export. */
export function decodeText(bytes: Uint8Array): string | null {
  const mark = `${bytes[0]} ${bytes[1]}`;
  const encoding = mark === '255 254' ? 'utf-16le' : mark === '254 255' ? 'utf-16be' : 'utf-8';
  let text: string;
  try {
    // As a stream: the bytes may end in the middle of a character.
    text = new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: true });
  } catch {
    text = new TextDecoder('windows-1252').decode(bytes);
  }
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what no text holds
  return /[\0-\x06\x0e-\x19]/.test(text) ? null : text;
}
