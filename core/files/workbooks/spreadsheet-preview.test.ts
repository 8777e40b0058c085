/*
 * Builds small workbooks in memory with the zip fixture, runs them through previewWorkbook, and
 * compares the resulting sheets or the error message. The first test covers layout, links and
 * limits on one sheet, the second covers number formats, and the last covers refusals. Each case
 * builds its own archive, so no state passes between them.
 */
import { expect, test } from 'vitest';
import { zip } from '../../../tests/fixtures/zip.ts';
import { previewWorkbook } from './spreadsheet-preview.ts';

/**
 * Both listed sheets lead to the same part, so a hidden sheet that slipped through would show up
 * as a second result. The xf in cellStyleXfs is a decoy: if it were counted, style 1 would no
 * longer be the date format.
 */
const workbook = (sheet: string) =>
  zip({
    'xl/workbook.xml':
      '<sheets><sheet name="A > B" r:id="r1"/><sheet name="Aside" state="hidden" r:id="r1"/></sheets>',
    'xl/_rels/workbook.xml.rels': '<Relationship Id="r1" Target="worksheets/one.xml"/>',
    'xl/sharedStrings.xml':
      '<!DOCTYPE s [<!ENTITY big "BIG">]><si><r><t>Tea &amp; </t></r><r><t>&big;</t></r></si>',
    'xl/styles.xml':
      '<cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="14"/></cellXfs>',
    'xl/worksheets/_rels/one.xml.rels': '<Relationship Id="l1" Target="https://tea.test/"/>',
    'xl/worksheets/one.xml': sheet,
  });

test('cells stand in their places, and read as a spreadsheet shows them', async () => {
  const { sheets } = await previewWorkbook(
    workbook(`<row r="1"><c r="A1" t="s"><v>0</v></c><c r="C1" t="b"><v>1</v></c></row>
      <x:row r="3"><x:c s="1"><x:v>46023</x:v></x:c><c><f>0.1+0.2</f><v>0.30000000000000004</v></c></x:row>
      <row r="900000"><c r="A900000" t="inlineStr"><is><t>Far</t></is></c></row><hyperlink ref="A1" r:id="l1"/>`),
  );
  const rows = [
    [{ v: 'Tea & &big;', link: 'https://tea.test/' }, '', 'TRUE'],
    ['', '', ''],
    ['2026-01-01', '0.3', ''],
  ];
  // Row 900000 raises rowCount although its cell isn't kept.
  expect(sheets).toEqual([{ name: 'A > B', rows, rowCount: 900_000, colCount: 3, truncated: true }]);
});

test.each([
  ['[h]:mm', 41.25 / 24, '41:15'],
  ['[Red][hh]:mm:ss;@', 100.5 / 24, '100:30:00'],
  ['[mm]:ss', 1 / 16, '90:00'],
  ['[h]:mm', -1.5 / 24, '-1:30'],
  ['h:mm AM/PM', 41.25 / 24, '17:15'],
  ['mm:ss', 302 / 86_400, '05:02'],
  ['d mmm h:mm', 46023.5, '2026-01-01 12:00'],
  ['0.0" hours"', 41.25, '41.25'],
])('the format %s shows %d as %s', async (format, value, shown) => {
  // The format stands in a double-quoted attribute, so its own quotes have to be escaped.
  const { sheets } = await previewWorkbook(
    zip({
      'xl/workbook.xml': '<sheet name="Hours" r:id="r1"/>',
      'xl/_rels/workbook.xml.rels': '<Relationship Id="r1" Target="one.xml"/>',
      'xl/styles.xml': `<numFmt numFmtId="164" formatCode="${format.replaceAll('"', '&quot;')}"/>
        <cellXfs><xf numFmtId="164"/></cellXfs>`,
      'xl/one.xml': `<row r="1"><c r="A1" s="0"><v>${value}</v></c></row>`,
    }),
  );
  expect(sheets[0]?.rows).toEqual([[shown]]);
});

// 41,000,000 spaces pack small but unpack past the limit of 40,000,000 bytes.
test.each([
  ['too big', () => workbook(' '.repeat(41_000_000))],
  ['nothing in it', () => workbook('<row r="1"><c r="A1" s="1"/></row>')],
  ["doesn't look like", () => new Uint8Array(5)],
])('a workbook is refused with "%s"', async (sentence, bytes) => {
  await expect(previewWorkbook(bytes())).rejects.toThrow(sentence);
});
