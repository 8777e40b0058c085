// What somebody agrees to hangs on what others wrote. These may show people something else than a vorl reads, or have written more
// elsewhere. So a message says itself to what it agrees, and no card promises to show that.

/** For whoever writes it. */
export const SAY_TO_WHAT =
  'If it agrees to something, it says to what, with the price or the day: “You can have the bike for 400 €.”';

/** On each card of a message. */
export const LOOK_FIRST = 'first read for yourself what they wrote. I may have misread it.';
