// What an owner said for a piece of work, and what of that is an order. Nothing else decides what may change unasked.

import type { Store } from '../../foundation/storage/store.ts';
import { bankAccountsIn } from '../../foundation/text/sensitive-data.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import type { Span } from '../../foundation/vocabulary/message-data.ts';
import { ARTICLES, DOES } from './order-words.ts';
import { answersIn, type OwnersTurn, requestOf, talkBefore, wordsBefore } from './owner-order.ts';
import {
  clausesOf,
  END,
  ownWordsOf,
  QUESTION,
  type Said,
  says,
  withoutCourtesies,
  withoutQuotes,
} from './requests.ts';
import { BETWEEN_CLAUSES, TELLS } from './routine-words.ts';
import { agreedTo } from './yes.ts';

const LONGEST_LINE = 1000;

/** Who says so wants to know something, and orders no change: "Sum up my inbox", "whats new in my mail" */
const LOOKS = new RegExp(
  [
    '^(?:have i|do|tell|show|read|check(?! (?:off|in|(?:me|us) in))|find|look|search|go through|sum|summari[sz]e|list|give me|explain',
    'translate|compare|see|any\\p{L}*|news|sag|zeig|lies|prüfe?|schau|such|fass|gibt|erklär|übersetz|vergleich|dis|montre|lis|vérifie|cherche',
    'regarde|résume|explique|traduis|dime|muestra|lee|busca|mira|resume|revisa|dimmi|mostra|leggi|cerca|guarda(?! (?:el|los|las|mi|esto?)\\b)|controlla|riassumi|diz|lê|procura',
    'vê|zeg|toon|lees|zoek|kijk|vat)(?!\\p{L})|(?:schauen|sehen|lesen|prüfen|fassen|zeigen|sagen|suchen)[.!]*$',
    '^(?:i|ich|je|yo|io|eu|ik|an?|the|une?|eine)(?!\\p{L}).*(?:summary|overview|zusammenfassung|überblick|résumé|resumen|riassunto|resumo)',
  ].join('|'),
  'iu',
);

/** "Leave my calendar alone", but not "Don't forget the dentist" */
const FORBIDS =
  /(?<!\p{L})(?:(?:don|doesn|won|can|mustn|shouldn)['’]?t(?! (?:(?:let me )?forget|need|want))|never|not|nothing|nicht(?! vergessen)|nichts|kein\p{L}*|pas|jamais|nie|nunca|niet|geen|non|não|no (?:me|te|lo|la))(?!\p{L})|^(?:leave|ignore|lass) /iu;

/** "… but Tom", "any list except the one for the barbecue" */
export const excepts = says(
  "but|no (?:alarm|way|one)|nobody|(?:don't|doesn't|do not) want|except\\p{L}*|excluding|(?:apart|aside) from|other than|besides|only .* (?:stays?|remains?)|bis auf|menos|unread|aber|außer|sauf|excepto|pero|tranne|exceto|behalve|maar",
);

/** "And my notes", but not "the freezer is beeping" */
export const IS_THING = new RegExp(
  `^(?!(?:\\S+ ){1,3}(?:${DOES})${END})(?:(?:${ARTICLES})(?!\\p{L})|\\p{L}+\\P{L}*$)`,
  'iu',
);

/** "We're out of eggs", "We need milk", "It's freezing in here" */
const LACKS =
  /^(?:(?:i|we).{0,4} out of (?!the |my |our )|(?:i|we)(?:'d| would) like |we (?:need|want) |wir brauchen |it.{0,3} .* in here)/iu;

export function saidFor(store: Store, { task, ownerMessage }: OwnersTurn): Said {
  const origin = ownerMessage ?? store.getMessage(task?.originRef ?? '');
  const talk = origin ? talkBefore(store, origin) : [];
  const request = {
    text: ownerMessage?.text ?? requestOf(task),
    question: origin ? wordsBefore(store, origin) : '',
  };
  const answers = task ? answersIn(store, task) : [];
  return {
    now: [request, ...answers].map(({ text, question }) => ({
      text: mainLine(text),
      offer: agreedTo(text, question),
    })),
    before: talk.flatMap(({ role, text }) => (role === 'owner' ? mainLine(text) : [])),
  };
}

/**
 * The same for whoever looks whether they speak of something: nothing where they keep anything out, since they name that, too. "Into
 * my calendar, my family must not know"
 */
export function meantFor(store: Store, turn: OwnersTurn): Said {
  const { now, before } = saidFor(store, turn);
  return { now: now.filter(({ text }) => !keepsOut(text)), before: before.filter((text) => !keepsOut(text)) };
}
export const keepsOut = (text: string): boolean =>
  excepts(text) || clausesOf(withoutQuotes(text)).some((clause) => FORBIDS.test(clause));

/** All that they order, or say yes to. */
export const orderedNow = ({ now }: Said): string[] =>
  now.flatMap(({ text, offer }) => [...ordersIn(text), asksToLook(offer) ? '' : offer]).filter(Boolean);

/** "Shall I check whether the dentist has time on Friday?" */
const asksToLook = (offer: string): boolean =>
  LOOKS.test(offer.replace(/^.*?(?<!\p{L})(?:i|me to|ich|je|eu|ik)(?!\p{L}) /iu, ''));

const mainLine = (text: string): string => withoutQuotes(lineThatTells(text).slice(0, LONGEST_LINE));

/** The first line that is more than a greeting: what is pasted below it may be anybody's. */
function lineThatTells(text: string): string {
  const isMore = (line: string) => wordsOf(withoutCourtesies(line)).length > 1;
  return text.split('\n').find(isMore) ?? text;
}

/** Whoever writes "Lol" above something means that. */
const GREETS =
  /^\s*(?:hi|hey|hello|good (?:morning|afternoon|evening)|hallo|guten|moin|bonjour|salut|hola|buen[ao]s|olá|oi|bo[am]|ciao|buon|goede)(?!\p{L})/iu;

/** What may be pasted where nothing tells, as in Slack: all but the first line, up to a question, and a greeting above it. */
export function maybePasted(text: string): Span[] {
  // Nobody types these.
  if (bankAccountsIn(text).length > 0) return [[0, text.length]];
  const isGreeting = (line: string) => GREETS.test(line) && wordsOf(line).length < 4;
  const line = text.split('\n').find((one) => one.trim() && !isGreeting(one)) ?? text;
  const [own = ''] = line.split(/(?<=\?)(?=\s)/, 1);
  const end = text.indexOf(line) + own.length;
  return /\S/.test(text.slice(end)) ? [[end, text.length]] : [];
}

/** The clauses of a line that order something, and don't only tell how things are. */
export function ordersIn(line: string): string[] {
  return ownWordsOf(line)
    .split('\n')
    .map((sentence) => clausesOf(sentence).join(' '))
    .filter((sentence) => !/\?(?<!,? (?:ok|okay|please|ja|bitte)\?)/i.test(sentence))
    .flatMap(clausesThatOrder);
}

function clausesThatOrder(sentence: string): string[] {
  let orders: boolean | null = null;
  return sentence.split(/[,;:]/).flatMap((part) => {
    let tells = false;
    return (
      part
        .split(BETWEEN_CLAUSES)
        .map(withoutCourtesies)
        // A quote by itself orders nothing.
        .filter((clause) => withoutCourtesies(clause.replaceAll('_', '')))
        .filter((clause) => {
          // "Turn off the heating and the lights"
          if (orders !== null && IS_THING.test(clause)) return orders;
          // "It's nice and quiet at home"
          tells ||= TELLS.test(clause) && !LACKS.test(clause);
          orders = !tells && ![QUESTION, LOOKS, FORBIDS].some((other) => other.test(clause));
          return orders;
        })
    );
  });
}
