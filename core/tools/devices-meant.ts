// Which thing in the house an owner means, and whether it is to go on or off: a song that plays there can have any title.

import type { Store } from '../foundation/storage/store.ts';
import { BESIDE, TO } from './policy/order-words.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { says } from './policy/requests.ts';
import { fits, means, ordersAbout, thingsIn, thingsOrdered } from './spoken-of.ts';

/** Behind these stands where it is: "the light above the oven". But "turn on the light" */
const WHERE = new RegExp(
  `(?<=^\\S+ .*) (?<!^\\S+ )(?:${TO}|${BESIDE}|above|over|under|below|behind|next|near|beside|über|unter|neben|hinter|vor|im|am|bei|beim|vom|von|auf|du|des|del?|della|do|da|sur|sous|dans|en|nella?|em|na|van|op|boven|naast|that|which) `,
  'iu',
);

const isOff = says(
  'off|close|shut|down|stop|pause|aus|ab|zu|runter|(?:aus|ab|zu)\\p{L}{3,}en|éteins|ferme|apaga|cierra|baja|spegni|chiudi|abbassa|desliga|fecha|uit|dicht',
);
const isOn = says(
  'on|open|up|start|resume|an|ein|auf|hoch|(?:an|ein|auf)\\p{L}{3,}en|allume|ouvre|enciende|abre|sube|accendi|apri|alza|liga|acende|aan',
);
/** In "Turn off the light on the porch", "on" tells only where. */
const wayOf = (text: string) => (isOff(text) ? 'off' : isOn(text) ? 'on' : undefined);

/** Whether they order just this of that device. Of "the oven light", the last word says what it is. */
export function isDeviceMeant(
  store: Store,
  turn: OwnersTurn,
  tool: string,
  name: string,
  others: string[],
): boolean {
  const does = wayOf(tool.replace(/^.*?__/, '').replace(/(?<=[a-z])(?=[A-Z])|_/g, ' '));
  let way = wayOf('');
  const isOrdered = ordersAbout(store, turn).some((order) => {
    // "Turn off the heating and the lights"
    way = wayOf(order) ?? way;
    const what = thingsIn(order.split(WHERE, 1).join());
    const things = what.length > 0 ? what : thingsIn(order);
    const last = things.findLast((thing) => [name, ...others].some((one) => fits(one)(thing)));
    return last !== undefined && fits(name)(last) && !(does && way && does !== way);
  });
  return isOrdered && means(thingsOrdered(store, turn), name, others);
}
