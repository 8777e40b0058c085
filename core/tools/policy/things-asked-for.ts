import { peopleIn } from './orders.ts';
import { telling } from './owner-words.ts';
import { says, sentencesOf, withoutCourtesies } from './requests.ts';

/** What holds a number or a code, when the owner asks for it to be passed on: "Send Bob the plumber's number". */
const NUMBERED = [
  'numbers?|codes?|address|phone|mobile|contact|details|references?|bookings?|reservations?|tracking|iban|accounts?|pin|password|wi-?fi',
  'tickets?|invoices?|links?|forward(?! to (?:it|\\S+ing))|adresse|nummern?|telefon\\p{L}*|kontakt\\p{L}*|buchung\\p{L}*|rechnung|konto|passwort|weiterleite\\p{L}*',
  'numéros?|dirección|téléphone|coordonnées|réservation|facture|compte|número|teléfono|datos|reserva|factura|cuenta|código',
  'numero|indirizzo|telefono|dati|prenotazione|fattura|conto|codice|morada|endereço|telefone|dados|fatura|conta|adres|boeking|gegevens|factuur|rekening',
].join('|');

/** "My phone is broken" tells something. */
const IS = "(?:is|are|was|has|have|isn't|doesn't|won't|ist|hat|est|es|é|è|heeft)";

const asksForNumbers = says(`(?:${NUMBERED})(?!(?: \\S+)? ${IS}(?!\\p{L}))`);

/** "It" is what the vorl has just told: "Send that to Bob", "Schick es Bob". */
const PASS_IT_ON = [
  `(?:send|forward|e-?mail|mail|text|pass|give|share|show|save|put|add|note) (?:\\S+ )?(?:it|this|that|these|those|them|both)(?! \\S+ing)`,
  '(?:schick|sende|leite|gib|speicher|trag|setz)\\p{L}* (?:\\S+ )?(?:es|das|sie|beides)|envoie-(?:l[ea]s?|lui)',
  '(?:m[aá]nda|env[ií]a|invia)(?:se|glie)?l[oaei]s?',
].join('|');

/** Whether a text asks for what was just said to be passed on: "Send it to Ana" */
export const passesItOn = says(PASS_IT_ON);

/** Shorter words stand in every letter, and so do these. */
const SHORTEST_THING = 3;
const EVERYWHERE =
  /^(?:wh(?:at|en|ere|ich)|time|date|place|name|wrote|sa(?:ys|id)|there|some|details|address|contact|links?|(?:tele)?phone|codes?|password|passwort|numbers?|nummer|adresse|telefon|n[uú]mero|numéro)$/;
/** "I lost my phone" in "Tell Bob I lost my phone" */
const TOLD = / (?:i|we|he|she|they|ich|wir|dass|je|yo|que|io|che|eu|ik|dat)(?!\p{L}).*/iu;

/**
 * What the owner asks to be passed on, where it holds a number or a code: "plumber" in "Send Bob the plumber's number".
 * Undefined when they don't ask for such a thing.
 */
export function thingsAskedFor(text: string): string[] | undefined {
  const orders = ordersIn(text).filter(asksForNumbers);
  return orders.length > 0 ? orders.flatMap(thingsIn) : undefined;
}

/** The same of any order: nothing in "Tell Ana when I land". */
export const thingsOrdered = (text: string): string[] => ordersIn(text).flatMap(thingsIn);

const ordersIn = (text: string): string[] =>
  sentencesOf(text).map((sentence) => withoutCourtesies(sentence).replace(TOLD, ''));

function thingsIn(order: string): string[] {
  const people = telling(peopleIn(order, true)?.join(' ') ?? '');
  // An order begins with what is to be done.
  return telling(order.replace(/^\S+/, '')).filter(
    (word) => word.length >= SHORTEST_THING && !EVERYWHERE.test(word) && !people.includes(word),
  );
}
