/*
 * Checks what a file's name, type and size turn into on screen, which actions it is offered, and
 * what is said when opening fails.
 */
import { expect, test } from 'vitest';
import { splitExtension } from '../../../core/foundation/text/file-names.ts';
import { fileActions, fileExtension, fileKindInfo, fileOpenError, formatBytes } from './files.ts';

// The first name loses its trailing dot and space before its extension is read, and a dot in a
// folder's name counts for nothing. "Plan.XLSX" shows that a known extension wins over the stated
// type.
test.each([
  ['C:\\Work\\report.final. ', '', 'final', 'FINAL file'],
  ['.profile', 'text/plain', '', 'Text'],
  ['notes/Plan.XLSX', 'application/pdf', 'xlsx', 'Spreadsheet'],
  ['a.b/photo', 'image/heic', '', 'Image'],
  ['all.zip', '', 'zip', 'Zip file'],
  ['thing', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', '', 'Document'],
])('%s (%s) has the extension "%s" and is called %s', (path, type, extension, label) => {
  expect(fileExtension(path)).toBe(extension);
  expect(fileKindInfo(path, type).label).toBe(label);
});

test('a computer opens only files that cannot run anything', () => {
  expect(fileActions('plan.pdf', true, false)).toEqual(['open', 'show', 'download']);
  // Only the last extension counts, also behind a trailing dot, and a name without one is not on
  // the list either.
  for (const name of ['plan.pdf.exe', 'plan.exe.', 'macro.xlsm', 'page.html', 'run'])
    expect(fileActions(name, true, false)).toEqual(['show', 'download']);
  expect(fileActions('plan.pdf', false, false)).toEqual(['download']);
  expect(fileActions('plan.pdf', false, true)).toEqual([]);
});

test('a name splits at a short last extension', () => {
  expect(splitExtension('a.tar.gz')).toEqual({ stem: 'a.tar', ext: '.gz' });
  expect(splitExtension('.env')).toEqual({ stem: '.env', ext: '' });
  expect(splitExtension('Dr. Who')).toEqual({ stem: 'Dr. Who', ext: '' });
});

// 999,999 bytes would round to 1000 KB, so they move on to 1 MB. Terabytes are the last unit and
// simply grow.
test.each([
  [1, '1 byte'],
  [999, '999 bytes'],
  [1500, '1.5 KB'],
  [999_999, '1 MB'],
  [12_345_678, '12 MB'],
  [5e15, '5,000 TB'],
  [-1, ''],
  [null, ''],
])('%s bytes read "%s"', (bytes, words) => {
  expect(formatBytes(bytes, 'en')).toBe(words);
});

// A message of 121 characters is one too long to be shown, and an error without a status is taken
// as worth another try.
test.each([
  [{ status: 404, message: 'No.' }, "Couldn't find that file. It may have been moved or removed."],
  [{ status: 409, message: ' Busy. ' }, 'Busy.'],
  [{ status: 500, message: 'x'.repeat(121) }, "Couldn't open that file."],
  [new TypeError('network'), "Couldn't open that file. Try again."],
])('%o is told as "%s"', (error, words) => {
  expect(fileOpenError(error)).toBe(words);
});
