// What a click does to others, by the name of what it presses, in the languages that Kelvo's owners write most. Whatever
// has another name is left to the reviewer.

import type { Effect } from '../../foundation/vocabulary/effects.ts';

const SENDS = [
  'send(?: (?:it|now|e-?mail|mail|message|reply|money|payment))?|post(?: now)?|publish(?: now)?|tweet',
  '(?:jetzt |nachricht |e-?mail )?(?:ab)?senden|veröffentlichen|posten',
  'envoyer(?: le message)?|publier|enviar(?: mensa(?:je|gem))?|publicar|invia(?: messaggio)?|pubblica',
  '(?:bericht )?(?:verzenden|versturen)|plaatsen',
].join('|');

const PAYS = [
  '(?:buy|order|pay)(?: it)? now|pay|submit order|place (?:your |my )?order(?: and pay)?',
  '(?:complete|confirm)(?: and pay| (?:your )?(?:order|purchase|payment))',
  '(?:jetzt |zahlungspflichtig )?(?:kaufen|bestellen|bezahlen)|bestellung aufgeben',
  'acheter(?: maintenant)?|payer(?: maintenant)?|passer (?:la|ma) commande',
  '(?:comprar|pagar)(?: ahora| agora)?|realizar pedido|finalizar compra',
  '(?:acquista|paga)(?: ora)?|(?:nu )?(?:kopen|betalen|bestellen)',
].join('|');

/** A shortcut or an amount may follow: "Send (Ctrl-Enter)", "Pay €41.20". */
const named = (names: string) => new RegExp(`^(?:${names})(?:[^\\p{L}]*$|\\s*[(\\u202a\\d€$£])`, 'iu');

const EFFECTS: [RegExp, Effect][] = [
  [named(PAYS), 'purchase'],
  [named(SENDS), 'communicate'],
];

export function effectOfClick(name: string): Effect {
  return EFFECTS.find(([names]) => names.test(name.trim()))?.[1] ?? 'modify';
}
