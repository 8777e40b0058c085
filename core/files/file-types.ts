/*
 * Links the ending of a file's name, its media type and the words people use for it, and sorts
 * media types by what a browser may do with them. A type usually starts from typeByName, which
 * looks the ending up in a map built once when the module loads. The other functions take such a
 * type as a plain string and test it with patterns, so they also work on types that came from
 * elsewhere.
 */
import { endingOf } from '../foundation/text/file-names.ts';

/** What a file is called by people. Tried in this order on its type and, on a line of its own, its name. */
const KINDS: [matches: RegExp, words: string][] = [
  [/^application\/pdf$/m, 'PDF'],
  [/^image\//, 'picture'],
  [/^audio\//, 'audio'],
  [/^video\//, 'video'],
  [/^text\/calendar$|\.ics$/m, 'calendar file'],
  [/^text\/vcard$|\.vcf$/m, 'contact card'],
  [/^text\/csv$/m, 'CSV'],
  [/^text\/markdown$/m, 'Markdown'],
  [/^application\/json$/m, 'JSON'],
  [/^text\/html$/m, 'web page'],
  [/^application\/rtf$/m, 'rich text file'],
  [/^text\/|^application\/xml$/m, 'text file'],
  [/^application\/(?:msword|.*(?:wordprocessing|opendocument\.text))/, 'Word document'],
  [/^application\/.*(?:ms-excel|spreadsheet)/, 'spreadsheet'],
  [/^application\/.*(?:powerpoint|presentation)/, 'presentation'],
  [/^application\/(?:x-|vnd\.)?(?:zip|gzip|tar|7z|rar)/, 'archive'],
];

/**
 * The first match wins, so "text/csv" becomes "CSV" before the general text pattern is tried.
 * Patterns with the m flag can match on the name's line too: "plan.ics" of an unknown type is
 * still a "calendar file".
 */
export function kindWords(type: string, name: string): string {
  const text = `${type}\n${name}`.toLowerCase();
  return KINDS.find(([matches]) => matches.test(text))?.[1] ?? 'file';
}

/**
 * What typeByName answers for an ending that is not listed.
 */
export const UNKNOWN_TYPE = 'application/octet-stream';

const OFFICE = 'application/vnd.openxmlformats-officedocument';
const OPEN_DOCUMENT = 'application/vnd.oasis.opendocument';

/**
 * Endings are separated by single spaces and written in lower case without a dot. One listed under
 * two types would end up with the later type.
 */
const ENDINGS: Record<string, string> = {
  'text/plain': 'txt text log srt vtt',
  'text/markdown': 'md markdown',
  'text/csv': 'csv',
  'text/tab-separated-values': 'tsv',
  'text/calendar': 'ics',
  'text/vcard': 'vcf',
  'text/html': 'html htm shtml',
  'text/css': 'css',
  'text/x-tex': 'tex bib',
  'text/javascript': 'js mjs cjs',
  'application/json': 'json',
  'application/xml': 'xml',
  'application/xhtml+xml': 'xhtml xht',
  'application/rtf': 'rtf',
  'application/gpx+xml': 'gpx',
  'application/pdf': 'pdf',
  'application/zip': 'zip',
  'application/gzip': 'gz tgz',
  'application/x-tar': 'tar',
  'application/x-7z-compressed': '7z',
  'application/vnd.rar': 'rar',
  'application/msword': 'doc',
  'application/vnd.ms-excel': 'xls',
  'application/vnd.ms-excel.sheet.macroenabled.12': 'xlsm',
  'application/vnd.ms-powerpoint': 'ppt',
  [`${OFFICE}.wordprocessingml.document`]: 'docx',
  [`${OFFICE}.spreadsheetml.sheet`]: 'xlsx',
  [`${OFFICE}.presentationml.presentation`]: 'pptx',
  [`${OPEN_DOCUMENT}.text`]: 'odt',
  [`${OPEN_DOCUMENT}.spreadsheet`]: 'ods',
  [`${OPEN_DOCUMENT}.presentation`]: 'odp',
  'image/png': 'png',
  'image/jpeg': 'jpg jpeg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/avif': 'avif',
  'image/bmp': 'bmp',
  'image/heic': 'heic heif',
  'image/tiff': 'tif tiff',
  'image/svg+xml': 'svg',
  'audio/mpeg': 'mp3',
  'audio/wav': 'wav',
  'audio/mp4': 'm4a',
  'audio/aac': 'aac',
  'audio/flac': 'flac',
  'audio/ogg': 'ogg oga opus',
  'video/mp4': 'mp4 m4v',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'video/x-matroska': 'mkv',
};

/**
 * Turns the table around: "jpg jpeg" gives two entries, both leading to image/jpeg.
 */
const TYPES = new Map(
  Object.entries(ENDINGS).flatMap(([type, endings]) => endings.split(' ').map((ending) => [ending, type])),
);

/** The media type that a name's ending promises. */
export function typeByName(name: string): string {
  // A Map has no inherited keys, so an ending like "constructor" finds nothing and gets the
  // unknown type.
  return TYPES.get(endingOf(name)) ?? UNKNOWN_TYPE;
}

/** What could run as Kelvo's own page if a browser showed it. */
export function isActiveContent(type: string): boolean {
  // The end is left open, so that "text/html; charset=utf-8" matches as well. SVG is here because
  // it can carry scripts.
  return /^(?:text\/html|application\/xhtml\+xml|image\/svg\+xml|(?:application|text)\/(?:xml|(?:x-)?(?:java|ecma)script))/i.test(
    type,
  );
}

/** Whether a browser may show an attachment of this type, rather than save it. */
export function showsInline(type: string): boolean {
  // Closed at the end, unlike the pattern above: "text/plain; charset=utf-8" does not match and is
  // saved. HTML and SVG are left out on purpose of the list, so they are saved too.
  return /^(?:image\/(?:png|jpeg|gif|webp|avif)|audio\/.+|application\/pdf|text\/(?:plain|markdown|csv))$/.test(
    type,
  );
}

/** The same for a file of a shared folder. */
export function isShowable(type: string): boolean {
  // Adds BMP pictures and videos to what is shown of attachments.
  return showsInline(type) || type === 'image/bmp' || type.startsWith('video/');
}
