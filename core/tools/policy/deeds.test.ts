/*
 * Checks which requests count as orders that words alone can't fulfil, and which ones talk can
 * satisfy. Each table row packs several requests into one string, split at the bars and judged one
 * by one.
 */
import { expect, test } from 'vitest';
import { ordersDeed } from './deeds.ts';

test.each([
  'Pay the electricity bill|Buy two tickets|Order more cat food|Book me a flight to Rome|Cancel my gym contract',
  'Put the dentist on Friday at 10 into my calendar|Add milk to the shopping list|Lights off!|Let Ana in',
  "Can you turn off the lights?|I'm going to bed, lock the door please|Open the garage|Turn it off",
  'Renew my passport and tell me what it costs|Schließ die Haustür ab|Kannst du das Licht im Bad ausmachen?',
  'Kündige meinen Handyvertrag|Éteins le four|Cierra la puerta|Spegni il forno|Desliga o forno|Doe het licht uit',
])('only a tool can do any of this: %s', (orders) => {
  // The second argument names the request in a failure, since the row's title shows all of them.
  for (const order of orders.split('|')) expect(ordersDeed(order), order).toBe(true);
});

// Many lines are near misses of the first table: "Cancel that" lacks an article or number after
// the verb, "Close your eyes" names nothing of a house, and "Order the planets by size" is ruled
// out by its "by".
test.each([
  "Should I lock the door?|I locked the door|Rent paid|Don't lock the door|Can I cancel my contract?|Did you pay the bill?",
  'Translate this: lock the door|Translate "lock the door" into French|My boss said to close the office early',
  'Order the planets by size|Book tips for Rome|Cancel that|Pay attention to the tone|Turn this into a poem|Switch to German',
  'Close your eyes|Close the topic|Open with a joke|Delete the last sentence|Add a line to the poem|Change it to blue',
  'Have a nice day|Make a packing list for Rome|Set a timer for 5 minutes|Remind me to pay the rent|Ferme les yeux|Apri gli occhi',
])('words are enough for any of this: %s', (talk) => {
  for (const line of talk.split('|')) expect(ordersDeed(line), line).toBe(false);
});
