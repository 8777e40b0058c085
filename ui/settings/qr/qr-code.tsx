/*
 * Turns a text into a QR code, drawn as one SVG path on a white square. The drawing is remembered
 * for as long as the text is the same, so a parent that renders every second for its countdown
 * doesn't encode it anew.
 */
import qrcode from 'qrcode-generator';
import { useMemo } from 'react';
import './qr.css';

/** The white around the code, in modules. */
const MARGIN = 3;

export function QrCode({ value, label, size = 264 }: { value: string; label: string; size?: number }) {
  const { modules, squares } = useMemo(() => drawingOf(value), [value]);
  // A code of 25 modules gives 25 + 2 × 3 = 31.
  const side = modules + 2 * MARGIN;
  return (
    <svg
      className="qr-code"
      role="img"
      aria-label={label}
      width={size}
      height={size}
      viewBox={`${-MARGIN} ${-MARGIN} ${side} ${side}`}
      shapeRendering="crispEdges"
    >
      <rect x={-MARGIN} y={-MARGIN} width={side} height={side} fill="#fff" />
      <path d={squares} fill="#000" />
    </svg>
  );
}

function drawingOf(value: string): { modules: number; squares: string } {
  // With 0 the library picks the smallest size that holds the data.
  const code = qrcode(0, 'M');
  code.addData(value, 'Byte');
  code.make();
  const modules = code.getModuleCount();
  let squares = '';
  for (let row = 0; row < modules; row++) {
    // A dark module in row 2, column 5 adds `M5 2h1v1h-1z`, a square of side 1.
    for (let column = 0; column < modules; column++)
      if (code.isDark(row, column)) squares += `M${column} ${row}h1v1h-1z`;
  }
  return { modules, squares };
}
