// Knows an order that no words carry out, such as "Lock the front door": if no tool did anything then, it wasn't done, whatever
// the vorl says of it.

import { ARTICLES, KANNST_DU } from './order-words.ts';
import { ordersIn } from './owners-say.ts';
import { beginningWith, END, says } from './requests.ts';

/** Longer ones may be pasted. */
export const LONGEST_REQUEST = 600;
/** "Book a table", but neither "Book tips" nor "Cancel that" */
const THING = `(?= (?:me |mir |moi |us )?(?:${ARTICLES}|an?|some|more|another|all|both|\\d+|two|three|four|ein\\p{L}*|noch|zwei|une?|des|du|deux|una?|unos|dos|uma?|due|dois|een|twee)${END})`;
const AT_HOME =
  '(?=.*(?:door|gate|garage|window|blind|shutter|curtain|tür|tor|fenster|rollo|rollladen|porte|portail|fenêtre|volet|puerta|ventana|persiana|porta|finestra|tapparell|janela|deur|raam|gordijn))';
const IN_LIST =
  '(?=.* (?:in|on|to|into|onto|ins?|auf|zur?|dans|sur|à|al?|en|alla|nella|na|no|à|op|aan) .*(?:calend|diary|agenda|list|basket|cart|kalender|warenkorb|einkauf|panier|carrito|carrello|carrinho|lijst|mand))';
const ON_OR_OFF = ['on|off|up|down', 'ein|an|aus|ab|auf|zu|hoch|runter', 'aan|uit|open|dicht|op'];

const DEEDS = beginningWith(
  `(?:${[
    'pay(?! attention)|buy|purchase|donate|renew|(?:un)?lock|(?:un)?subscribe|(?:dis)?arm|let .* in|(?:lights?|heating) (?:on|off)',
    `(?:book|reserve|rent|hire|cancel|sell|transfer|order(?!.* by ))${THING}`,
    `(?:turn|switch)(?= (?:.* )?(?:${ON_OR_OFF[0]})${END})|put(?=.* (?:on|off)\\W*$)`,
    `(?:open|close|shut)${AT_HOME}|(?:add|put|enter)${IN_LIST}`,
    'bezahl\\p{L}*|zahle?|überweise?|kaufe?|kündige?|storniere?|verlängere?',
    `(?:bestelle?|buche?|reserviere?)${THING}|(?:schließe?|sperre?|mache?|schalte?|drehe?|stelle?)(?=.* (?:${ON_OR_OFF[1]})\\W*$)`,
    `(?:${KANNST_DU}) .*(?:(?:aus|ein|an|ab|auf|zu)(?:machen|schalten|schließen|sperren)|zahlen|kaufen|bestellen|buchen|kündigen)\\W*$`,
    `(?:trage?|setze?|schreibe?|pack)${IN_LIST}`,
    `paye|achète|résilie|renouvelle|(?:dé)?verrouille|éteins|allume|(?:commande|réserve|annule)${THING}|(?:ouvre|ferme)${AT_HOME}|(?:ajoute|mets)${IN_LIST}`,
    `paga|compra|renueva|enciende|apaga|(?:pide|encarga|reserva|cancela|anula)${THING}|(?:abre|cierra)${AT_HOME}|(?:añade|pon)${IN_LIST}`,
    `rinnova|disdici|spegni|accendi|(?:ordina|prenota|annulla)${THING}|(?:apri|chiudi)${AT_HOME}|(?:aggiungi|metti)${IN_LIST}`,
    `renova|desliga|acende|tranca|encomenda${THING}|fecha${AT_HOME}|(?:adiciona|põe)${IN_LIST}`,
    `betaal|koop|(?:bestel|boek|reserveer|annuleer)${THING}|(?:doe|zet|maak|draai)(?=.* (?:${ON_OR_OFF[2]})\\W*$)|zet${IN_LIST}`,
  ].join('|')})${END}`,
);

/** What a vorl does change by talking: "Add a line to the list below", "Cancel the last question" */
const IN_WORDS = says(
  '(?:word|sentence|paragraph|verse|line|text|topic|joke|point|question|answer|poem|story|scene|report|document|essay|letter)s?|below|above',
);
/** Kelvo looks after what rings elsewhere. */
const RINGS = says('alarm|timer|reminder|wecker|alarme|alarma|despertador|sveglia');

export const ordersDeed = (asked: string): boolean => {
  const [own = ''] = asked.split(/:(?:\s|$)/, 1);
  const lines = own.length > LONGEST_REQUEST ? [] : own.split('\n');
  return lines.flatMap(ordersIn).some((order) => DEEDS.test(order) && !IN_WORDS(order) && !RINGS(order));
};
