// What somebody agrees to hangs on what others wrote. These may show people something else than a vorl reads, or have written more
// elsewhere. So a message says itself to what it agrees, and no card promises to show that.

import type { Store } from '../foundation/storage/store.ts';
import { hearsNobody } from './spoken-of.ts';
import type { DescribeContext } from './tool.ts';

/** For whoever writes it. */
export const SAY_TO_WHAT =
  'If it agrees to something, it says to what, with the price or the day: “You can have the bike for 400 €.”';

/** On the card of a message, unless nobody wrote anything that it could agree to. */
export const lookFirst = (store: Store, turn: Omit<DescribeContext, 'services'>, quoted = false): string[] =>
  quoted || !hearsNobody(store, { ownerMessage: null, ...turn })
    ? ['first read what they wrote yourself.']
    : [];
