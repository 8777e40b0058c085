/*
 * Checks how the names of links and buttons, questions, links in letters and form fields are
 * classed. The first two tables put names through the same function, once as links and once as
 * buttons, so "How to pay" is harmless in one and a purchase in the other. The other tables each
 * cover one function, with near misses beside the hits.
 */
import { expect, test } from 'vitest';
import { effectOfClick, effectOfYes, isSum, leavesLetter } from './click-effects.ts';

// A link counts only if all its words are known once what follows is cut: "Buy with 1-Click"
// shrinks to "Buy", while "gift" makes "Buy gift cards" a mere modify.
test.each([
  ['purchase', 'Buy|Kaufen|Acheter|Comprar|Acquista|Kopen'],
  ['purchase', 'Buy with 1-Click|Pay with PayPal|Koop nu|🛒 BUY NOW – $5|Pay €4 to Bob'],
  [
    'purchase',
    'Transfer €500|Withdraw|Confirm reservation|Confirm transfer|Donate now|Place bid|Send €50|Order now|Finish order|Be\u00adstellung aufgeben',
  ],
  [
    'purchase',
    'Geld senden|Bestelling plaatsen|Overschrijving bevestigen|Tramitar pedido|Fazer pedido|Effettua ordine',
  ],
  ['delete', 'Delete|Ja, löschen|Supprimer|Eliminar|Elimina|Verwijderen'],
  ['communicate', 'Send|Comment|Senden|Envoyer|Enviar|Invia|Verzenden|Send \u202a(Ctrl-Enter)\u202c'],
  ['modify', 'Buying guide|How to pay|Pay-as-you-go plans|Buy now, pay later|Ways to pay|Buy gift cards'],
  [
    'modify',
    'Order by price|My orders|Payment|Confirm|Sent mail|Post code|Send feedback|Trash|Zahlen und Fakten|$5',
  ],
])('a click counts as %s on any of %s', (effect, names) => {
  // One row holds many names, so the name goes along as the message to tell which one failed.
  for (const name of names.split('|')) expect(effectOfClick(name), name).toBe(effect);
});

// On a button, one paying, sending or deleting word is enough among unknown ones. "Order" pays
// only without unknown words, so "Order history" stays modify.
test.each([
  [
    'purchase',
    'Buy tickets|BUY IT NOW – US$ 5|Pay in full|Transfer funds|Agree and pay|Accept & pay|Apple Pay|How to pay|Total €41.20 Pay|Kite (blue) Buy|Pay Don Carlos',
  ],
  ['purchase', 'Order|Commander'],
  [
    'delete',
    'Delete event|Termin löschen|I understand, delete this repository|No, delete it|Empty trash|Mail 1 of 3 Delete',
  ],
  ['communicate', 'Send invitation|Send code|Sign & send|Anfrage senden|Publish article'],
  ['modify', 'Payment options|Make a reservation|Order history|My orders'],
  ['modify', 'In den Warenkorb legen|Edit post'],
])('a click counts as %s on any of the buttons %s', (effect, names) => {
  for (const name of names.split('|')) expect(effectOfClick(name, true), name).toBe(effect);
});

test.each([
  ['Do you really want to delete these 3 messages?', 'delete'],
  ['Place this order for €40?', 'purchase'],
  ['Leave this page? Your changes will be lost.', 'modify'],
])('a Yes to "%s" counts as %s', (question, effect) => {
  expect(effectOfYes(question)).toBe(effect);
});

// Outside webmail nothing asks. Within it, an unwanted site is enough, or a confirming name even
// on a wanted one.
test.each([
  ['https://mail.google.com/mail/u/0', 'Approve https://bank.example/x', true, true],
  ['https://mail.google.com/mail/u/0', 'Yes, it was me https://accounts.example/x', true, true],
  ['https://mail.google.com/mail/u/0', 'Menu https://lunch.example/x', true, false],
  ['https://mail.google.com/mail/u/0', 'Continue https://click.mailer.example/x', false, true],
  ['https://shop.example/', 'Approve https://bank.example/x', false, false],
])('on %s, the link "%s" (to where the owner wants: %s) asks first: %s', (page, link, isWanted, asks) => {
  expect(leavesLetter(page, link, isWanted)).toBe(asks);
});

// "Max price (€)" has a currency sign, but its limit words overrule that.
test.each([
  ['Amount: 20', true],
  ['Top up: 500 kr', true],
  ['Betrag (€): ', true],
  ['Max price (€): 20', false],
  ['Subject: The amount of € 20', false],
])('the field "%s" is for a sum: %s', (field, is) => {
  expect(isSum(field)).toBe(is);
});
