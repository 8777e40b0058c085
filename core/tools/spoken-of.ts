// Whether an owner's own order speaks of what a call would change in an app, a mailbox or a folder of theirs. What a brain
// writes into the call proves nothing: only what the app, the mail or the file is called does, and words of the owner's alone.

import type { Store } from '../foundation/storage/store.ts';
import { isRecord } from '../foundation/text/json.ts';
import { withoutAccents, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { Approval, JsonObject } from '../foundation/vocabulary/records.ts';
import { allowedIn } from './chosen-sites.ts';
import { ARTICLES } from './policy/order-words.ts';
import { answersIn, lastWordsOf, type OwnersTurn, requestOf, talkBefore } from './policy/owner-order.ts';
import { clausesOf, ownWordsOf, QUESTION, withoutCourtesies } from './policy/requests.ts';
import { offerIn } from './policy/routine-orders.ts';
import { BETWEEN_CLAUSES, SMALL_WORDS, YES } from './policy/routine-words.ts';
import type { Tool, ToolDescription } from './tool.ts';
import { appBehind } from './what-was-read.ts';

const LONGEST_LINE = 1000;

/** Who says so wants to know something, and orders no change: "Sum up my inbox", "whats new in my mail" */
const LOOKS = new RegExp(
  [
    '^(?:(?:what|how|where|who|when)s|have i|do|tell|show|read|check(?! (?:off|in))|find|look|search|go through|sum|summari[sz]e|list|give me|explain',
    'translate|compare|see|any\\p{L}*|news|sag|zeig|lies|prüfe?|schau|such|fass|gibt|erklär|übersetz|vergleich|dis|montre|lis|vérifie|cherche',
    'regarde|résume|explique|traduis|dime|muestra|lee|busca|mira|resume|revisa|dimmi|mostra|leggi|cerca|guarda|controlla|riassumi|diz|lê|procura',
    'vê|zeg|toon|lees|zoek|kijk|vat)(?!\\p{L})|(?:schauen|sehen|lesen|prüfen|fassen|zeigen|sagen|suchen)[.!]*$',
    '^(?:i|ich|je|yo|io|eu|ik|an?|the|une?|eine)(?!\\p{L}).*(?:summary|overview|zusammenfassung|überblick|résumé|resumen|riassunto|resumo)',
  ].join('|'),
  'iu',
);

/** "Leave my calendar alone", but not "Don't forget the dentist" */
const FORBIDS =
  /(?<!\p{L})(?:(?:don|doesn|won|can|mustn|shouldn)['’]?t(?! (?:forget|need|want))|never|not|nothing|nicht(?! vergessen)|nichts|kein\p{L}*|pas|jamais|nie|nunca|niet|geen|non|não)(?!\p{L})|^(?:leave|ignore|lass) /iu;

/** "And my notes" */
const IS_THING = new RegExp(`^(?:(?:${ARTICLES})(?!\\p{L})|\\p{L}+\\P{L}*$)`, 'iu');

/** What is done to anything, or stands for it. */
const ANYTHING = wordSet(
  `add put save write create update change edit keep take start stop open close clean sort note log enter use user thing things everything item items
  existing existiert given specified off and too here there down some list lists`,
);

/** Of each line, one word stands for the others. */
const KINDS = [
  `calendar calendars schedule event events appointment appointments meeting meetings kalender termin termine agenda calendrier calendario
  evento cita appuntamento compromisso afspraak`,
  'inbox mailbox mail mails email emails newsletter newsletters postfach posteingang boite courriel correo posta buzon caixa postvak',
  `folder folders file files document documents documentos documenti dokumente pdf letter ordner datei dossier fichier carpeta archivo
  cartella pasta ficheiro map bestand`,
  'light lights lamp lamps licht lichter lampe luz luces luzes luce luci lumiere',
  `shopping groceries einkaufsliste einkaufszettel courses compra compras spesa boodschappen boodschappenlijst`,
  'thermostat temperature heating heizung chauffage calefaccion riscaldamento aquecimento verwarming warmer colder cooler',
  'task tasks todo todos reminder reminders aufgabe aufgaben tache taches tarea tareas tarefa tarefas taak taken',
  'note notes notebook page pages notiz notizen notas nota appunti notitie notities',
  'music song songs playlist musik lied lieder musique chanson musica cancion canzone muziek',
  'contact contacts number phone address kontakt kontakte nummer numero contacto contatto contato',
  'spreadsheet sheet tabelle tableau tabla tabella tabela expenses spending ausgaben',
].map(wordSet);

interface Change {
  call: { input: JsonObject };
  tool: Tool;
  description: ToolDescription;
}

/**
 * Whether a call may change what is the owner's own unasked: they speak of it, or have allowed a change in the same place in
 * this project. What isn't theirs needs no word.
 */
export function mayChange(store: Store, turn: OwnersTurn, { call, tool, description }: Change): boolean {
  const { owners, effect } = description;
  if (!owners || effect !== 'modify') return true;
  const said = saidFor(store, turn);
  const isAllowed = allowedIn(store, turn).some(isFor(description));
  const fields = appBehind(tool.name) && isRecord(tool.inputJsonSchema) && tool.inputJsonSchema.properties;
  const known = Object.entries(call.input).filter(([name]) => Object.hasOwn(Object(fields), name));
  return isAllowed || speaksOf(said, owners.about) || holdsOnly(said, known);
}

/** Whether a card already waits for a yes to a change in that place, which is good for this one, too. */
export const isAskedThere = (store: Store, { vorl, task }: OwnersTurn, there: ToolDescription): boolean =>
  // Of a form, the first field is asked about.
  (there.owners !== undefined || there.app === 'browser') &&
  there.effect === 'modify' &&
  store.listApprovals(vorl.id, 'pending').some((card) => card.taskId === task?.id && isFor(there)(card));

const isFor =
  ({ app, effect, owners }: ToolDescription) =>
  (card: Approval): boolean =>
    card.app === app &&
    card.effect === effect &&
    card.summary.replace(/^\w+ /, '').startsWith(owners?.place ?? '');

/** Whether the owner asks for a change of just what is called so, and not of all that is of its kind. */
export const isNamed = (store: Store, turn: OwnersTurn, name: string): boolean =>
  saidFor(store, turn).some(namesOneOf(thingsIn(name)));

/** The words that tell what the owner orders: what they answer and say yes to counts, and no question. */
function saidFor(store: Store, turn: OwnersTurn): string[] {
  const { task, ownerMessage } = turn;
  const origin = ownerMessage ?? store.getMessage(task?.originRef ?? '');
  const talk = origin ? talkBefore(store, origin) : [];
  const before = talk.findLast(({ role }) => role === 'owner')?.text ?? '';
  const said = ownerMessage?.text ?? requestOf(task);
  const answers = task ? answersIn(store, task) : [];
  const now = [{ text: said, question: lastWordsOf(talk) }, ...answers].flatMap(({ text, question }) => [
    ...thingsOrdered(text),
    ...(YES.test(text) ? thingsIn(offerIn(question)) : []),
  ]);
  // "Put the dentist into my calendar", "And the flight"
  return now.length > 0 ? [...now, ...thingsOrdered(before)] : [];
}

/** What an order is about, by its first line: what is pasted below it may be anybody's. */
export function thingsOrdered(text: string): string[] {
  const isGreeting = (line: string) => wordsOf(withoutCourtesies(line)).length < 2;
  const line = text.split('\n').find((each) => !isGreeting(each)) ?? text;
  const orders = ownWordsOf(line.slice(0, LONGEST_LINE))
    .split('\n')
    .map((sentence) => clausesOf(sentence).join(' '))
    .filter((sentence) => !/\?(?<!,? (?:ok|okay|please|ja|bitte)\?)/i.test(sentence));
  return thingsIn(orders.flatMap(clausesThatOrder).join(' '));
}

function clausesThatOrder(sentence: string): string[] {
  let looks = false;
  return sentence
    .split(BETWEEN_CLAUSES)
    .map(withoutCourtesies)
    .filter((clause) => {
      looks = QUESTION.test(clause) || LOOKS.test(clause) || (looks && IS_THING.test(clause));
      return !looks && !FORBIDS.test(clause);
    });
}

const thingsIn = (text: string): string[] =>
  wordsOf(withoutAccents(text.replaceAll('_', ' '))).filter(
    (word) => word.length > 2 && !SMALL_WORDS.has(word) && !ANYTHING.has(word),
  );

/** Whether one of these words names it, or its kind. */
export function speaksOf(said: string[], about: string): boolean {
  const names = thingsIn(about);
  const kinds = KINDS.filter((kind) => names.some((name) => kind.has(name)));
  return said.some((word) => namesOneOf(names)(word) || kinds.some((kind) => kind.has(word)));
}

/** "Lights" for "light" */
const namesOneOf = (names: string[]) => (word: string) =>
  names.some(
    (name) =>
      word === name ||
      (word.length > 3 && name.startsWith(word)) ||
      (name.length > 3 && word.startsWith(name)),
  );

/** Whether the app would learn nothing but the owner's own words: "We're out of eggs" lets "eggs" go on a list. */
export function holdsOnly(said: string[], fields: [string, unknown][]): boolean {
  const words = thingsIn(JSON.stringify(fields.map(([, value]) => value))).filter((word) => !/\d/.test(word));
  return words.length > 0 && words.every((word) => said.includes(word));
}
