import { Fragment, type ReactNode } from 'react';

/** Draws the pieces of a parsed text one after another. Their places never change, so these are their keys. */
export function inOrder<Piece>(pieces: readonly Piece[], draw: (piece: Piece) => ReactNode): ReactNode[] {
  // biome-ignore lint/suspicious/noArrayIndexKey: a text's pieces are never reordered
  return pieces.map((piece, place) => <Fragment key={place}>{draw(piece)}</Fragment>);
}
