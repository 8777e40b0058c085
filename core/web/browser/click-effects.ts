// What a click does to others, by the name of what it presses, in the languages that Kelvo's owners write most: English,
// German, French, Spanish, Portuguese, Italian and Dutch. A button with another name asks, too, unless it is usual.

import { PRICE } from '../../foundation/text/prices.ts';
import { domainOf, wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Effect } from '../../foundation/vocabulary/effects.ts';
import { CONFIRMS } from '../../tools/made-up-addresses.ts';
import { isWebmail } from '../../tools/what-was-read.ts';

const PAYS =
  wordSet(`buy purchase pay transfer withdraw donate spenden donner donar doar dona doneren kaufen bestellen bezahlen zahlen überweisen zahlungspflichtig kostenpflichtig
  acheter achetez payer payez comprar compra compre pagar paga pague acquista acquistare comprare pagare
  kopen koop bestel betalen betaal`);

const SENDS = wordSet(`send publish senden absenden abschicken veröffentlichen envoyer envoyez publier
  enviar envía envia publicar invia inviare pubblica pubblicare verzenden verzend versturen verstuur
  share invite teilen einladen partager inviter compartir invitar compartilhar convidar condividi invita delen uitnodigen`);

export const DELETES =
  wordSet(`delete löschen supprimer eliminar borrar apagar excluir elimina eliminare cancella verwijderen
  verwijder empty leeren vider vaciar esvaziar svuota`);

/** These do it only where nothing else is said: "Comment settings", "Order history". */
const POSTS = wordSet('post tweet comment kommentieren commenter comentar commenta posten plaatsen');
const ORDERS = wordSet('order commander pedir ordina');

const AGREES =
  wordSet(`ok okay yes done ja oui sí si sim sure confirm continue proceed next submit bestätigen fortfahren weiter confirmer
  continuer suivant valider confirmar continuar siguiente seguinte conferma continua avanti bevestigen doorgaan volgende`);

/** What these get for an owner costs what stands beside it, whatever it is: "Book royal suite" */
const GETS =
  wordSet(`book reserve renew upgrade join topup buchen buche reservieren reserviere verlängern aufladen réserver réserve
  renouveler recharger reservar reserva renovar recargar carregar prenota prenotare rinnova ricarica boek boeken reserveer
  reserveren verleng opwaarderen`);

/** What pays only together with a word of the next list, or beside a price: "Confirm transfer", "Order now" */
const SETTLES = new Set([
  ...GETS,
  ...wordSet(`now confirm complete finish finalize finalise place submit approve authorize authorise
  jetzt sofort bestätigen abschließen aufgeben ausführen freigeben
  maintenant confirmer valider passer finaliser ahora ya agora confirmar finalizar completar realizar fazer tramitar
  ora subito conferma confermare completa completare effettua nu bevestigen bevestig afronden`),
]);

const PAID =
  wordSet(`order payment money booking reservation subscription subscribe trade bid bet gebot reservierung abonnement abo réservation abonner reserva suscripción assinatura prenotazione reservering bestellung kauf zahlung überweisung buchung
  commande commander achat paiement virement pedido pedir pago pagamento transferencia transferência
  ordine ordina acquisto bonifico bestelling aankoop betaling overboeking overschrijving geld argent dinero dinheiro denaro`);

const SUMS =
  wordSet(`amount sum euro euros dollars pounds eur usd gbp chf betrag summe montant somme importe monto suma
  valor montante quantia importo somma bedrag`);

/** With these, a field asks only what something may cost: "Max price (€)" */
const LIMITS = wordSet('price preis prix precio preço prezzo prijs max min maximum minimum');

/** All that such a button says: "Add to basket", "In den Warenkorb". In "Add Eve to cart", somebody may be called that. */
const FILLS_BASKET =
  /^(?:(?:add|put|ajouter|añadir|agregar|adicionar|aggiungi|toevoegen) )?(?:(?:to|into|in|zum|au|al|a la|alla|ao|aan|naar)(?: (?:the|my|your|den|die|meinen?|mon|ma|mi|il|o|het|de))? )?(?:basket|cart|(?:shopping )?bag|trolley|warenkorb|einkaufswagen|panier|carrito|cesta|carrinho|cesto|carrello|winkelwagen|mandje)(?: legen| hinzufügen)?$/iu;

const KNOWN = new Set([PAYS, SENDS, POSTS, DELETES, AGREES, SETTLES, PAID].flatMap((list) => [...list]));

/** Pay "with PayPal", Pay "€41.20", Send "(Ctrl-Enter)" */
const WHAT_FOLLOWS = /(?: (?:with|using|by|via|mit|per|avec|par|con|com|met) |[(\d\p{Sc}]).*$/isu;

/**
 * Whether a link out of a letter may let somebody in elsewhere. Its name seldom tells, so its site has to be one that the owner
 * wants to get to.
 */
export const leavesLetter = (page: string, link: string, isWanted: boolean): boolean =>
  isWebmail(domainOf(page)) && (!isWanted || CONFIRMS.test(link));

/**
 * A button does what it is called, whatever it adds: "Buy tickets", "Agree and pay". Of links only those count that say nothing
 * else: "Buying guide" and "Pay-as-you-go plans" lead on.
 */
export function effectOfClick(name: string, isButton = false): Effect {
  // Invisible marks, such as where a long word may break, and pictures
  const plain = name.replace(/^\P{L}+|\p{Cf}/gu, '');
  const words = wordsOf(plain.replace(WHAT_FOLLOWS, ''));
  const saysNothingElse = words.every((word) => KNOWN.has(word));
  if (isButton && saysNothingElse && ORDERS.has(words[0] ?? '')) return 'purchase';
  if (saysNothingElse) return effectOfWords(isButton ? wordsOf(plain) : words, plain);
  if (!isButton) return 'modify';
  return effectOfWords(
    wordsOf(plain).filter((word) => [PAYS, SENDS, DELETES].some((list) => list.has(word))),
    '',
  );
}

/** Whether nothing but a sum stands there: "US$ 5000", "20 euros" */
export const isBareSum = (text: string): boolean =>
  PRICE.test(text) && text.replace(PRICE, '').replace(/\P{L}/gu, '').length < 3;

/** Whether a field is for a sum, by its name or what it holds: "Amount: 20", "Top up: € 20" */
export function isSum(field: string): boolean {
  const [name = '', ...held] = field.split(': ');
  const words = wordsOf(name);
  const isMoney = /\p{Sc}/u.test(name) || words.some((word) => SUMS.has(word)) || isBareSum(held.join(': '));
  return isMoney && !words.some((word) => LIMITS.has(word));
}

/** "Confirm entry", "Order breakfast" */
export const settles = (name: string): boolean =>
  wordsOf(name).some((word) => SETTLES.has(word) || ORDERS.has(word));

/** What is put there can still be taken out: its "amount" is how many of it there are. */
export const fillsBasket = (name: string): boolean => FILLS_BASKET.test(name.trim());

/** What a Yes does to a question that a page asks: "Do you really want to delete this?" */
export const effectOfYes = (question: string): Effect => effectOfWords(wordsOf(question), question);

function effectOfWords(words: string[], written: string): Effect {
  const says = (list: Set<string>) => words.some((word) => list.has(word));
  const isPaid = says(PAID) || /\p{Sc}/u.test(written);
  if (says(PAYS) || (isPaid && (says(SETTLES) || says(SENDS) || says(POSTS)))) return 'purchase';
  if (says(DELETES)) return 'delete';
  return says(SENDS) || says(POSTS) ? 'communicate' : 'modify';
}
