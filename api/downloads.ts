// Names and byte ranges of files, as HTTP writes them.

/** For a file that only Kelvo's own pages get, as the type that it is said to be. */
export function downloadHeaders(
  { name, type, bytes }: { name: string; type: string; bytes: number },
  inline: boolean,
): Record<string, string> {
  return {
    'content-type': type.startsWith('text/') ? `${type}; charset=utf-8` : type,
    'content-length': String(bytes),
    'content-disposition': contentDisposition(inline ? 'inline' : 'attachment', name),
    'x-content-type-options': 'nosniff',
    'cache-control': 'private, no-store',
    'cross-origin-resource-policy': 'same-origin',
  };
}

/** Tells a browser to show the file or to save it, and under which name. */
export function contentDisposition(type: 'inline' | 'attachment', name: string): string {
  const plain = name.replace(/[^ -~]|["\\%;]/g, '_').trim() || 'file';
  return `${type}; filename="${plain}"; filename*=UTF-8''${encodeName(name.isWellFormed() ? name : plain)}`;
}

/** Like `encodeURIComponent`, for a header that also takes no quotes, brackets or stars. */
function encodeName(name: string): string {
  return encodeURIComponent(name).replace(/['()*]/g, (character) => {
    return `%${character.charCodeAt(0).toString(16).toUpperCase()}`;
  });
}

/** A file's name from a header, which can only hold it encoded. */
export function decodeFileName(value: string | undefined): string {
  if (!value) return 'file';
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** Both ends belong to it. */
export interface ByteRange {
  start: number;
  end: number;
}

/** The part of a file that a Range header asks for; null means all of it. */
export function parseRange(header: string | undefined, size: number): ByteRange | 'unsatisfiable' | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? [];
  if (!from && !to) return null;
  const last = size - 1;
  const range = from
    ? { start: Number(from), end: to ? Math.min(Number(to), last) : last }
    : { start: Math.max(0, size - Number(to)), end: last };
  return range.start > range.end ? 'unsatisfiable' : range;
}
