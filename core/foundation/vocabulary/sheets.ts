// A table as a preview shows it, whether it came from a workbook or from a CSV file.

export type SheetCell = string | { v: string; link?: string };

export interface Sheet {
  name: string;
  /** The first is the header; all are equally long. */
  rows: SheetCell[][];
  /** Of the whole sheet, also what is cut away. */
  rowCount: number;
  colCount: number;
  truncated: boolean;
}

export interface WorkbookPreview {
  sheets: Sheet[];
}

export const SHEET_LIMITS = { rows: 2000, columns: 40 } as const;

/** Cuts and fills the rows to one width. `rowCount` and `colCount` tell of the whole sheet. */
export function sheetOf(name: string, rows: SheetCell[][], rowCount: number, colCount: number): Sheet {
  const length = Math.min(colCount, SHEET_LIMITS.columns);
  const shown = rows
    .slice(0, SHEET_LIMITS.rows)
    .map((row) => Array.from({ length }, (_, at) => row[at] ?? ''));
  return { name, rows: shown, rowCount, colCount, truncated: shown.length < rowCount || length < colCount };
}

/** Whether the core reads this file for a preview. */
export function isWorkbook({ name, type }: { name: string; type: string }): boolean {
  return type.includes('spreadsheetml') || /\.xls[xm]$/i.test(name);
}
