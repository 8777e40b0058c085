// How the files of messages are named, sized and opened.

import type { IconName } from '../../kit/icon.tsx';

const EXTENSIONS = {
  image: 'png jpg jpeg gif webp bmp svg heic heif tif tiff ico avif',
  pdf: 'pdf',
  document: 'doc docx docm dot dotx odt rtf pages',
  sheet: 'xls xlsx xlsm xlsb ods numbers csv tsv',
  slides: 'ppt pptx pptm odp key',
  text: 'txt md markdown log',
  audio: 'mp3 wav m4a aac flac ogg opus aiff',
  video: 'mp4 mov mkv webm avi m4v',
  archive: 'zip rar 7z tar gz tgz bz2 xz',
  code: 'js ts tsx jsx py rb go rs java c cpp h cs php sh sql',
};

export type FileKind = keyof typeof EXTENSIONS | 'other';

/**
 * Turns the lists round, from extension to kind. An extension should stand in one list only, since
 * a later entry would silently replace an earlier one.
 */
const KIND_BY_EXTENSION = new Map(
  Object.entries(EXTENSIONS).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind as FileKind]),
  ),
);

/** Tried in this order where the name tells nothing. */
const KIND_BY_TYPE: [RegExp, FileKind][] = [
  [/^image\//, 'image'],
  [/^audio\//, 'audio'],
  [/^video\//, 'video'],
  [/^application\/pdf/, 'pdf'],
  [/^text\/csv/, 'sheet'],
  [/^text\//, 'text'],
  [/wordprocessingml|^application\/msword$/, 'document'],
  [/spreadsheetml|^application\/vnd\.ms-excel$/, 'sheet'],
  [/presentationml|^application\/vnd\.ms-powerpoint$/, 'slides'],
  [/zip|compressed|tar/, 'archive'],
];

function fileKind(name: string, type = ''): FileKind {
  const mime = type.toLowerCase();
  // The first matching pattern wins, so `text/csv` has to stand before the general `text/` to
  // become a sheet. It is a function because the type is looked at only when the extension is
  // unknown.
  const byType = () => KIND_BY_TYPE.find(([pattern]) => pattern.test(mime))?.[1];
  return KIND_BY_EXTENSION.get(fileExtension(name)) ?? byType() ?? 'other';
}

interface KindLook {
  icon: IconName;
  tone: 'teal' | 'red' | 'blue' | 'green' | 'orange' | 'gray' | 'purple' | 'indigo';
  label: string;
}

const KIND_LOOKS: Record<FileKind, KindLook> = {
  image: { icon: 'file-image', tone: 'teal', label: 'Image' },
  pdf: { icon: 'doc', tone: 'red', label: 'PDF' },
  document: { icon: 'doc', tone: 'blue', label: 'Document' },
  sheet: { icon: 'grid', tone: 'green', label: 'Spreadsheet' },
  slides: { icon: 'doc', tone: 'orange', label: 'Presentation' },
  text: { icon: 'doc', tone: 'gray', label: 'Text' },
  audio: { icon: 'play', tone: 'purple', label: 'Audio' },
  video: { icon: 'play', tone: 'purple', label: 'Video' },
  archive: { icon: 'folder', tone: 'gray', label: 'Archive' },
  code: { icon: 'terminal', tone: 'indigo', label: 'Code' },
  other: { icon: 'doc', tone: 'gray', label: 'File' },
};

/**
 * The kind sets icon and tone; only the label can become more exact. An unknown "report.final"
 * keeps the look of `other` but is called "FINAL file".
 */
export function fileKindInfo(name: string, type = ''): KindLook & { kind: FileKind } {
  const kind = fileKind(name, type);
  const extension = fileExtension(name);
  const look = { kind, ...KIND_LOOKS[kind] };
  if (kind === 'archive' && extension === 'zip') return { ...look, label: 'Zip file' };
  if (kind === 'other' && extension) return { ...look, label: `${extension.toUpperCase()} file` };
  return look;
}

/** The lower-case letters after a name's last dot; "" for names like ".profile". */
export function fileExtension(path: string): string {
  // Without this cut, "plan.exe." would end in a dot and seem to have no extension.
  const name = lastPart(path).replace(/[\s.]+$/, '');
  const dot = name.lastIndexOf('.');
  // A dot at 0 starts a hidden name and -1 means there is none; both give "". The pattern stops at
  // the first other character, so "a.pdf (1)" still gives "pdf".
  return dot > 0 ? (/^[\w+-]*/.exec(name.slice(dot + 1))?.[0].toLowerCase() ?? '') : '';
}

/** No file system knows names longer than this. */
const lastPart = (path: string) => path.slice(-255).split(/[/\\]/).at(-1) ?? '';

/**
 * A known kind is not enough to be opened: `xlsm` and `docm` have one but are missing here. An
 * extension added to `EXTENSIONS` therefore gets no "open" until it is listed here too.
 */
const SAFE_TO_OPEN = new Set(
  (
    'pdf docx xlsx pptx odt ods odp txt md log csv tsv json png jpg jpeg gif webp bmp heic heif tif tiff avif ' +
    'mp3 wav m4a aac flac ogg mp4 m4v mov mkv webm'
  ).split(' '),
);

/** Whether the computer may open the file with its own program: only what cannot run anything. */
const isSafeToOpen = (name: string): boolean => SAFE_TO_OPEN.has(fileExtension(name));

export type FileAction = 'open' | 'show' | 'download';

/** `elsewhere` for a file that another device has. */
export function fileActions(name: string, desktop: boolean, elsewhere: boolean): FileAction[] {
  // Comes before the desktop check, because a file on another device can be neither opened nor
  // downloaded from here, whatever this one is.
  if (elsewhere) return [];
  if (!desktop) return ['download'];
  return isSafeToOpen(name) ? ['open', 'show', 'download'] : ['show', 'download'];
}

export function fileOpenError(error: unknown): string {
  // `Object` turns null and undefined into an empty object, so taking the fields apart cannot
  // throw whatever was caught.
  const { status, message } = Object(error) as { status?: unknown; message?: unknown };
  if (status === 404 || status === 403) return "Couldn't find that file. It may have been moved or removed.";
  // Without a numeric status there was no answer to judge by, as with a failed connection, so
  // trying again is suggested.
  if (typeof status !== 'number') return "Couldn't open that file. Try again.";
  const told = typeof message === 'string' ? message.trim() : '';
  // An error's own words are shown only if they are not blank and have at most 120 characters
  // after trimming.
  return told && told.length <= 120 ? told : "Couldn't open that file.";
}

const UNITS = ['bytes', 'KB', 'MB', 'GB', 'TB'];

/** "1.5 KB"; "" for what is no size. */
export function formatBytes(bytes: unknown, locale?: string): string {
  if (typeof bytes !== 'number' || !Number.isFinite(bytes) || bytes < 0) return '';
  if (bytes < 1000) return bytes === 1 ? '1 byte' : `${Math.round(bytes)} bytes`;
  let size = bytes;
  let unit = 0;
  // Reads `size` anew at each call, so the loop and the final text use the same rounding: one
  // decimal below 10, none from there on.
  const rounded = () => (size < 10 ? Math.round(size * 10) / 10 : Math.round(size));
  // Compares the rounded value, not the exact one. 999,999 becomes 999.999 KB, which rounds to
  // 1000, so it is divided once more and reads "1 MB" instead of "1000 KB". The second condition
  // stops at the last unit: 5e15 ends as "5,000 TB".
  while (rounded() >= 1000 && unit < UNITS.length - 1) {
    size /= 1000;
    unit += 1;
  }
  return `${rounded().toLocaleString(locale, { maximumFractionDigits: 1 })} ${UNITS[unit]}`;
}
