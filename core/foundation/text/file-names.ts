import { collapseSpaces, firstChars } from './text.ts';

/** "notes" and ".txt"; a name that only begins with a dot has no ending. */
export function splitExtension(name: string): { stem: string; ext: string } {
  const [, stem = name, ext = ''] = /^(.+)(\.[a-z0-9]{1,8})$/is.exec(name) ?? [];
  return { stem, ext };
}

/** "txt": in lower case and without its dot. */
export function endingOf(name: string): string {
  return splitExtension(name).ext.slice(1).toLowerCase();
}

/** A name from outside as it can be shown and saved: no folders, nothing unseen that could disguise its ending. */
export function cleanFileName(name: string, longest: number): string {
  const last = name.split(/[/\\]/).findLast((part) => part.trim()) ?? '';
  const seen = collapseSpaces(last.toWellFormed()).replace(/[\p{Cc}\p{Bidi_Control}]/gu, '');
  const { stem, ext } = splitExtension(seen.replace(/[<>:"|?*]/g, '_').replace(/^\.+$/, ''));
  return (firstChars(stem, longest - ext.length).trim() || 'file') + ext;
}
