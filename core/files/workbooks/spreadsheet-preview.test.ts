import { deflateRawSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { previewWorkbook } from './spreadsheet-preview.ts';

/** Just what a reader needs of a zip file; it says nothing true of the sizes after unpacking. */
function zip(entries: Record<string, string>): Uint8Array<ArrayBuffer> {
  let [contents, directory] = [Buffer.alloc(0), Buffer.alloc(0)];
  for (const [name, text] of Object.entries(entries)) {
    const [packed, entry] = [deflateRawSync(text), Buffer.alloc(46)];
    entry.writeUInt32LE(0x02014b50);
    entry.writeUInt16LE(8, 10);
    entry.writeUInt32LE(packed.length, 20);
    entry.writeUInt16LE(name.length, 28);
    entry.writeUInt32LE(contents.length, 42);
    directory = Buffer.concat([directory, entry, Buffer.from(name)]);
    contents = Buffer.concat([contents, Buffer.alloc(30), packed]);
  }
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50);
  end.writeUInt32LE(contents.length, 16);
  return new Uint8Array(Buffer.concat([contents, directory, end]));
}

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

test.each([
  ['too big', () => workbook(' '.repeat(41_000_000))],
  ['nothing in it', () => workbook('<row r="1"><c r="A1" s="1"/></row>')],
  ["doesn't look like", () => new Uint8Array(5)],
])('a workbook is refused with "%s"', async (sentence, bytes) => {
  await expect(previewWorkbook(bytes())).rejects.toThrow(sentence);
});
