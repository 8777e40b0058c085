// Files in one text: the file tools name them so when they ask to remove some, and the page lists them again.

import { counted } from '../../text/text.ts';

export interface FileList {
  /** The words before the files. */
  lead: string;
  files: { dir: string; name: string }[];
}

/** "Move to the trash: A/a, A/b (2 files)"; one to a line where a name holds a comma itself. */
export function writeFileList(lead: string, paths: string[]): string {
  const list = paths.join(paths.some((path) => path.includes(', ')) ? '\n' : ', ');
  return `${lead}: ${list} (${counted(paths.length, 'file')})`;
}

/** Null for a text that is no such list, or one whose files can't be told apart. */
export function readFileList(text: string): FileList | null {
  const whole = text.trim();
  const ending = /\((\d{1,6})\s+files?\)$/i.exec(whole);
  const head = whole.slice(0, ending?.index ?? 0);
  const colon = head.indexOf(':');
  const lead = head.slice(0, colon).trim();
  if (colon < 1 || colon > 60 || !lead || /[/\\]/.test(lead)) return null;

  const list = head.slice(colon + 1).trim();
  const paths = list
    .split(/[\r\n]/.test(list) ? /[\r\n]+/ : ', ')
    .map((entry) => entry.trim().replace(/^[-•*]\s+/, ''))
    .filter(Boolean);
  if (paths.length === 0 || paths.length !== Number(ending?.[1])) return null;
  if (!paths.every((path) => /[/\\]/.test(path))) return null;
  return { lead, files: paths.map(splitPath) };
}

function splitPath(path: string) {
  const start = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1;
  return { dir: path.slice(0, start), name: path.slice(start) || path };
}
