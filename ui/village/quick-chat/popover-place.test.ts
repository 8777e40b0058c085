/*
 * Places a popover of 340 by 430 in a window of 1000 by 700, once above, once below and once on
 * either side of its anchor.
 */
import { expect, test } from 'vitest';
import { placePopover } from './popover-place.ts';

test.each([
  [500, 600, { left: 355, top: 160, from: 'below' }],
  [0, 20, { left: 12, top: 80, from: 'above' }],
  [100, 300, { left: 160, top: 110, from: 'side' }],
  [900, 300, { left: 550, top: 110, from: 'side' }],
])('by an anchor at %i, %i', (left, top, place) => {
  const anchor = { left, top, width: 50, height: 50 };
  expect(placePopover(anchor, { width: 340, height: 430 }, { width: 1000, height: 700 })).toEqual(place);
});
