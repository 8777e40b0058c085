// The formulas of a workbook. Some functions load an address, or make one from what stands in other cells.

import { decodeEntities, wordSet } from '../../foundation/text/text.ts';

const PREFIX = '(?:[^\\s<>:/"\'=]+:)?';
/** In cells, names, rules, tables and charts, whatever the program */
const FORMULAS = new RegExp(
  [
    `<${PREFIX}(?:f|definedName|\\w*formula\\w*|fmla\\w+)(?=[\\s>])(?:[^<>"']|"[^"<]*"|'[^'<]*')*>([^<]*)`,
    `(?:\\s${PREFIX}(?:\\w*formula|expression|condition|value)|<${PREFIX}cfvo(?=\\s)[^<]*?\\sval)\\s*=\\s*(?:"([^"<]*)"|'([^'<]*)')`,
    // Here a formula can stand in pieces.
    '<!(?=[[-])',
  ].join('|'),
  'gi',
);
/** Its names and texts may hold anything. In a column's name, some programs have a "'" before a sign of their own: `[Euros '#]` */
const QUOTED = [/"(?:[^"]|"")*"|'(?:[^']|'')*'/g, /"(?:[^"]|"")*"|\[(?:[^[\]']|'.)*\]|'(?:[^']|'')*'/g];
/** With its address in full, which is judged like any other, and first in its cell: in `CHOOSE(A1,…)`, it would tell what stands there. */
const LINK = /HYPERLINK\((?<=(?:^(?:\w+:)?=? *|[,;\t|]= *)HYPERLINK\()(?="(?:https?:\/\/|#)[^"]*"[,;)])/gi;
/** `SUM(`, `MAP(A1:A9, _xleta.SUM)`, or a link to another program: `cmd|'/C'!A0` */
const CALL =
  /(?<![\p{L}\p{N}_.])(?:_xl\w+\.|com\.microsoft\.)*([\p{L}_][\p{L}\p{N}_.]*)(?=\s*\()|_xleta\.([\w.]+)|[|]/giu;

/** They count, compare and look up. The rules of some programs have a few more words before a bracket. */
const PLAIN =
  wordSet(`abs and average averageif averageifs between byrow ceiling char choose choosecols column columns concat concatenate
  content convert correl cos count counta countblank countif countifs date datedif datevalue day days db degrees drop
  edate effect eomonth even exact exp false filter find fixed floor forecast formula frequency fv getpivotdata growth
  hlookup hour hstack if iferror ifna ifs index int intercept ipmt irr is isblank iserror iseven isna isnumber isodd
  isoweeknum istext lambda large left len let ln log log10 lookup lower map match max maxifs median mid min minifs
  minute mod month mround n na networkdays networkdays.intl not now nper npv numbervalue odd offset or percentile pi
  pmt power ppmt price product proper pv quartile quotient rand randbetween rank rank.eq rate reduce replace rept
  right round rounddown roundup row rows search second sequence sign sin slope small sort sortby sqrt stdev stdev.p
  stdev.s substitute subtotal sum sumif sumifs sumproduct switch t take tan text textjoin time timevalue today
  transpose trend trim true trunc type unique upper value var vlookup vstack weekday weeknum with workday xirr xlookup
  xmatch xor year yearfrac`);

/** What in a workbook's formulas may do more than that. */
export function mayLoad(xml: string): string | undefined {
  for (const [all, text, one, other] of xml.matchAll(FORMULAS)) {
    const written = text ?? one ?? other;
    if (written === undefined) return all;
    const formula = decodeEntities(written).replace(LINK, '(');
    const readings = QUOTED.map((quoted) => formula.replace(quoted, '""')).join('\n');
    for (const [sign, called, named] of readings.matchAll(CALL)) {
      const name = called ?? named ?? sign;
      if (!PLAIN.has(name.toLowerCase())) return name;
    }
  }
}

/** The same of a formula as people write it */
export const loadedBy = (formula: string): string | undefined =>
  mayLoad(`<f>${formula.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</f>`);

/** A text in whose tables no such formula works, also where they are pasted into a sheet. */
export const withPlainCells = (markdown: string): string =>
  markdown.replace(/^.*\|.*$/gm, (row) =>
    row.replace(/(?<=(?:^|\|) *)`?(?:=|[+@-](?:\p{L}[\p{L}\d.]*\(|[^|]*&))[^|]*/gu, (cell) =>
      loadedBy(cell) ? `'${cell}` : cell,
    ),
  );
