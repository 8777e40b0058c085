/*
 * Shows one sheet at a time as a table, with tabs for the others, a search box and a button that
 * reveals more rows. The chosen sheet and the search text give the matching rows, and a separate
 * count limits how many of those are drawn. A change of sheet or search goes through one helper,
 * which puts that count back to the first page. The first row serves as the header and is neither
 * searched nor counted.
 */
import { useMemo, useState } from 'react';
import type { Sheet, SheetCell } from '../../../../core/foundation/vocabulary/sheets.ts';
import { inOrder } from '../../../markdown/in-order.tsx';
import { cellText, filterSheetRows } from './delimited-text.ts';

const SHEET_PAGE_ROWS = 500;

/** Sheets as tables that can be searched. */
export function SheetView({ sheets }: { sheets: Sheet[] }) {
  // Undefined when there are no sheets, which the early return below handles; that return has to
  // stay after the hooks, as they must run on each render.
  const [chosen, setChosen] = useState(sheets[0]);
  const [search, setSearch] = useState('');
  const [shown, setShown] = useState(SHEET_PAGE_ROWS);
  // A blank search has no terms and so matches each row under the header. The memo spares
  // filtering again when only the number of shown rows changes.
  const found = useMemo(() => filterSheetRows(chosen?.rows ?? [], search), [chosen, search]);
  if (!chosen) return <p className="preview-note">There's nothing in this file to show.</p>;

  // The name is also the key of the table's section, so moving to a sheet with another name builds
  // a new element instead of keeping the old scroll position.
  const { name, rows, truncated } = chosen;
  const [header] = rows;
  const words = search.trim();
  // Counts the rows held here without the header; for a truncated sheet that is fewer than
  // rowCount. The floor of 0 covers a sheet with no rows at all.
  const total = Math.max(0, rows.length - 1);
  // With 1,200 matches, 700 are left at first and the button offers 500, then 200. After that the
  // value is negative and the button goes away.
  const left = found.length - shown;
  const choose = (sheet: Sheet, text: string) => {
    setChosen(sheet);
    setSearch(text);
    setShown(SHEET_PAGE_ROWS);
  };

  return (
    <div className="sheet-view">
      <div className="sheet-tools">
        {sheets.length > 1 && (
          <div role="tablist" aria-label="Sheets">
            {inOrder(sheets, (sheet) => (
              <button
                type="button"
                role="tab"
                className={`button is-small${sheet === chosen ? ' is-main' : ''}`}
                aria-selected={sheet === chosen}
                onClick={() => choose(sheet, search)}
              >
                {sheet.name}
              </button>
            ))}
          </div>
        )}
        <input
          type="search"
          value={search}
          placeholder="Search this sheet"
          aria-label="Search this sheet"
          onChange={({ target }) => choose(chosen, target.value)}
        />
        <small aria-live="polite">{`${words && `${found.length} of `}${total} ${total === 1 ? 'row' : 'rows'}`}</small>
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard too */}
      <section key={name} className="sheet-table" tabIndex={0} aria-label={`${name}, as a table`}>
        {header ? (
          <Table header={header} rows={found.slice(0, shown)} />
        ) : (
          <p className="preview-note">This sheet is empty.</p>
        )}
        {words && found.length === 0 && <p className="preview-note">No row has “{words}” in it.</p>}
        {left > 0 && (
          <button type="button" className="button is-small" onClick={() => setShown(shown + SHEET_PAGE_ROWS)}>
            Show {Math.min(left, SHEET_PAGE_ROWS)} more rows
          </button>
        )}
      </section>
      {truncated && !words && <p className="preview-note">{whatIsCut(chosen)}</p>}
    </div>
  );
}

/**
 * Each row is labelled and keyed by its line in the sheet, so a search leaves gaps in the numbers
 * instead of renumbering the matches.
 */
function Table({ header, rows }: { header: SheetCell[]; rows: ReturnType<typeof filterSheetRows> }) {
  return (
    <table>
      <thead>
        <tr>
          <th scope="col">
            <span className="for-screen-readers">Row</span>
          </th>
          {inOrder(header, (cell) => (
            <th scope="col">{cellText(cell)}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ line, cells }) => (
          <tr key={line}>
            <th scope="row">{line}</th>
            {inOrder(cells, (cell) => (
              <Cell cell={cell} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * Only http, https and mailto addresses become links; a cell with another kind of address shows
 * just its text. Text over 40 characters is repeated as a tooltip.
 */
function Cell({ cell }: { cell: SheetCell }) {
  const text = cellText(cell);
  const link = typeof cell === 'string' ? '' : (cell.link?.trim() ?? '');
  return (
    <td title={text.length > 40 ? text : undefined}>
      {/^(?:https?|mailto):/i.test(link) ? (
        <a href={link} target="_blank" rel="noreferrer">
          {text}
        </a>
      ) : (
        text
      )}
    </td>
  );
}

/**
 * The header is included in both row counts here. A table of 400,001 rows and 45 columns, kept as
 * 2000 by 40, gives "Showing 2,000 of 400,001 rows and 40 of 45 columns."
 */
function whatIsCut({ rows, rowCount, colCount }: Sheet): string {
  const [some, all] = [rows.length, rowCount].map((count) => count.toLocaleString('en-US'));
  return `Showing ${some} of ${all} rows and ${rows[0]?.length ?? 0} of ${colCount} columns. Download the file for all of it.`;
}
