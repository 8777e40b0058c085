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

export function kindWords(type: string, name: string): string {
  const text = `${type}\n${name}`.toLowerCase();
  return KINDS.find(([matches]) => matches.test(text))?.[1] ?? 'file';
}
