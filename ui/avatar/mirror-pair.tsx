import type { ReactNode } from 'react';

/** The drawing and its mirror image about the vertical line at `x`. */
export function mirrorPair(drawing: ReactNode, x = 50): ReactNode {
  return (
    <>
      {drawing}
      <g transform={`translate(${2 * x} 0) scale(-1 1)`}>{drawing}</g>
    </>
  );
}
