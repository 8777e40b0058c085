/*
 * Checks what counts as out of sight: marks for hiding in the XML of office files, and cells with
 * a wide gap before them, in XML or in plain text.
 */
import { expect, test } from 'vitest';
import { writeWorkbook } from '#platform/file-formats';
import { ZipReader } from '../workbooks/zip-reader.ts';
import { hasFarCells, hidesWords } from './hidden-words.ts';

const cells = (...places: string[]) => places.map((place) => `<c r="${place}" t="s"><v>1</v></c>`).join('');

// Column GR is number 7 * 26 + 18 = 200, so 198 after B, where 25 is the most. From row 1 to 900
// is more than the 60 allowed. J12 leaves gaps of 8 columns and 9 rows, which is fine.
test.each([
  ['<sheet name="More" sheetId="2" state="veryHidden"/>', true],
  ['<sheet name="More" state="&#104;idden"/>', true],
  ['<sheet name="hidden" state="visible"/>', false],
  ['<col min="2" max="2" width="0.3"/>', true],
  ['<col min="2" max="2" width="10.3" hidden="0"/>', false],
  ['<row r="3" hidden="1">', true],
  ['<definedName name="_xlnm._FilterDatabase" hidden="1">', false],
  ['<numFmt numFmtId="164" formatCode=";;;"/>', true],
  ['<w:rPr><w:vanish/></w:rPr>', true],
  ['<w:vanish w:val="false"/>', false],
  [cells('A1', 'B1', 'GR2'), true],
  [cells('A1', 'B1', 'B900'), true],
  [cells('A1', 'B3', 'J12'), false],
])('%s hides something: %s', (xml, hides) => {
  expect(hidesWords(xml)).toBe(hides);
});

// The first has a cell in column 201, the second one in row 102, 100 below the last. In the third,
// the 70 names in the first line leave no gap between columns.
test.each([
  [`Day${','.repeat(200)}\nMonday${','.repeat(200)}482 913`, true],
  [`Day\nMonday${'\n'.repeat(100)}482 913`, true],
  // A table for an address book names all of its columns, and fills in few.
  [`${Array.from({ length: 70 }, (_, at) => `Field ${at}`).join(',')}\nAna${','.repeat(69)}x`, false],
])('table %# has cells far away: %s', (table, isFar) => {
  expect(hasFarCells(table)).toBe(isFar);
});

test('an ordinary workbook hides nothing', async () => {
  const rows = Array.from({ length: 100 }, (_, at) => [String(at), 'Tea']);
  const archive = new ZipReader(Uint8Array.from(await writeWorkbook(['No.', 'What'], rows)), 1e7);
  for (const name of archive.names) expect(hidesWords((await archive.text(name)) ?? '')).toBe(false);
});
