// A table program works out what begins with one of a few signs, whoever wrote it: that can load an address or run a program.

import { loadedBy } from './formulas.ts';

const SIGN = '[=+@＝＋＠－-]';
const BLANK = '[ \\xa0\\ufeff]*';
/** "-5", "+351 912 555 733", "--". Behind anything but a digit, a quote begins a text, and more may follow: `+","&A1` */
const NUMBER =
  '[+-](?:[\\d .%€$£+-]*(?=[,;\\t\\r\\n]|$)|[\\d .%€$£+-]*\\d[ .%€$£]*(?="(?:[,;\\t|\\r\\n]|$)))';
/** What only counts, compares and looks up, in several languages; else a "(" follows a sign. None takes another function's name. */
const COUNTS = `(?<![\\p{L}\\p{N}._])(?:${[
  'S[OU]MM?[AE]?|(?:SUM|COUNT|AVERAGE)(?:IFS?|A)?|SUMPRODUCT|MIN|MAX|MEDIAN|ROUND(?:UP|DOWN)?|INT|MOD|ABS|RANK|PMT',
  'IF|IFS|IFERROR|AND|OR|NOT|WENN|S[IE]|[VHX]LOOKUP|SVERWEIS|INDEX|MATCH|TODAY|HEUTE|HOY|HOJE|OGGI|NOW|DATE|YEAR|MONTH|DAY|DAYS|WEEKDAY',
].join('|')})\\(|(?<=[=+*/^(,;<>-] *)\\(`;
/** A few words within a formula: `""Tea""` */
const WORDS = '""[\\p{L}\\p{N} .%€]*""(?!")';
/** It takes one of them to load or run anything: a function, another table, another program. */
const OTHERS = '"(（!！#＃|｜\\r\\n';

/** Nobody knows which sign parts the cells where the table is opened. In the first of a line, the whole line may be one. */
const RISKY = [',', ';', '\\t', '\\|', ''].map((comma) => {
  const end = `(?=[${comma}\\r\\n]|$)`;
  const bare = `(?:${COUNTS}|[^${comma}${OTHERS}])*${end}`;
  const quoted = `(?:${COUNTS}|${WORDS}|[^${OTHERS}])*"${end}`;
  const start = `${comma || '^'}${BLANK}`;
  // From a sign backwards: else all that may stand before one is looked through again from each comma.
  return new RegExp(
    `(?=${SIGN})(?:(?<=${start})(?!${NUMBER}|${bare})|(?<=${start}"["\\s]*)(?!${NUMBER}|${quoted}))`,
    'gimu',
  );
});

/** A first line that has the cells parted by any other sign */
const HAS_OWN_COMMA = /^(?:[\s"']*sep=(?![,;\t|](?:["\s]|$)).*\n?)+/i;
/** Begins another kind of table, whatever its file is called: there a formula has no sign. */
const IS_NO_TABLE = /^ID(?=;.*[\r\n]C;)/s;

/** A table in which only numbers, sums and the like are worked out: all else that could be a formula is text. */
export const withoutFormulas = (table: string): string =>
  RISKY.reduce(
    (text, risky) => text.replace(risky, "'"),
    table.replace(HAS_OWN_COMMA, '').replace(IS_NO_TABLE, '"ID"'),
  );

/** What in a table's formulas may do more than count, compare and look up, whatever parts the cells */
export function loadingIn(table: string): string | undefined {
  if (HAS_OWN_COMMA.test(table) || IS_NO_TABLE.test(table)) return table.slice(0, 3);
  for (const line of table.split(/[\r\n]+/)) {
    const [, formula] =
      (withoutFormulas(line) === line ? /[=＝](.*)/ : /[=+@＝＋＠－-](.*)/).exec(line) ?? [];
    const called = formula && loadedBy(formula);
    if (called) return called;
  }
}

/** Nobody looks for more behind so many empty ones. */
const MOST_EMPTY = { columns: 25, rows: 60 };

/** Whether something stands so far away from all else that nobody looks for it. */
export function hasFarCells(table: string): boolean {
  const lines = table.split(/\r?\n/);
  return [',', ';', '\t', '|'].some((comma) => {
    const rows = new Set<number>();
    const columns = new Set<number>();
    for (const [row, line] of lines.entries())
      for (const [column, cell] of line.split(comma).entries())
        if (/[^\s,;|"]/.test(cell)) {
          rows.add(row + 1);
          columns.add(column + 1);
        }
    return hasGap(columns, MOST_EMPTY.columns) || hasGap(rows, MOST_EMPTY.rows);
  });
}

function hasGap(places: Iterable<number>, most: number): boolean {
  const sorted = [0, ...places].sort((a, b) => a - b);
  return sorted.some((place, at) => place - (sorted[at - 1] ?? 0) > most);
}
